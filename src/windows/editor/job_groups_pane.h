#pragma once

#include <QWidget>
#include <string>

#include "core/shared_file.h"
#include "windows/controls/frame_parts.h"

class QAction;
class QTreeWidget;
class QTreeWidgetItem;

/// The pane "Groups": jobs that belong together, to be opened from here.
class CJobGroupsPane : public QWidget, public IFramePane {
public:
    /// The frame outlives the pane.
    explicit CJobGroupsPane(IMainFrame& frame);
    QWidget* Widget() override { return this; }
    bool SaveModified() override;

private:
    void NewGroup();
    void LoadGroup();
    /// Shows the file's content; tells why not.
    bool Show(const std::string& path);
    bool SaveGroup();
    /// Empty when the operator cancelled.
    std::string AskGroupPath();
    void CloseGroup();
    void AddJob();
    void Delete();
    void Open();
    void ShowMenu(const QPoint& place);

    QTreeWidgetItem* AddSection(const QString& name);
    void AddItem(QTreeWidgetItem* section, const std::string& path, bool isThere);
    /// Null for the group itself, a section and no selection.
    QTreeWidgetItem* SelectedJob() const;

    IMainFrame& m_frame;
    struct Group {
        std::string path;  // empty: never saved
        SharedFile file;   // as it was read or written last
        bool modified = false;
    };
    Group m_group;
    QTreeWidget* m_tree;
    QAction* m_delete;
};
