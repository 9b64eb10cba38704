/*
 * Tells when a layer's picture is stale and draws a new one from an order that holds its own look
 * and place, so that Draw can run apart from the frame buffer and Take can store the result.
 */
#include "render/view/frame_buffer.h"

LayerPicture LayerOrder::Draw() const {
    LayerPicture drawn{
        look.params, look.rotation, look.mirrored, edition, source->OverhangAs(look, place.Window()), {}, {}, {}};
    // The window is taken again with the overhang, as IsUpToDate compares with that wider one. An
    // empty part leaves bitmap and failure both empty.
    drawn.window = place.Window(drawn.overhang);
    if (drawn.window.part.IsEmpty()) return drawn;
    auto bitmap = source->RenderAs(look, drawn.window);
    if (bitmap) drawn.bitmap = std::move(bitmap.Value());
    else drawn.failure = bitmap.Failure().text;
    return drawn;
}

_tagImageRenderParams CImageFrameBufferRender::Look() const {
    _tagImageRenderParams params = look;
    params.antialias = params.antialias || m_source->m_bColourSettings;
    return params;
}

bool CImageFrameBufferRender::IsUpToDate() const {
    return m_picture.edition == m_edition && m_picture.look == Look() &&
           m_picture.rotation == m_source->GetRotation() && m_picture.mirrored == m_source->IsMirrored() &&
           m_picture.window == m_transform.GetPlace().Window(m_picture.overhang);
}

LayerOrder CImageFrameBufferRender::GetOrder() const {
    return {m_source, m_source->GetLook(Look()), m_transform.GetPlace(), m_edition};
}
