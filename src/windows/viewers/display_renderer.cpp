/*
 * Shows the sheet of a pipeline on a canvas with scroll bars and rulers. Show loads the layers in
 * the background and then sends the window size, which the new sheet is laid out by; later events
 * go through Dispatch. Update starts a drawing in m_drawer, whose result comes back in onDrawn and
 * replaces m_shown. Paint puts that finished picture on the desk and lays what is being dragged
 * over it. While m_loading is set, the pipeline is being rebuilt by the load, so events and
 * painting keep away from it.
 */
#include "windows/viewers/display_renderer.h"

#include <QApplication>
#include <QEvent>
#include <QGridLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>
#include <cstdlib>

#include "platform/paths.h"
#include "render/view/image_source_plot.h"
#include "windows/controls/busy_work.h"
#include "windows/viewers/rulers.h"

namespace {

constexpr QColor kDesk(128, 128, 128);
// Work that is done within this time shows neither the waiting pointer nor the loading text.
constexpr std::chrono::milliseconds kUnnoticed{100};
constexpr int kShadow = 5, kLineStep = 10, kScrollFrame = 10;

/// The range of a scroll bar: the sheet with some desk around it.
int Extent(int paperSide, int paperCorner, int view) {
    // A paper side of 1000 gives 1110. A side of 500 gives 560, less than a view of 800, and needs
    // no bar; but with its corner at -50 the result is 850, so that the part outside can be
    // scrolled back.
    const int extent = kScrollFrame + static_cast<int>(1.1 * paperSide);
    return extent < view && paperCorner < 0 ? view - paperCorner : extent;
}

}  // namespace

CDisplayRenderer::CDisplayRenderer(QWidget* parent)
    : QWidget(parent),
      m_canvas(new QWidget),
      m_across(new QScrollBar(Qt::Horizontal)),
      m_down(new QScrollBar(Qt::Vertical)),
      m_horizontal(new CRulerHorz),
      m_vertical(new CRulerVert) {
    m_pipeline.pictureLeft = 0;
    m_pipeline.drawsLater = true;
    m_pipeline.onReleased = [](std::vector<std::shared_ptr<CImageSource>> sources) {
        // The sources are let go in the background, so the window needn't wait for it.
        BusyWork::Start([sources = std::move(sources)]() mutable { sources.clear(); });
    };
    m_drawer.makeOrder = [this] { return SheetOrder(m_pipeline); };
    m_drawer.onDrawn = [this](SheetOrder& order, Result<SheetView> view) {
        order.GiveBack(m_pipeline);
        ShowPointer();
        // A failed drawing leaves an empty sheet, and Paint gets the reason to show.
        m_failure = view ? "" : view.Failure().text;
        m_shown = ShownSheet::Of(view ? view.Value() : SheetView{}, order.Paper());
        m_canvas->update();
        emit Changed();
    };

    // Runs out once when work takes longer than kUnnoticed; then the waiting pointer and the
    // loading text may appear.
    m_soon.setSingleShot(true);
    connect(&m_soon, &QTimer::timeout, this, [this] {
        ShowPointer();
        m_canvas->update();
    });
    // The rulers follow the mouse without a pressed button too.
    m_canvas->setMouseTracking(true);
    m_canvas->setFocusPolicy(Qt::StrongFocus);
    // Paint fills the whole canvas, so Qt needn't clear it first, which would flicker.
    m_canvas->setAttribute(Qt::WA_OpaquePaintEvent);
    m_canvas->setAccessibleName("Sheet");
    // The canvas is a plain widget: its painting, resizing and mouse moves are handled in
    // eventFilter.
    m_canvas->installEventFilter(this);
    setFocusProxy(m_canvas);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addWidget(m_vertical, 0, 0);
    grid->addWidget(m_canvas, 0, 1);
    grid->addWidget(m_down, 0, 2);
    grid->addWidget(m_horizontal, 1, 1);
    grid->addWidget(m_across, 2, 1);
    for (QScrollBar* bar : {m_across, m_down}) {
        // The sheet keeps its size when they come and go.
        QSizePolicy policy = bar->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        bar->setSizePolicy(policy);
        bar->hide();
    }
    connect(m_across, &QScrollBar::valueChanged, this,
            [this](int value) { ScrollTo(ImageCommand::HorizontalScroll, value); });
    connect(m_down, &QScrollBar::valueChanged, this,
            [this](int value) { ScrollTo(ImageCommand::VerticalScroll, value); });
}

