/*
 * Keeps a list of elements in step with a job's files and has their pictures drawn by worker
 * threads. A timer runs Follow, which compares the job with m_elements and goes on to LayOut and
 * MakePictures when something changed. MakePictures passes elements to Start, and a finished sheet
 * returns through OnDrawn, which calls MakePictures again for what still waits. Change draws
 * chosen files with an operation applied and stores the results in the job; m_changing holds
 * Follow and MakePictures off until it ends. Elements and counters are touched on the UI thread,
 * while the workers just draw their sheet.
 */
#include "windows/viewers/thumbnail_view.h"

#include <QPointer>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QThread>
#include <algorithm>
#include <deque>

#include "jobs/late_progress.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/image_viewer_window.h"

namespace {

constexpr int kFollowEvery = 500;                // milliseconds
// 100,663,296 bytes. MakePictures counts four bytes a pixel, so 96 pictures of 512 by 512 pixels
// (1,048,576 bytes each) fit exactly, and the 97th is kept only if it is in sight.
constexpr qint64 kPictureBytes = 96ll << 20;

/// Files that are read at the same time. Some threads stay free for what the operator does meanwhile.
int AtOnce() { return std::clamp(QThread::idealThreadCount() / 2, 1, 4); }

/// "plan (2).plt": the page is counted as the job's list does.
QString LabelOf(const _tagJobFileInfo& record) {
    const QString name = QString::fromStdString(ReadField(record.name));
    if (record.page == 0) return name;
    // The number goes before the last dot: page 1 of "a.b.plt" gives "a.b (2).plt". A name without
    // a dot gets it at the end.
    const qsizetype dot = name.lastIndexOf('.');
    const QString page = " (" + QString::number(record.page + 1) + ")";
    return dot < 0 ? name + page : name.left(dot) + page + name.mid(dot);
}

}  // namespace

CThumbViewView::CThumbViewView(IMainFrame& frame)
    : m_frame(frame), m_job(frame.GetPlotListIterator()), m_receiver([](WindowMessage&) -> intptr_t { return 0; }),
      m_mouse(*viewport()), m_band(new QRubberBand(QRubberBand::Rectangle, viewport())) {
    setFrameShape(QFrame::NoFrame);
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    viewport()->setAccessibleName("Thumbnails");
    m_mouse.toPicture = [this](const QPointF& at) {
        const auto index = std::ranges::find(m_elements, m_pressed) - m_elements.begin();
        // From the viewport to the contents, then to the picture's corner, then to device pixels:
        // 10 units right of the corner is pixel 20 at a ratio of 2.
        const QPointF inPicture =
            (at + Offset() - Grid().Picture(static_cast<int>(index)).topLeft()) * devicePixelRatioF();
        return IntPoint{static_cast<int>(inPicture.x()), static_cast<int>(inPicture.y())};
    };
    m_mouse.send = [this](CEventInfo& event) { m_events.push_back(event); };
    connect(&m_follow, &QTimer::timeout, this, &CThumbViewView::Follow);
}

CThumbViewView::~CThumbViewView() {
    for (const ElementPtr& element : m_elements)
        if (element->drawing) element->drawing->Stop();
}

bool CThumbViewView::OnInitialUpdate() {
    Follow();
    m_follow.start(kFollowEvery);
    return true;
}

void CThumbViewView::OnActivateView(bool active) {
    m_frame.SetStatusBarLayout(!active);
    m_frame.ShowJobToolbar(!active);
    if (m_viewer) active ? m_viewer->Document().UpdatePenPane() : m_viewer->Document().ClearPenPane();
    if (active) {
        m_frame.ShowViewerToolbar(false);
        m_frame.ShowToolbar2505(false);
        if (m_follow.isActive()) Follow();
    }
}

// ---- The job ------------------------------------------------------------------------------------------------------

