#include "windows/viewers/thumbnail_sheet.h"

namespace {

constexpr QColor kDesk(0xE4, 0xE4, 0xE4);

void ShowWhole(CAVGraphicsPipeline& sheet) {
    sheet.FitView();
    CImageTransform& view = *sheet.FindCurrentDrawState()->transform;
    const IntRect paper = view.GetPaperRect();
    const IntSize size = sheet.GetViewSize();
    view.Scroll((size.cx - paper.Width()) / 2 - paper.left, (size.cy - paper.Height()) / 2 - paper.top);
    sheet.ShareView();
}

}  // namespace

void ThumbnailSheet::Draw(IntSize size, const std::optional<Closer>& closer, const Change& change) {
    m_pipeline.m_pJobSettings = &m_settings;
    m_pipeline.isStopped = [this] { return m_stopped.load(); };
    m_pipeline.onPages = [this](const CImageCommandState& layer, int pages) {
        m_pages.emplace_back(layer.fileNode->runtimeId, pages);
    };
    m_pipeline.drawsLater = m_pipeline.quiet = true;
    m_pipeline.pictureLeft = 0;
    m_pipeline.SetViewSize(size);
    std::vector<CImageCommandState> layers = StatesOfSheet(m_file);
    for (CImageCommandState& layer : layers) layer.antialias = true;
    m_pipeline.Rebuild(layers);
    if (m_pipeline.DrawStates().empty() || m_stopped) return;

    if (closer) {
        m_pipeline.FindCurrentDrawState()->transform->SetView(closer->scale, closer->scroll);
        m_pipeline.ShareView();
    } else {
        ShowWhole(m_pipeline);
    }
    if (change) {
        NoteBaseline(m_pipeline);
        if (!change(m_pipeline)) ShowWhole(m_pipeline);
    }
    SheetOrder order(m_pipeline);
    order.StopWhen(m_pipeline.isStopped);
    auto drawn = order.Draw();
    order.GiveBack(m_pipeline);
    m_shown = ShownSheet::Of(drawn ? drawn.Value() : SheetView{}, order.Paper());
    if (!drawn) m_failure = drawn.Failure().text;
}

QImage ThumbnailSheet::Paint(double ratio) const {
    const IntSize size = m_pipeline.GetViewSize();
    QImage picture(size.cx, size.cy, QImage::Format_RGB32);
    picture.fill(kDesk);
    QPainter painter(&picture);
    if (!m_pipeline.DrawStates().empty()) PaintSheet(painter, m_pipeline, m_shown, m_failure, ratio);
    painter.end();
    picture.setDevicePixelRatio(ratio);
    return picture;
}

QRectF ThumbnailSheet::FilePlace(double ratio) const {
    const CImageDrawState* const current = m_pipeline.FindCurrentDrawState();
    const QRectF place = current ? ToQt(current->transform->GetImageRect()) : QRect();
    return {place.topLeft() / ratio, place.size() / ratio};
}