CDisplayRenderer::~CDisplayRenderer() {
    m_canvas->removeEventFilter(this);
    // The drawing in progress was ordered from the pipeline, so it is dropped before the states
    // are cleared. The filter goes first, since the canvas is deleted only after this body.
    m_drawer.Drop();
    m_pipeline.ClearDrawStates();
}

void CDisplayRenderer::HideRulers() {
    m_horizontal->hide();
    m_vertical->hide();
}

void CDisplayRenderer::SetPointer(const QCursor& pointer) {
    m_pointer = pointer;
    ShowPointer();
}

void CDisplayRenderer::ShowPointer() {
    // While m_soon is still running the usual pointer stays, so short drawings don't make it
    // flicker.
    m_canvas->setCursor(IsUpToDate() || m_soon.isActive() ? m_pointer : QCursor(Qt::WaitCursor));
}

bool CDisplayRenderer::Show(const std::vector<CImageCommandState>& layers, bool keepInput) {
    // No drawing may go on while the layers are replaced, and the dragged pictures point to the
    // old layers.
    m_drawer.Drop();
    m_dragged.clear();
    m_loading = true;
    m_loadingText = "Loading …";
    if (!layers.empty())
        m_loadingText = "Loading " + QString::fromStdString(GetFilePart(layers.front().path, FilePart::Name)) + " …";
    m_soon.start(kUnnoticed);
    // Runs in the background and outside the window's reach, so it has its own copy of the layers.
    const auto load = [this, layers] {
        m_pipeline.Rebuild(layers);
        // Asked now, it needs no waiting for a drawing later.
        for (const auto& layer : m_pipeline.DrawStates())
            if (auto* const drawing = dynamic_cast<CImageSourcePlot*>(layer->source.get())) drawing->QueryPage();
    };
    bool stopped = false;
    // With keepInput the window goes on painting, while keys and clicks stay in the queue until
    // the load is done. The other way can be stopped by the operator.
    if (keepInput) {
        const auto done = BusyWork::Start(load);
        while (!done->WaitFor(std::chrono::milliseconds(40)))
            QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    } else {
        BusyWork busy(*this);
        m_pipeline.isStopped = [&busy] { return busy.IsStopped(); };
        busy.Run(load);
        // The function refers to busy, which ends with this block.
        m_pipeline.isStopped = nullptr;
        stopped = busy.IsStopped();
    }
    m_loading = false;
    // The old picture belongs to the old layers and must not be painted with the new ones.
    m_shown = {};
    CEventInfo event;  // the window may have changed meanwhile
    event.code = ImageCommand::WindowSize;
    const IntPoint size = InPicture({double(m_canvas->width()), double(m_canvas->height())});
    event.windowRect = {0, 0, size.x, size.y};
    // Also sent after a stop. Resizes during the load were ignored by Dispatch, so the canvas is
    // measured now; m_loading must be false by then.
    Dispatch(event);
    return !stopped;
}

void CDisplayRenderer::Dispatch(CEventInfo& event) {
    if (m_loading) return;
    m_pipeline.Dispatch(event);
    m_canvas->update();
    emit Changed();
}

// ---- Points -------------------------------------------------------------------------------------------------------

IntPoint CDisplayRenderer::InPicture(const QPointF& point) const {
    const double ratio = devicePixelRatioF();
    return {static_cast<int>(point.x() * ratio), static_cast<int>(point.y() * ratio)};
}

