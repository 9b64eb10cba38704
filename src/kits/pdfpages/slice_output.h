#pragma once

#include <SplashOutputDev.h>

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "kits/pdfpages/colour_table.h"
#include "kits/pdfpages/picture_placing.h"

/// Draws slices of pages. What lies outside the slice is left out before any work is done for it, so that many slices
/// cost little more than one.
class SliceOutput : public SplashOutputDev {
public:
    SliceOutput(SplashColorMode mode, SplashColor& paper, PictureStore& pictures)
        : SplashOutputDev(mode, mode == splashModeMono1 ? 1 : 4, false, paper, true),
          m_pictures(pictures),
          m_dots(mode == splashModeMono1) {}

    /// In one bit a pixel: the slice holds what needs greys, and the drawing is worth nothing.
    bool HasGreys() const { return m_hasGreys; }
    void startPage(int number, GfxState* state, XRef* table) override;
    void updateFillColor(GfxState* state) override;
    void updateStrokeColor(GfxState* state) override;
    void updateFillOpacity(GfxState* state) override;
    void updateStrokeOpacity(GfxState* state) override;
    void updateBlendMode(GfxState* state) override;
    void beginTransparencyGroup(GfxState* state, const double* box, GfxColorSpace* colours, bool isolated,
                                bool knockout, bool forSoftMask) override;
    void endTransparencyGroup(GfxState* state) override;
    void paintTransparencyGroup(GfxState* state, const double* box) override;
    bool functionShadedFill(GfxState* state, GfxFunctionShading* shading) override;
    bool axialShadedFill(GfxState* state, GfxAxialShading* shading, double from, double to) override;
    bool radialShadedFill(GfxState* state, GfxRadialShading* shading, double from, double to) override;
    bool gouraudTriangleShadedFill(GfxState* state, GfxGouraudTriangleShading* shading) override;
    bool patchMeshShadedFill(GfxState* state, GfxPatchMeshShading* shading) override;
    bool useShadedFills(int) override { return true; }
    void restoreState(GfxState* state) override;

    /// The page stays transparent: its reader lays it on white, which is quicker where it is empty.
    void endPage() override {}
    void stroke(GfxState* state) override;
    void fill(GfxState* state) override;
    void eoFill(GfxState* state) override;
    void drawChar(GfxState* state, double x, double y, double dx, double dy, double originX, double originY,
                  CharCode code, int bytes, const Unicode* text, int length) override;
    bool beginType3Char(GfxState* state, double x, double y, double dx, double dy, CharCode code, const Unicode* text,
                        int length) override;
    void endType3Char(GfxState* state) override;
    void drawImage(GfxState* state, Object* ref, Stream* stream, int width, int height, GfxImageColorMap* colours,
                   bool interpolate, const int* maskColours, bool isInline) override;
    void drawImageMask(GfxState* state, Object* ref, Stream* stream, int width, int height, bool invert,
                       bool interpolate, bool isInline) override;
    void drawMaskedImage(GfxState* state, Object* ref, Stream* stream, int width, int height, GfxImageColorMap* colours,
                         bool interpolate, Stream* mask, int maskWidth, int maskHeight, bool maskInvert,
                         bool maskInterpolate) override;
    void drawSoftMaskedImage(GfxState* state, Object* ref, Stream* stream, int width, int height,
                             GfxImageColorMap* colours, bool interpolate, Stream* mask, int maskWidth, int maskHeight,
                             GfxImageColorMap* maskColours, bool maskInterpolate) override;
    bool tilingPatternFill(GfxState* state, Gfx* gfx, Catalog* catalog, GfxTilingPattern* pattern, const double* matrix,
                           int x0, int y0, int x1, int y1, double xStep, double yStep) override;

private:
    class TrueLineWidth;
    class ImageOnPixels;
    bool IsOutside(double left, double top, double right, double bottom, double around);
    bool IsPathOutside(GfxState* state, double around);
    bool IsImageOutside(GfxState* state);
    bool IsBoxOutside(GfxState* state, const double* box, double around);
    bool IsLetterOutside(GfxState* state, double x, double y);
    /// The part of a group that the limits leave; nothing else of it is needed, and pages may have thousands of groups
    /// of their own size.
    std::array<double, 4> ShownOf(const GfxState* state, const double* box) const;

    /// Turns pixels of a picture into those of the bitmap.
    using WriteColours = std::function<void(uint8_t* pixels, int count, uint8_t* to)>;
    struct PictureMask {
        const Object* ref;
        PictureSamples samples;
        bool interpolate;
        bool isSoft = false;  // the picture's own soft mask; else a stencil or a colour key
    };
    /// Only what falls on the slice; null when the picture is left to the library, which scales all of it each time.
    std::optional<PlacedPicture> Place(const GfxState* state, const Object* ref, const PictureSamples& samples,
                                       bool interpolate);
    /// `mask`: how much each of its pixels covers; null: all of them do.
    void Put(GfxState* state, PlacedPicture& picture, const PlacedPicture* mask, const WriteColours& write);
    /// The same where what lies below shows, or something else limits it.
    void Blend(PlacedPicture& picture, const PlacedPicture* mask, const WriteColours& write);
    /// Covers all but what has a colour from this range. Null where a pixel has several parts.
    static std::optional<PictureMask> WithoutColours(const GfxImageColorMap& colours, const int* range,
                                                     const Object* ref, int width, int height);
    /// Null where the colours of a picture have no profile, or too few pixels had it so far.
    const ColourTable* TableFor(GfxImageColorMap& colours, size_t pixels);
    /// False when it is left to the library.
    bool DrawPicture(GfxState* state, const Object* ref, int width, int height, GfxImageColorMap* colours,
                     bool interpolate, const PictureMask* mask);

    /// Always false: the library draws the shading in parts that overlap. Where what lies below shows through them they
    /// need a group, which lasts until the state that is saved for each shading comes back.
    bool ComesInParts(GfxState* state);
    /// What lies around a round shading is drawn as the limits without the circle. Where they are within the circle,
    /// their edge would show as a line.
    void WidenSurroundings(GfxState* state);
    /// An even shading is drawn in strips that end at the limits. One that reaches around a corner of them would leave
    /// it out, and every slice has its own corners.
    void LengthenStrip(GfxState* state);

    /// What can show greys; true when dots are drawn, which then end.
    bool NeedsGreys() { return m_dots && (m_hasGreys = true); }

    PictureStore& m_pictures;
    struct ProfileTable {
        std::unique_ptr<ColourTable> table;
        size_t pixels = 0;  // that were converted
    };
    std::map<std::pair<int, bool>, ProfileTable> m_tables;  // by the object of the profile; true: to greys
    XRef* m_table = nullptr;
    const bool m_dots;
    bool m_hasGreys = false;
    int m_tiles = 0;                // patterns that are being drawn, which have places of their own
    std::vector<bool> m_groups;     // that are being drawn; true: outside of the slice
    bool m_isGroupOutside = false;  // the one that was drawn last
    bool m_isShading = false;       // in a group of its own
    bool m_isRound = false;         // a round shading that comes in parts
    int m_letters = 0;              // that are being made from drawings, each as a mask of its own
    /// By so much the strips of an even shading go on at their ends; both 0 when none is drawn.
    double m_alongX = 0, m_alongY = 0;
};