/// Files come, go and change in the job editor.
void CThumbViewView::Follow() {
    // The elements must stay as they are while a change runs, a mouse button is held or the viewer
    // loads. The next tick of the timer catches up.
    if (m_changing || m_closed || m_mouse.IsDown() || (m_viewer && m_viewer->Renderer().IsLoading())) return;
    if (m_viewer && m_viewer->Document().IsGone()) return DropViewer();
    std::vector<PlotListGroup> groups;
    if (m_job) m_job->GetAllGroups(groups);
    std::vector<ElementPtr> elements;
    bool changed = groups.size() != m_elements.size();
    for (const PlotListGroup& group : groups) {
        const CJobFileDef& file = *group.front()->file;
        const auto known = std::ranges::find(m_elements, file.runtimeId, &CThumbElement::file);
        const ElementPtr element = known == m_elements.end() ? std::make_shared<CThumbElement>() : *known;
        elements.push_back(element);
        auto printed = PrintedStates(file);
        // Compares place by place, so a new order counts too: A, B turned to B, A differs at index
        // 0. The size test comes first to keep the index inside m_elements.
        changed = changed || elements.size() > m_elements.size() || m_elements[elements.size() - 1] != element;
        if (known != m_elements.end() && printed == element->printed) continue;
        changed = true;
        element->file = file.runtimeId;
        element->label = LabelOf(*file.record);
        element->printed = std::move(printed);
        // The old picture stays until the new one is there. A drawing under way has the old
        // values; once it is stopped, OnDrawn discards it and MakePictures starts another.
        element->isDrawn = false;
        if (element->drawing) element->drawing->Stop();
    }
    if (elements.empty()) {
        m_closed = true;
        m_frame.Documents().CloseDocument(this);
        return;
    }
    setWindowTitle(m_job->GetView()->windowTitle().remove("[*]"));
    if (m_viewer) m_viewer->FollowJob();
    if (!changed) return;
    // Must come before the move below, which lets go of the elements that have left the job.
    for (const ElementPtr& element : m_elements)
        if (element->drawing && std::ranges::find(elements, element) == elements.end()) element->drawing->Stop();
    m_elements = std::move(elements);
    // With the last of five focused (index 4) and three left, the focus moves to index 2. The list
    // isn't empty here, so the limit is at least 0.
    m_focused = std::min(m_focused, static_cast<int>(m_elements.size()) - 1);
    LayOut();
}

std::vector<CThumbViewView::ElementPtr> CThumbViewView::Selected() const {
    std::vector<ElementPtr> selected;
    std::ranges::copy_if(m_elements, std::back_inserter(selected), &CThumbElement::selected);
    return selected;
}

// ---- Pictures -----------------------------------------------------------------------------------------------------

ThumbnailGrid CThumbViewView::Grid() const {
    return {static_cast<int>(m_elements.size()), m_scale, viewport()->width()};
}

IntSize CThumbViewView::PictureSize() const {
    const QSizeF size = QSizeF(Grid().Picture(0).size()) * devicePixelRatioF();
    return {qRound(size.width()), qRound(size.height())};
}

void CThumbViewView::LayOut() {
    const QSize total = Grid().Total(), view = viewport()->size();
    const auto layOut = [](QScrollBar& bar, int extent, int page, int step) {
        bar.setRange(0, std::max(extent - page, 0));
        bar.setPageStep(page);
        bar.setSingleStep(step);
    };
    layOut(*horizontalScrollBar(), total.width(), view.width(), 20);
    layOut(*verticalScrollBar(), total.height(), view.height(), Grid().CellSize().height() / 4);
    viewport()->update();
    MakePictures();
}

void CThumbViewView::SetScale(int scale) {
    m_scale = std::clamp(scale, 25, 125);
    for (const ElementPtr& element : m_elements) {
        element->isDrawn = false;  // the old picture stands in meanwhile
        element->closer.reset();
        if (element->drawing) element->drawing->Stop();
    }
    LayOut();
}

void CThumbViewView::MakePictures() {
    if (m_changing || m_closed || m_viewer || !m_job) return;
    const ThumbnailGrid grid = Grid();
    const QRect sight = viewport()->rect().translated(Offset());
    struct Place {
        int distance, index;
        auto operator<=>(const Place&) const = default;
    };
    std::vector<Place> places;
    for (int i = 0; i < static_cast<int>(m_elements.size()); ++i) {
        const QRect cell = grid.Cell(i);
        // Zero in sight, otherwise how far the cell is above or below. With sight from 300 to 699,
        // a cell from 800 to 899 is 101 away, and so is one from 100 to 199. Sideways distance
        // isn't counted.
        places.push_back({std::max({0, sight.top() - cell.bottom(), cell.top() - sight.bottom()}), i});
    }
    std::ranges::sort(places);
    const IntSize size = PictureSize();
    qint64 bytes = 0;
    for (const auto& [distance, index] : places) {
        const ElementPtr& element = m_elements[static_cast<size_t>(index)];
        // Counts the picture whether it exists yet or not. The places are sorted by distance, so
        // the nearest use up the room first, and the hidden ones past the limit lose their
        // pictures.
        bytes += qint64{4} * size.cx * size.cy;
        if (distance > 0 && bytes > kPictureBytes) {
            element->picture = {};
            element->isDrawn = false;
            continue;
        }
        // A stopped drawing stays in the element until OnDrawn clears it, so the element is
        // started again from there and not here.
        if (element->isDrawn || element->drawing) continue;
        if (m_running < AtOnce()) {
            Start(element);
            continue;
        }
        if (distance > 0) continue;
        // What is in sight doesn't wait for what isn't.
        const auto hidden = std::ranges::find_if(places.rbegin(), places.rend(), [this](const Place& place) {
            const auto& other = m_elements[static_cast<size_t>(place.index)];
            return place.distance > 0 && other->drawing && !other->drawing->IsStopped();
        });
        // The farthest hidden drawing gives way; those already stopped are passed over. Its slot
        // becomes free when OnDrawn counts it out and calls MakePictures, which begins with the
        // nearest again.
        if (hidden != places.rend()) m_elements[static_cast<size_t>(hidden->index)]->drawing->Stop();
    }
}