QPointF CDisplayRenderer::OnCanvas(IntPoint point) const { return QPointF(point.x, point.y) / devicePixelRatioF(); }

std::optional<QColor> CDisplayRenderer::ColourAt(IntPoint point) const {
    // The picture starts at its corner, not at the canvas's: the point 120 with a corner of 20 is
    // pixel 100. Outside the picture, and during a load, there is no colour.
    const QPoint pixel(point.x - m_shown.corner.x, point.y - m_shown.corner.y);
    return !m_loading && m_shown.image.valid(pixel) ? std::optional(m_shown.image.pixelColor(pixel)) : std::nullopt;
}

// ---- Scroll bars and rulers ---------------------------------------------------------------------------------------

void CDisplayRenderer::ScrollTo(ImageCommand code, int position) {
    CEventInfo event;
    event.code = code;
    event.scrollPosition = position;
    Dispatch(event);
}

int CDisplayRenderer::HorizontalScroll(const CEventInfo& event) {
    // The bar's position is the negative of the scroll, and the result is the way still to go:
    // position 150 with a scroll of -100 gives -50.
    return -event.scrollPosition - m_pipeline.FindCurrentDrawState()->transform->GetScroll().x;
}
int CDisplayRenderer::VerticalScroll(const CEventInfo& event) {
    return -event.scrollPosition - m_pipeline.FindCurrentDrawState()->transform->GetScroll().y;
}

void CDisplayRenderer::LayOutScrollBars() {
    const CImageDrawState* const current = m_pipeline.FindCurrentDrawState();
    if (!current) return;
    const IntRect paper = current->transform->GetPaperRect();
    const IntPoint scroll = current->transform->GetScroll();
    const IntSize view = m_pipeline.GetViewSize();
    const auto layOut = [this](QScrollBar& bar, int extent, int page, int position) {
        // Setting the value would otherwise come back through ScrollTo as a new scroll event.
        const QSignalBlocker quiet(bar);
        bar.setSingleStep(InPicture({double(kLineStep), 0}).x);
        bar.setPageStep(page);
        // An extent of 1110 with a page of 800 gives 310. A position of 400 widens the range to
        // 400, as setValue would otherwise cut it and the bar would no longer agree with the
        // pipeline.
        bar.setRange(0, std::max({extent - page, position, 0}));
        bar.setValue(position);
        bar.setVisible(extent >= page);
    };
    layOut(*m_across, Extent(paper.Width(), paper.left, view.cx), view.cx, std::abs(scroll.x));
    layOut(*m_down, Extent(paper.Height(), paper.top, view.cy), view.cy, std::abs(scroll.y));
}

void CDisplayRenderer::LayOutRulers() {
    const CImageDrawState* const current = m_pipeline.FindCurrentDrawState();
    if (!current) return;
    const IntRect paper = current->transform->GetPaperRect();
    // The rulers are widgets and count in the canvas's units: a scale of 300 at a ratio of 1.5
    // becomes 200. They get the paper's left and bottom edges.
    const double scale = current->transform->GetScale() / devicePixelRatioF();
    m_horizontal->SetScale(scale, OnCanvas({paper.left, 0}).x());
    m_vertical->SetScale(scale, OnCanvas({0, paper.bottom}).y());
}

void CDisplayRenderer::Update() {
    LayOutScrollBars();
    LayOutRulers();
    // The first update of a drag orders a drawing and takes the dragged pictures; the following
    // ones only repaint them at their new place. The first one after the drag draws the whole
    // sheet again.
    const bool dragging =
        std::ranges::any_of(m_pipeline.DrawStates(), [](const auto& layer) { return layer->transform->IsDragging(); });
    // The sheet without what is dragged stays the same.
    if (!dragging || m_dragged.empty()) m_drawer.Draw();
    if (m_drawer.IsDrawing() && !m_soon.isActive()) m_soon.start(kUnnoticed);
    // Cleared only after the check above has used it to tell the first update of a drag from the
    // later ones.
    if (!dragging) m_dragged.clear();
    else if (m_dragged.empty()) TakeDragged();
    m_canvas->update();
}

