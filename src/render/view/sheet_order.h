#pragma once

#include <functional>
#include <vector>

#include "render/view/frame_buffer.h"

class CAVGraphicsPipeline;

struct SheetView {
    BitmapPtr picture;  // 24 bits; null when no paper is in view
    IntPoint corner;    // in the view's picture
};

/// The sheet with its layers as it prints, crop, negative and all, as it has to be seen now. It knows nothing of the
/// pipeline any more: it may be drawn on another thread while commands go on. Layers that are being dragged are left
/// out.
class SheetOrder {
public:
    explicit SheetOrder(const CAVGraphicsPipeline& pipeline);
    /// What lies around a point of the view, many times enlarged, as a picture of that size.
    static SheetOrder Around(const CAVGraphicsPipeline& pipeline, IntPoint point, IntSize size);
    /// The whole paper, in the view's picture.
    const IntRect& Paper() const { return m_paper; }
    /// Asked while it draws, several times a second.
    void StopWhen(const std::function<bool()>& isStopped);
    Result<SheetView> Draw();
    /// Hands over the pictures that had to be drawn, so that they are not drawn again. On the pipeline's thread.
    void GiveBack(CAVGraphicsPipeline& pipeline);

private:
    struct Loupe {
        IntPoint point;
        IntSize size;
    };
    SheetOrder(const CAVGraphicsPipeline& pipeline, const std::optional<Loupe>& loupe);

    struct Layer {
        IntPoint corner;  // of the image
        std::optional<LayerOrder> order;  // none: the picture is there
        LayerPicture picture;
    };
    std::vector<Layer> m_layers;  // from the job file up
    IntRect m_paper, m_visible, m_crop;
    bool m_cropped = false, m_cutOut = false, m_negative = false;
};

/// The same at once.
Result<SheetView> DrawSheet(const CAVGraphicsPipeline& pipeline);
