#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "core/shared_file.h"
#include "drawing/pen_set.h"
#include "kits/colours.h"
#include "records/job_tree.h"
#include "render/convert/sheet_picture.h"
#include "render/writers/color_print_options.h"

/// A part of a page that is shown at a certain size. Pixels of the page as it is seen: turned and mirrored.
struct ImageWindow {
    IntSize whole;
    double dpi = 400;  // pixels to an inch of the page; `whole` is rounded
    IntRect part;
    IntRect sheet = {};  // from the same corner as the part
    bool operator==(const ImageWindow&) const = default;
};

struct _tagImageRenderParams {
    bool colour = false;      // drawings: colours instead of black and patterns
    bool lineWidths = true;   // drawings: without it all lines are as thin as possible
    bool antialias = false;   // greys where several dots fall together; the job's colour settings work only with it
    bool edgesOnly = false;   // drawings: filled areas show their edges only
    bool gamutCheck = false;  // by the job's colour profiles: red where a screen can't show the colour, else grey
    bool operator==(const _tagImageRenderParams&) const = default;
};

/// How a page is drawn: all that may change while an earlier picture of it is still being drawn on another thread.
struct PageLook {
    _tagImageRenderParams params;
    int rotation = 0;
    bool mirrored = false;
    _tagStructPenSet pens;
    std::optional<_tagColorPrintSettings> colours;  // profiles by their native path
    std::function<bool()> isStopped;  // asked while it is drawn; may be missing
};

/// One page of a job file as the viewers see it. Make it with CImageSourceFactory, set the members and Load it once;
/// then turn, measure and render it as often as needed. A page that could not be loaded is white. One thread at a time,
/// but for the two operations that take a PageLook: they may run on another one.
class CImageSource {
public:
    enum SourceClass { kRaster = 0, kVector = 1, kStamp = 2 };

    int m_nPage = 0;       // from 0
    int m_nPageCount = 1;  // known after Load
    const CJobFileDef* m_pJobFile = nullptr;  // both stay the caller's and may be missing
    const _tagJobSettings* m_pJobSettings = nullptr;
    bool m_bColourSettings = false;           // the job's colour settings apply to this file
    bool m_bMonochrome = false;               // raster files are shown in colour only when asked
    _tagStructPenSet m_penSet;                // starts as an empty one; changes hold from the next Render on
    std::string m_strPenSetPath;
    SharedFile m_penFile;                     // as the pens were read from it
    bool m_pensEdited = false;                // and not saved: they don't print
    std::function<bool()> m_cancelled;        // asked several times a second while the file is loaded; may be missing
    bool m_quiet = false;                     // no progress window while it is loaded

    virtual ~CImageSource() = default;
    SourceClass GetSourceClass() const { return m_class; }
    /// A failure says why the page stays white.
    Status Load();
    bool IsLoaded() const { return m_picture != nullptr; }
    void SetFileName(const std::string& path) { m_path = path; }
    const std::string& GetFileName() const { return m_path; }

    /// 0, 90, 180 or 270 degrees clockwise.
    int GetRotation() const { return m_rotation; }
    void Rotate(int degrees);
    bool IsMirrored() const { return m_mirrored; }
    /// About the picture's own upright axis, whatever its rotation. Returns the new state.
    bool ToggleMirror() { return m_mirrored = !m_mirrored; }

    /// Pixels per inch.
    RealPoint GetResolution() const;
    /// Pixels, turned.
    IntSize GetImageSize() const;
    /// Inches, turned: what the print goes by.
    SheetSize GetPageSize() const;
    /// The client area into which the next two fit the page.
    void SetOwnerWindow(IntSize client) { m_client = client; }
    /// Percent.
    virtual double GetFitZoom() const;
    /// The page's sides in screen pixels when it is fitted.
    RealPoint GetScale() const;

    /// As it is turned and coloured now.
    PageLook GetLook(const _tagImageRenderParams& params) const;
    /// Pixels by which the ink can reach out of the page when it is shown in that size; the part may reach so far too.
    int OverhangAs(const PageLook& look, const ImageWindow& window);
    /// Has the size of the window's part; 1 bit (1 = black) or 24 bits per pixel.
    Result<BitmapPtr> RenderAs(const PageLook& look, const ImageWindow& window);
    Result<BitmapPtr> Render(const _tagImageRenderParams& params, const ImageWindow& window) {
        return RenderAs(GetLook(params), window);
    }

protected:
    explicit CImageSource(SourceClass kind);
    virtual Result<std::unique_ptr<SheetPicture>> Open() = 0;
    /// The stored page, not turned.
    virtual Result<PicturePart> Draw(const _tagImageRenderParams& params, PictureOrder order) = 0;

    std::unique_ptr<SheetPicture> m_picture;  // null before Load and after a failure
    _tagStructPenSet m_drawnPens;            // what the picture is drawn with
    std::mutex m_drawing;                    // held while the picture or its reader works
    IntSize m_client;

private:
    PictureTurn Turn(int rotation, bool mirrored) const;
    PictureTurn Turn() const { return Turn(m_rotation, m_mirrored); }
    std::optional<_tagColorPrintSettings> ReadColours() const;
    void MarkGamut(DeviceBitmap& picture, const _tagColorPrintSettings& settings);

    const SourceClass m_class;
    std::string m_path;
    int m_rotation = 0;
    bool m_mirrored = false;
    std::unique_ptr<const GamutCheck> m_gamut;
    ColorSides m_gamutSides;  // for which it was made
};

class CImageSourceFactory {
public:
    /// By the file type of the job's record.
    static std::unique_ptr<CImageSource> CreateImageSource(const std::string& path, int fileType);
};
