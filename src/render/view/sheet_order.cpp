/*
 * Composes the visible part of the sheet, or an enlarged spot of it, from a snapshot of the
 * pipeline. The constructor copies the rectangles and takes for each shown layer either the
 * finished picture or an order to draw it. Draw carries out the orders and stacks the layers, and
 * GiveBack then moves the new pictures into the frame buffers. So the stop function has to be set
 * before Draw, and GiveBack called after it.
 */
#include "render/view/sheet_order.h"

#include <algorithm>

#include "drawing/engine/age_blit.h"
#include "render/view/graphics_pipeline.h"
#include "render/writers/band_image.h"

namespace {
constexpr double kLoupeSide = 10;  // pixels of the view that it enlarges
}

SheetOrder::SheetOrder(const CAVGraphicsPipeline& pipeline) : SheetOrder(pipeline, std::nullopt) {}

SheetOrder SheetOrder::Around(const CAVGraphicsPipeline& pipeline, IntPoint point, IntSize size) {
    return SheetOrder(pipeline, Loupe{point, size});
}

SheetOrder::SheetOrder(const CAVGraphicsPipeline& pipeline, const std::optional<Loupe>& loupe)
    : m_negative(pipeline.negative) {
    const auto& drawStates = pipeline.DrawStates();
    if (drawStates.empty()) return;
    const IntSize view = loupe ? loupe->size : pipeline.GetViewSize();
    // The transform is taken by value, so the enlargement doesn't touch the view. A loupe of 200
    // by 100 pixels enlarges 200 / 10 = 20 times and puts the point at (100, 50).
    const auto seen = [&](CImageTransform transform) {
        if (loupe) transform.Enlarge(std::max(view.cx, view.cy) / kLoupeSide, loupe->point, {view.cx / 2, view.cy / 2});
        return transform;
    };
    m_paper = seen(*drawStates.back()->transform).GetPaperRect();
    m_visible = m_paper.Intersected({0, 0, view.cx, view.cy});
    if (const CImageDrawState& file = *drawStates.back(); file.state.cropActive) {
        m_cropped = true;
        m_cutOut = file.state.cropOption;
        m_crop = seen(*file.transform).GetCropRect();
    }
    for (auto layer = drawStates.rbegin(); layer != drawStates.rend(); ++layer) {
        const CImageTransform transform = seen(*(*layer)->transform);
        const CImageFrameBufferRender& frameBuffer = *(*layer)->frameBuffer;
        // The entry is made even for a dragged or hidden layer, which then stays without picture
        // and order. Draw relies on the first entry being the job file.
        Layer& made = m_layers.emplace_back();
        made.corner = {transform.GetImageRect().left, transform.GetImageRect().top};
        if (transform.IsDragging() || !frameBuffer.visible) continue;
        if (!loupe && frameBuffer.IsUpToDate()) {
            made.picture = frameBuffer.Picture();
        } else {
            made.order = frameBuffer.GetOrder();
            made.order->place = transform.GetPlace();
            // The transform still holds the size of the pipeline's view, which is wrong for a
            // loupe.
            made.order->place.view = view;
        }
    }
}

void SheetOrder::StopWhen(const std::function<bool()>& isStopped) {
    for (Layer& layer : m_layers)
        if (layer.order) layer.order->look.isStopped = isStopped;
}

Result<SheetView> SheetOrder::Draw() {
    if (m_visible.IsEmpty()) return SheetView{};
    const auto onPaper = [this](const IntRect& r) {
        return AgeRect{r.top - m_visible.top, r.left - m_visible.left, r.bottom - m_visible.top,
                       r.right - m_visible.left};
    };
    BandImage sheet;
    sheet.imageRect = sheet.pageRect = {0, 0, m_visible.Height(), m_visible.Width()};
    sheet.invert = m_negative;
    if (m_cropped && !m_cutOut) sheet.pageRect = IntersectRects(sheet.pageRect, onPaper(m_crop));
    for (Layer& layer : m_layers) {
        if (layer.order) layer.picture = layer.order->Draw();
        if (const BitmapPtr& bitmap = layer.picture.bitmap) {
            // The picture may hold only a part of the image. With the image's corner at -50, a
            // part from 50 on and the visible paper from 0, it is placed at 0.
            const IntRect& part = layer.picture.window.part;
            sheet.layers.push_back(BandLayer::Picture(bitmap, layer.corner.x + part.left - m_visible.left,
                                                      layer.corner.y + part.top - m_visible.top, kRopSrcPaint));
        }
        // The white area goes in right after the job file, so it blanks that layer only and the
        // later ones are drawn over it.
        if (&layer == &m_layers.front() && m_cropped && m_cutOut)
            sheet.layers.push_back(BandLayer::White(onPaper(m_crop)));
    }
    auto drawn = ComposeColorBand(sheet, 24);
    if (!drawn) return drawn.Failure();
    return SheetView{drawn.Value(), {m_visible.left, m_visible.top}};
}

void SheetOrder::GiveBack(CAVGraphicsPipeline& pipeline) {
    for (Layer& layer : m_layers)
        for (const auto& drawState : pipeline.DrawStates())
            if (layer.order && layer.order->source == drawState->source) {
                // Layers are matched by their source, so one that the pipeline no longer has is
                // passed over. The failure is copied first because the next step moves the picture
                // away.
                if (!layer.picture.failure.empty()) drawState->failure = layer.picture.failure;
                drawState->frameBuffer->Take(std::move(layer.picture));
            }
}

Result<SheetView> DrawSheet(const CAVGraphicsPipeline& pipeline) { return SheetOrder(pipeline).Draw(); }
