#pragma once

#include <QWidget>

#include "render/view/tests/sheet_test.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/viewers/alignment_view.h"

/// A job editor without a list.
class TestJob : public QWidget, public IDocumentView, public ZAzarListIterator {
public:
    void Add(std::unique_ptr<CJobFileDef> file) {
        static uint64_t lastId = 0;
        file->runtimeId = ++lastId;
        for (auto& overlay : file->overlays) overlay->runtimeId = ++lastId;
        files.push_back(std::move(file));
        items.clear();
        for (size_t i = 0; i < files.size(); ++i) {
            AddItem(*files[i], static_cast<int>(i), -1);
            for (size_t o = 0; o < files[i]->overlays.size(); ++o)
                AddItem(*files[i]->overlays[o], static_cast<int>(i), static_cast<int>(o));
        }
    }
    QWidget* GetView() override { return this; }
    int CanMove(bool backward) override {
        if (current >= items.size()) return -99;
        return backward ? (current == 0 ? -1 : 0) : (current + 1 == items.size() ? 1 : 0);
    }
    void UpdateItem(_tagPlotListItemData* item) override { updated.push_back(item->file->runtimeId); }
    int GetCurrent(PlotListGroup& group, int& index) override {
        if (current >= items.size()) return 0;
        group.push_back(items[current].get());
        index = 0;
        for (auto& item : items)
            if (!items[current]->topLevel && item->index == items[current]->index && item->topLevel) {
                group.insert(group.begin(), item.get());
                index = 1;
            }
        return 0;
    }
    int Go(int step, PlotListGroup& group, int& index) {
        if (CanMove(step < 0) != 0) return 0;
        current += static_cast<size_t>(step);
        return GetCurrent(group, index);
    }
    int GetNext(PlotListGroup& group, int& index) override { return Go(1, group, index); }
    int GetPrevious(PlotListGroup& group, int& index) override { return Go(-1, group, index); }
    int GetFirst(PlotListGroup& group, int& index) override {
        current = 0;
        return GetCurrent(group, index);
    }
    void SetCurrent(_tagPlotListItemData* item) override {
        current =
            static_cast<size_t>(std::ranges::find(items, item, [](const auto& i) { return i.get(); }) - items.begin());
    }
    void SetItemFlag(_tagPlotListItemData*, int) override {}
    void ClearItemFlag(_tagPlotListItemData*) override {}
    int GetCount() override { return static_cast<int>(files.size()); }
    int GetFilesAt(int, PlotListGroup&) override { return 0; }
    int GetAllGroups(std::vector<PlotListGroup>& groups) override {
        for (auto& item : items) {
            if (item->topLevel) groups.emplace_back();
            groups.back().push_back(item.get());
        }
        return 1;
    }
    _tagPlotListItemData* FindItem(uint64_t file) override {
        for (auto& item : items)
            if (item->file->runtimeId == file) return item.get();
        return nullptr;
    }
    void SelectItem(_tagPlotListItemData*) override {}
    _tagJobSettings* GetJobSettings() override { return &settings; }
    void AddFile(_tagPlotListItemData*, const std::string& path, bool) override { added.push_back(path); }
    void ApplyToFollowing(_tagPlotListItemData*) override {}

    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    std::string Path() const override { return {}; }
    bool OnCommand(int) override { return false; }
    std::optional<CommandState> GetCommandState(int) const override { return {}; }
    void OnActivateView(bool) override {}
    bool SaveModified() override { return true; }

    JobFileList files;
    std::vector<std::unique_ptr<_tagPlotListItemData>> items;
    size_t current = 0;
    _tagJobSettings settings;
    std::vector<uint64_t> updated;
    std::vector<std::string> added;
    std::vector<int> messages;

private:
    void AddItem(CJobFileDef& file, int index, int overlay) {
        auto& item = items.emplace_back(std::make_unique<_tagPlotListItemData>());
        item->file = &file;
        item->index = index;
        item->topLevel = overlay < 0;
    }
    MessageReceiver m_receiver{[this](WindowMessage& message) -> intptr_t {
        messages.push_back(message.number);
        return 0;
    }};
};

class ViewerFrame : public TestFrame, public IDocuments {
public:
    IDocuments& Documents() override { return *this; }
    void SetPlotListIterator(ZAzarListIterator* next) override { iterator = next; }
    PlotListIteratorPointer GetPlotListIterator() const override { return iterator; }
    void UpdatePensetPane(_tagStructPenSet* pens, const _tagStructPenSet* drawingPens,
                          const std::string& path) override {
        shownPens = pens;
        if (penPane) penPane->SetPenSet(pens, drawingPens, path);
    }
    IDocumentView* OpenDocument(DocumentKind, const std::string&) override { return nullptr; }
    bool SaveModifiedJobs(const std::string&) override { return true; }
    IDocumentView* ActiveView() const override { return active; }
    std::optional<DocumentKind> ActiveKind() const override { return {}; }
    bool ActivateDocumentWindow(const std::string&) override { return false; }
    void CloseDocument(IDocumentView* view) override { closed.push_back(view); }
    std::string GetNextJobTitle() override { return {}; }

    PlotListIteratorPointer iterator;
    const _tagStructPenSet* shownPens = nullptr;
    IFramePane* penPane = nullptr;
    IDocumentView* active = nullptr;
    std::vector<IDocumentView*> closed;
};

/// An alignment viewer on the files of a job.
class ViewerTest : public SheetTest {
protected:
    CAlignmentViewerView& Open() {
        frame.SetPlotListIterator(job.get());
        view = std::make_unique<CAlignmentViewerView>(frame);
        view->resize(900, 700);
        BringUp(*view);
        view->OnActivateView(true);
        EXPECT_TRUE(view->OnInitialUpdate());
        Wait();
        return *view;
    }
    void Wait() {
        EXPECT_TRUE(QTest::qWaitFor([this] { return view->Renderer().IsUpToDate(); }));
    }
    _tagJobFileInfo& Record(size_t file = 0) { return *job->files[file]->record; }
    const CImageDrawState& Layer() { return *view->Renderer().Pipeline().FindCurrentDrawState(); }
    /// A point of the sheet, in inches, on the canvas.
    QPoint At(double x, double y) {
        const IntRect paper = Layer().transform->GetPaperRect();
        const double scale = Layer().transform->GetScale();
        return view->Renderer()
            .OnCanvas({paper.left + static_cast<int>(x * scale), paper.top + static_cast<int>(y * scale)})
            .toPoint();
    }
    void DragMouse(QPoint from, QPoint to) {
        QWidget* const canvas = view->Renderer().Canvas();
        QTest::mousePress(canvas, Qt::LeftButton, {}, from);
        for (int i = 1; i <= 5; ++i) QTest::mouseMove(canvas, from + (to - from) * i / 5);
        QTest::mouseRelease(canvas, Qt::LeftButton, {}, to);
    }
    void Key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(view->Renderer().Canvas(), key, modifiers);
    }

    AnsweringOperator person;
    ViewerFrame frame;
    std::unique_ptr<TestJob> job = std::make_unique<TestJob>();
    std::unique_ptr<CAlignmentViewerView> view;
};
