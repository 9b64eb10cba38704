#pragma once

#include "render/view/image_transform.h"

/// What the view shows of a layer, and what that was drawn for.
struct LayerPicture {
    _tagImageRenderParams look;
    int rotation = 0;
    bool mirrored = false;
    int edition = -1;     // of the frame buffer's pens and file
    int overhang = 0;
    ImageWindow window;
    BitmapPtr bitmap;     // null when nothing of the image is in view
    std::string failure;  // why it is null
};

/// A layer's picture that has still to be drawn, on any thread.
struct LayerOrder {
    std::shared_ptr<CImageSource> source;
    PageLook look;
    ImagePlace place;
    int edition = 0;
    LayerPicture Draw() const;
};

/// The picture of one layer, as far as the view shows it.
class CImageFrameBufferRender {
public:
    /// The transform stays the caller's.
    CImageFrameBufferRender(std::shared_ptr<CImageSource> source, const CImageTransform& transform)
        : m_source(std::move(source)), m_transform(transform) {}

    bool current = false;  // commands work on this layer
    bool visible = true;
    _tagImageRenderParams look;

    /// False when the view, the image's place or the look changed since the picture was drawn.
    bool IsUpToDate() const;
    /// Something else did: the pens or the file. The next picture is a new one.
    void Outdate() { ++m_edition; }
    LayerOrder GetOrder() const;
    void Take(LayerPicture picture) { m_picture = std::move(picture); }
    const LayerPicture& Picture() const { return m_picture; }

private:
    /// The job's colour settings work only on greys and colours.
    _tagImageRenderParams Look() const;

    const std::shared_ptr<CImageSource> m_source;
    const CImageTransform& m_transform;
    int m_edition = 0;
    LayerPicture m_picture;
};
