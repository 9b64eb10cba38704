#pragma once

#include <memory>
#include <string>
#include <vector>

#include <QPointer>
#include <QWidget>

#include "platform/messages.h"
#include "records/job_tree.h"

/// What the job editor sends to the windows named in a row.
enum PlotListItemMessage {
    // To the viewer: its row has ended, so it closes. wParam is 0 when the job has unsaved changes, as after a row was
    // deleted: the viewer then asks about edited pens. It is 1 for an unmodified job: the viewer doesn't ask.
    kViewerClose = 16,
    kViewerActivate = 546,  // to the viewer: come to the front
    kViewerShowCurrent = 1140,  // to the viewer: show the iterator's current item, without taking the keyboard
    kItemReleased = 1025    // to the notified window, with the row's address: forget it, write nothing into it
};

/// One row of the job editor's file list. The editor owns it and ends it with the row.
struct _tagPlotListItemData {
    bool topLevel = false;
    int index = 0;       // of the file in the job when the row was inserted
    void* item = nullptr;  // the row in the editor's list; nobody else looks into it
    CJobFileDef* file = nullptr;
    int flag = 0;        // for whoever walks the list
    WindowHandle viewer;    // shows this file; closed with the row
    WindowHandle notified;  // gets kItemReleased when the row ends
};

/// A file followed by some of its overlays. The items stay the editor's.
using PlotListGroup = std::vector<_tagPlotListItemData*>;

/// A window that shows files of a job. Pens that were edited there print only when they are saved.
class IJobViewer {
public:
    virtual ~IJobViewer() = default;
    /// Each drawing with its pen set, to be read.
    virtual std::vector<std::string> EditedPens() const = 0;
    /// False when the operator cancelled or one can't be saved.
    virtual bool SaveEditedPens() = 0;
};

/// Lets the viewers walk and touch the files of a job without knowing the job editor. UI thread only.
/// Keep it in a PlotListIteratorPointer: it ends with its editor.
class ZAzarListIterator {
public:
    virtual ~ZAzarListIterator() = default;
    /// The job editor's view.
    virtual QWidget* GetView() = 0;
    /// -99: empty list or no current item; backwards -1 and forwards 1: nothing there; 0: there is a row.
    virtual int CanMove(bool backward) = 0;
    /// Shows the row anew from its file; nothing happens for null.
    virtual void UpdateItem(_tagPlotListItemData* item) = 0;
    /// These four fill the group of the item that is current afterwards and its place in the group. Not every overlay
    /// is met when stepping: use GetAllGroups to see each file once.
    virtual int GetCurrent(PlotListGroup& group, int& index) = 0;
    virtual int GetNext(PlotListGroup& group, int& index) = 0;
    virtual int GetPrevious(PlotListGroup& group, int& index) = 0;
    virtual int GetFirst(PlotListGroup& group, int& index) = 0;
    /// Where the stepping goes on from.
    virtual void SetCurrent(_tagPlotListItemData* item) = 0;
    virtual void SetItemFlag(_tagPlotListItemData* item, int value) = 0;
    virtual void ClearItemFlag(_tagPlotListItemData* item) = 0;
    /// Files, without overlays.
    virtual int GetCount() = 0;
    /// The file at this place of the list, when enabled, with its enabled overlays.
    virtual int GetFilesAt(int position, PlotListGroup& group) = 0;
    /// One group for each enabled file, in order.
    virtual int GetAllGroups(std::vector<PlotListGroup>& groups) = 0;
    /// The item of a file or overlay by its runtimeId; null when it is gone.
    virtual _tagPlotListItemData* FindItem(uint64_t file) = 0;
    /// Makes the item the only selected one.
    virtual void SelectItem(_tagPlotListItemData* item) = 0;
    virtual _tagJobSettings* GetJobSettings() = 0;
    /// As an overlay of the item, or beside it at the end of its parent's overlays.
    virtual void AddFile(_tagPlotListItemData* item, const std::string& path, bool asSibling) = 0;
    /// Copies the item's placement onto the files (or overlays) after it.
    virtual void ApplyToFollowing(_tagPlotListItemData* item) = 0;

    /// Each comes and goes by itself. See edited_pens.h.
    std::vector<IJobViewer*> viewers;
};

/// Null as soon as the job editor is gone.
class PlotListIteratorPointer {
public:
    PlotListIteratorPointer() = default;
    PlotListIteratorPointer(ZAzarListIterator* iterator)
        : m_view(iterator ? iterator->GetView() : nullptr), m_iterator(iterator) {}
    ZAzarListIterator* Get() const { return m_view ? m_iterator : nullptr; }
    ZAzarListIterator* operator->() const { return Get(); }
    explicit operator bool() const { return Get() != nullptr; }

private:
    QPointer<QWidget> m_view;
    ZAzarListIterator* m_iterator = nullptr;
};
