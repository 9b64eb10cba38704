#pragma once

#include <memory>
#include <string>

#include "drawing/pen_set.h"
#include "drawing/stamps/stamp_state.h"
#include "jobs/file_sizes.h"
#include "platform/gdi/bitmap.h"
#include "platform/result.h"
#include "readers/core/vector_file.h"
#include "render/convert/sheet_geometry.h"

/// Bits of a picture, and which part of it they are.
struct PicturePart {
    BitmapPtr bitmap;
    IntRect place;  // pixels of the whole picture
};

/// What is wanted of a picture.
struct PictureOrder {
    IntSize whole;         // pixels of all of it
    double dpi = 400;      // pixels to an inch of the stored picture; `whole` is rounded
    IntRect part;          // at least this has to be drawn
    int bitsPerPixel = 1;  // 1 black, 8 greys, 24 colours
    IntRect sheet = {};    // where it lies; pixels of the whole picture
    bool hairlines = false, outlineFills = false;  // of drawings, as in _tagRenderParams
    BitmapPtr* spare = nullptr;  // for CreateDIB, while the picture is drawn
    bool becomesGrey = false;    // its 24 bits are shown without colours: pictures of inks give the greys that print
};

/// What a file shows: a page of a drawing or a raster image.
class SheetPicture {
public:
    virtual ~SheetPicture() = default;
    /// As stored, without zoom; inches.
    virtual SheetSize Size() const = 0;
    /// The same in the resolution in which it is stored; drawings have 400 dpi.
    virtual IntSize Pixels() const = 0;
    /// For a raster image: 1, 8 or 24.
    virtual int BitsPerPixel() const { return 24; }
    /// A raster image that brings its own colour profile is drawn in sRGB, whatever "Input Type" says.
    virtual bool HasProfile() const { return false; }
    /// The reader of a drawing; null for a raster image.
    virtual CVectorFile* Reader() { return nullptr; }
    /// What brings the stored picture upright.
    virtual PictureTurn Upright() const { return {}; }
    /// Pixels by which its ink can reach out of `whole`; parts may reach so far too.
    virtual int Overhang(const PictureOrder&) const { return 0; }
    virtual Result<PicturePart> Draw(const PictureOrder& order) = 0;
};

struct DrawingOptions {
    int loadOption = 0;
    int greySteps = 0;        // 5 or 4: cells of 2 x 2 dots
    bool greyStrips = false;  // drawn in greys, then dots
    decltype(CVectorFile::progress) progress = {};  // of loading
    std::function<bool()> cancelled = {};  // PDF pages: asked several times a second while they are drawn
};
/// `pages` gets the number of pages in the file.
Result<std::unique_ptr<SheetPicture>> LoadVectorFile(const std::string& path, int fileType, int page,
                                                     const _tagStructPenSet& penSet, const DrawingOptions& options,
                                                     int& pages);

struct RasterOptions {
    IntSize resolution{400, 400};  // of files without a usable one
    Sides drawing = {};            // as the job knows it; empty without a job
    int halftone = 1;
    bool keepTones = false;        // reduced one-bit pictures keep their greys
    bool keepInMemory = false;     // for pictures that are drawn again and again
};
/// By the pen set, or by the preference where the operator chose no set of his own.
bool KeepsTones(const _tagStructPenSet& penSet, const std::string& penSetPath, bool preferred);
Result<std::unique_ptr<SheetPicture>> LoadRasterImage(const std::string& path, int page, const RasterOptions& options);

/// The tokens of the lines have to be replaced before. `notice` gets what is missing on the stamp.
Result<std::unique_ptr<SheetPicture>> MakeStampPicture(const CStampState& state, std::string& notice);

/// Turns and mirrors a part of a picture of that size; its place becomes that in the turned picture.
Status TurnPicture(PicturePart& part, const PictureTurn& turn, IntSize whole);

/// The wanted part of a one-bit picture, for orders of 8 or 24 bits per pixel: every pixel has the grey of the dots
/// that fall on it.
Result<PicturePart> GreysOfDots(const BitmapPtr& dots, const PictureOrder& order);

/// White; in memory, or in a scratch file when that doesn't suffice. Fails above the size of the largest sheet.
/// `spare` is a bitmap that nobody needs any more, or null. It is taken again where it has the size, else freed: the
/// system needs longer to hand out memory than it takes to fill it.
Result<BitmapPtr> CreateDIB(int width, int height, int bitsPerPixel, BitmapPtr* spare = nullptr);

/// What went wrong with which file. Readers name the file themselves, by its whole path.
Error Failed(const char* step, const std::string& path, std::string cause);