void CThumbViewView::Start(const ElementPtr& element) {
    const _tagPlotListItemData* const item = m_job->FindItem(element->file);
    if (!item) return;
    const auto sheet = element->drawing = std::make_shared<ThumbnailSheet>(*item->file, *m_job->GetJobSettings());
    ++m_running;
    // Size and closer are copied here because the widget and the element belong to the UI thread.
    // The view is tested in the posted function, as it may be gone by then.
    BusyWork::Start([sheet, element, size = PictureSize(), closer = element->closer, view = QPointer(this)] {
        sheet->Draw(size, closer);
        PostToUi([sheet, element, view] {
            if (view) view->OnDrawn(element, sheet);
        });
    });
}

void CThumbViewView::OnDrawn(const ElementPtr& element, const std::shared_ptr<ThumbnailSheet>& sheet) {
    --m_running;
    if (element->drawing == sheet) element->drawing.reset();
    if (!sheet->IsStopped()) {
        Take(*element, *sheet);
        viewport()->update();
    }
    MakePictures();
}

void CThumbViewView::Take(CThumbElement& element, const ThumbnailSheet& sheet) {
    element.picture = sheet.Paint(devicePixelRatioF());
    element.filePlace = sheet.FilePlace(devicePixelRatioF());
    element.isDrawn = true;
    if (m_job) TellPages(*m_job.Get(), sheet.Pages());
}

// ---- Changes ------------------------------------------------------------------------------------------------------

/// Several files at once; each is in the job as soon as it is done.
void CThumbViewView::Change(const std::vector<ElementPtr>& elements, const ThumbnailSheet::Change& change) {
    if (m_changing || !m_job) return;
    {
        // Follow and MakePictures return early while this is set. The block ends before the
        // function does, so that the last call to MakePictures finds it reset.
        const QScopedValueRollback changing(m_changing, true);
        BusyWork busy(*this);
        LateProgress progress("Changing files...", elements.size());
        struct Running {
            ElementPtr element;
            std::shared_ptr<ThumbnailSheet> sheet;
            std::shared_ptr<WaitEvent> done;
        };
        std::deque<Running> running;
        size_t next = 0;
        while (next < elements.size() || !running.empty()) {
            const bool stopped = busy.IsStopped() || progress.Cancelled();
            // No further files begin, but the loop goes on until the running ones have ended.
            // Files stored before the stop stay changed.
            if (stopped) next = elements.size();
            for (; next < elements.size() && static_cast<int>(running.size()) < AtOnce(); ++next) {
                const ElementPtr& element = elements[next];
                const _tagPlotListItemData* const item = m_job ? m_job->FindItem(element->file) : nullptr;
                if (!item) continue;
                // Otherwise a picture begun with the old values could replace the changed one
                // later.
                if (element->drawing) element->drawing->Stop();
                const auto sheet = std::make_shared<ThumbnailSheet>(*item->file, *m_job->GetJobSettings());
                running.push_back({element, sheet, BusyWork::Start([sheet, change, size = PictureSize(),
                                                                   closer = element->closer] {
                                       sheet->Draw(size, closer, change);
                                   })});
            }
            if (running.empty()) break;
            const Running& first = running.front();
            if (stopped)
                for (const Running& other : running) other.sheet->Stop();
            // Waits for the oldest, so results are stored in the order of the elements even if a
            // later one is ready first. The wait is short so that busy gets its turn.
            if (!first.done->WaitFor(std::chrono::milliseconds(10))) {
                busy.GoOn();
                continue;
            }
            const Running done = first;
            running.pop_front();
            progress.Next();
            if (done.sheet->IsStopped() || !m_job) continue;
            for (_tagPlotListItemData* item : StoreInJob(done.sheet->Layers(), *m_job.Get())) m_job->UpdateItem(item);
            const _tagPlotListItemData* const item = m_job->FindItem(done.element->file);
            // Without this the next Follow would find the states different and draw the picture
            // again.
            if (item) done.element->printed = PrintedStates(*item->file);
            Take(*done.element, *done.sheet);
            viewport()->update();
        }
    }
    MakePictures();
}
