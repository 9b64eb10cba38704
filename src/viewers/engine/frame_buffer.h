#pragma once

#include "viewers/engine/image_transform.h"

/// The picture of one layer, as far as the view shows it.
class CImageFrameBufferRender {
public:
    /// Both stay the caller's.
    CImageFrameBufferRender(CImageSource& source, const CImageTransform& transform) : m_source(source), m_transform(transform) {}

    bool current = false;  // commands work on this layer
    bool visible = true;
    _tagImageRenderParams look;

    /// Draws the picture again when the view, the image's place or the look changed.
    Status Render();
    /// Also when something else did: the pens or the file.
    Status Refresh();
    /// Null when nothing of the image is in view.
    const BitmapPtr& GetBitmap() const { return m_bitmap; }
    /// Where the bitmap lies in the view.
    IntPoint GetCorner() const;

    /// The surroundings of a point, enlarged to the size of the tracked rectangle.
    Status RenderOverlay(IntPoint point, IntSize track);
    const BitmapPtr& GetOverlay() const { return m_overlay; }

private:
    CImageSource& m_source;
    const CImageTransform& m_transform;
    ImageWindow m_window;               // this and the next four belong to the bitmap
    _tagImageRenderParams m_drawnLook;
    int m_overhang = 0;
    int m_rotation = 0;
    bool m_mirrored = false;
    BitmapPtr m_bitmap, m_overlay;
};
