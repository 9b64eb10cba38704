/*
 * Keeps the bitmap of a layer's visible part and draws it anew when it no longer fits. Render
 * compares the window, look, rotation and mirroring of the last drawing with the present ones;
 * Refresh notes them and draws without asking.
 */
#include "viewers/engine/frame_buffer.h"

namespace {

Status Draw(CImageSource& source, const _tagImageRenderParams& look, const ImageWindow& window, BitmapPtr& bitmap) {
    // Dropped first, so that an empty part or a failure leaves null and not an outdated picture.
    bitmap.reset();
    if (window.part.IsEmpty()) return {};
    auto drawn = source.Render(look, window);
    if (!drawn) return drawn.Failure();
    bitmap = std::move(drawn.Value());
    return {};
}

}  // namespace

Status CImageFrameBufferRender::Render() {
    // The source adjusts colours only in antialiased pictures. Set before the comparison, as
    // m_drawnLook has it set too.
    look.antialias = look.antialias || m_source.m_bColourSettings;
    if (m_transform.GetSourceWindow(m_overhang) == m_window && look == m_drawnLook && m_source.GetRotation() == m_rotation &&
        m_source.IsMirrored() == m_mirrored)
        return {};
    return Refresh();
}

Status CImageFrameBufferRender::Refresh() {
    look.antialias = look.antialias || m_source.m_bColourSettings;
    // The overhang is measured on the plain window and then widens the window that is drawn.
    m_overhang = m_source.Overhang(look, m_transform.GetSourceWindow());
    m_window = m_transform.GetSourceWindow(m_overhang);
    m_drawnLook = look;
    m_rotation = m_source.GetRotation();
    m_mirrored = m_source.IsMirrored();
    return Draw(m_source, look, m_window, m_bitmap);
}

IntPoint CImageFrameBufferRender::GetCorner() const {
    const IntRect image = m_transform.GetImageRect();
    return {image.left + m_window.part.left, image.top + m_window.part.top};
}

Status CImageFrameBufferRender::RenderOverlay(IntPoint point, IntSize track) {
    return Draw(m_source, {}, m_transform.GetSelection(point, track), m_overlay);
}
