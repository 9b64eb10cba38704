#pragma once

#include <QScopeGuard>
#include <QTreeWidget>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "platform/messages.h"
#include "records/work_order.h"
#include "windows/controls/frame_parts.h"

class QToolBar;

/// "Work Order": the order that the operator puts together or has opened, as a tree of its sets.
class CWorkOrderPane : public QWidget, public IFramePane {
public:
    explicit CWorkOrderPane(IMainFrame& frame);
    ~CWorkOrderPane() override;

    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    /// A name that the order has already gets a number.
    bool AddSet(std::unique_ptr<_tagMOSectionInfo> set) override;
    bool HasSet(const std::string& jobPath) const override;
    /// An order that is saved becomes a package, which "Load" takes.
    bool SaveModified() override;

private:
    /// How an order came here, as WM_WORKORDER_OPEN says.
    enum Origin { kOpened = 0, kFromQueue = 3 };

    QAction* AddCommand(const QString& text, const char* icon, void (CWorkOrderPane::*run)());
    void LoadWorkOrderFromDisk();
    bool UnzipWorkOrder(const std::string& archive, std::string& path);
    bool LoadWorkOrder(const std::string& path);
    void AddSetFromFile();
    void EditSelectedSet();
    void DeleteSelected();
    void CloseWorkOrder();
    bool SaveWorkOrder();
    /// Asks about the changes of the sets that are open in job editors. False: the operator cancelled.
    bool SaveChangedSets();
    void ViewWorkOrder() { ShowForm(false); }
    void ShowForm(bool received);
    void OpenSelectedSet();
    void ShowContextMenu(const QPoint& position);

    /// One after the other: another order may come while a form or a question about this one is open.
    void OpenNext();
    /// Until the answer ends; then the next one is opened.
    auto BeBusy() {
        ++m_busy;
        return qScopeGuard([this] {
            --m_busy;
            QMetaObject::invokeMethod(this, [this] { OpenNext(); }, Qt::QueuedConnection);
        });
    }
    void ShowOrder(std::shared_ptr<_tagWorkOrderData> order);
    /// False when the operator cancelled.
    bool BeginForNewSet();
    /// Hears the end of all prints of an order that is sent now.
    WindowHandle AwaitPrints(int version);
    /// Another order, or one that was changed since, is as unsaved as before.
    void NoteSent(int version) {
        if (m_version == version) m_saved = version;
    }
    void ShowSet(_tagMOSectionInfo& set);
    _tagMOSectionInfo* Selected() const;
    void EnableCommands();
    std::string UniqueName(const std::string& name, const _tagMOSectionInfo& of) const;

    IMainFrame& m_frame;
    QToolBar* m_toolBar;
    QTreeWidget* m_tree;
    QAction *m_save, *m_edit, *m_delete, *m_view;
    std::shared_ptr<_tagWorkOrderData> m_order;  // a submission keeps it to its end
    std::deque<std::pair<std::string, intptr_t>> m_toOpen;
    int m_version = 0, m_saved = 0;             // of what is shown: another number with each change and each order
    std::map<int, MessageReceiver> m_printing;  // by the version that was sent
    int m_busy = 0;                             // how many things it waits for
    bool m_isSubmitted = false;
    MessageReceiver m_receiver;
};