void CDisplayRenderer::TakeDragged() {
    for (const auto& layer : m_pipeline.DrawStates()) {
        if (!layer->transform->IsDragging()) continue;
        const LayerPicture& picture = layer->frameBuffer->Picture();
        // A layer without a bitmap gets an empty image; then only its frame is seen moving. The
        // point is where the drawn part lies within the layer's image.
        m_dragged.push_back({layer.get(), picture.bitmap ? ToImage(picture.bitmap) : QImage(),
                             QPoint(picture.window.part.left, picture.window.part.top)});
    }
}

// ---- The picture --------------------------------------------------------------------------------------------------

void CDisplayRenderer::Paint() {
    QPainter painter(m_canvas);
    // From here on one unit is one pixel of the screen, as in the pipeline's rectangles.
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    const IntPoint end = InPicture({double(m_canvas->width()), double(m_canvas->height())});
    // InPicture cuts fractions off, so one more pixel is filled to reach the canvas's edge.
    painter.fillRect(0, 0, end.x + 1, end.y + 1, kDesk);
    if (m_loading && !m_soon.isActive()) {
        // Back to the canvas's units, so the text has its normal size. Nothing else is painted
        // during a load, so this scale needn't be undone.
        painter.scale(devicePixelRatioF(), devicePixelRatioF());
        painter.setPen(Qt::white);
        painter.drawText(m_canvas->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_loadingText);
    }
    if (m_loading || m_pipeline.DrawStates().empty()) return;
    // Painted before the sheet, which covers all but the edge that sticks out by kShadow.
    painter.fillRect(ToQt(m_pipeline.DrawStates().back()->transform->GetPaperRect()).translated(kShadow, kShadow),
                     Qt::black);
    PaintSheet(painter, m_pipeline, m_shown, m_failure, devicePixelRatioF());
    PaintDragged(painter);
}

void CDisplayRenderer::PaintDragged(QPainter& painter) const {
    for (const Dragged& dragged : m_dragged) {
        const QRect place = ToQt(dragged.layer->transform->GetImageRect());
        // The darker value wins in each channel, so the white of the dragged picture doesn't hide
        // the sheet below it.
        painter.setCompositionMode(QPainter::CompositionMode_Darken);
        painter.drawImage(place.topLeft() + dragged.corner, dragged.image);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.setBrush(Qt::NoBrush);
        // Black dashes on a white line can be seen on light and dark ground.
        for (const QPen& pen : {QPen(Qt::white, 3), QPen(Qt::black, 3, Qt::DashLine)}) {
            painter.setPen(pen);
            // Keeps the pen of width 3 inside the image: for a side from 0 to 99 the lines run at
            // 1 and 98 and cover 0 to 2 and 97 to 99.
            painter.drawRect(place.adjusted(1, 1, -2, -2));
        }
    }
}

bool CDisplayRenderer::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::Paint) {
        Paint();
        // The event ends here, as the canvas has nothing of its own to paint.
        return true;
    }
    if (event->type() == QEvent::Resize) {
        CEventInfo size;
        size.code = ImageCommand::WindowSize;
        const IntPoint end = InPicture({double(m_canvas->width()), double(m_canvas->height())});
        size.windowRect = {0, 0, end.x, end.y};
        if (!m_loading) m_pipeline.SetViewSize({end.x, end.y});  // also before the first file
        // Does nothing during a load; Show sends the size itself afterwards.
        Dispatch(size);
    }
    if (event->type() == QEvent::MouseMove) {
        const QPointF at = static_cast<QMouseEvent*>(event)->position();
        m_horizontal->SetMouse(static_cast<int>(at.x()));
        m_vertical->SetMouse(static_cast<int>(at.y()));
    }
    return QWidget::eventFilter(object, event);
}
