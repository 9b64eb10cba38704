#pragma once

#include <tuple>

#include "render/view/command_state.h"
#include "render/view/image_source.h"

/// A part of a sheet of that size after quarter turns clockwise.
SheetRect Turned(SheetRect part, SheetSize sheet, int quarters);

/// Where an image lies in the view.
struct ImagePlace {
    IntRect image;
    IntSize view;
    double dpi = 400;  // pixels to an inch of the page
    IntRect paper = {};
    /// The part of the source that is in view, with so many pixels around the image.
    ImageWindow Window(int overhang = 0) const;
};

/// Places one image on its paper, and the paper in the view. Rectangles and points are pixels of the view's picture;
/// with the scroll offset 0 the paper's corner lies at (10, 10). What belongs to the file is kept in its state, which
/// is always up to date, and rectangles follow from it: pixel for pixel those of the print at the same resolution.
class CImageTransform {
public:
    /// Both stay the caller's.
    CImageTransform(CImageSource& source, CImageCommandState& state);
    void SetViewSize(IntSize client);

    IntRect GetPaperRect() const;
    IntRect GetImageRect() const;
    ImagePlace GetPlace() const { return {GetImageRect(), m_view, m_scale * m_state.imageZoom, GetPaperRect()}; }
    IntRect GetCropRect() const;

    double GetScale() const { return m_scale; }  // pixels per inch of paper
    double GetShownZoom() const;                 // percent, the "total zoom"
    IntPoint GetScroll() const { return m_scroll; }
    SheetSize GetImageInches() const { return m_source.GetPageSize(); }  // in its own size
    bool IsDragging() const { return m_dragging; }

    // The view; what is printed stays as it is
    /// Paper and image, each as a whole. An enlarged image counts in its own size: its paper would become a speck.
    void Fit();
    /// The same with the image as it is zoomed, scrolled back to the corner.
    void FitBoth();
    void SetTotalZoom(double percent);  // as GetShownZoom tells it
    /// Shows the paper so much larger, with this point of the view at that place.
    void Enlarge(double factor, IntPoint point, IntPoint place);
    void SetView(double pixelsPerInch, IntPoint scroll) { m_scale = pixelsPerInch, m_scroll = scroll; }
    void Scroll(int dx, int dy);
    /// Doubles the scale and brings what lies beyond the view's middle there.
    void ZoomInAtPoint(IntPoint point, int step = 2);
    void ZoomOutAtPoint(IntPoint point);
    /// The point stays where it is.
    void ZoomInWheel(IntPoint point);
    void ZoomOutWheel(IntPoint point);
    void ZoomToRectangle(const IntRect& band);

    // The image on the paper
    void SetImageZoom(double percent);
    void Align(int anchor);
    bool StartDrag(IntPoint point);  // false beside the image
    void Drag(int dx, int dy);       // the placement becomes free
    void EndDrag();                  // what would leave nothing of the image on the paper is taken back

    // Turns; the source turns with them
    void RotatePaperAndImage(int angle);
    void RotateImage(int angle);
    void SwapPaper();
    void MirrorImage();

    void SetMarginAtPoint(MarginCommand command, IntPoint point);
    void SetCropViewRect(const IntRect& crop);  // an empty one ends the crop
    /// Takes over what was changed in the state: paper size, zoom, anchor, offsets.
    void Realign();
    /// The whole state was replaced, its crop too.
    void Restore();

private:
    SheetSize Zoomed() const;
    void FitPaperAnd(SheetSize image);
    IntRect OnPaper(const IntRect& rect) const;
    void ZoomAround(IntPoint point, double factor);

    CImageSource& m_source;
    CImageCommandState& m_state;
    IntSize m_view;
    double m_scale = 1;
    IntPoint m_scroll;
    SheetRect m_crop;  // on the image, inches of its own size: the crop stays on the same part of the picture
    bool m_dragging = false;
    std::tuple<int, float, float> m_beforeDrag;  // anchor and offsets
};
