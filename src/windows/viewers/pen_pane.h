#pragma once

#include <QWidget>

#include "windows/controls/frame_parts.h"

class CAlignmentViewerDoc;
class CPensetBar;
class QAction;

/// The docking pane with the pens of the drawing that the alignment viewer shows.
class CPensetPane : public QWidget, public IFramePane {
    Q_OBJECT
public:
    explicit CPensetPane(IMainFrame& frame);

    QWidget* Widget() override { return this; }
    void SetPenSet(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens, const std::string& path) override;
    void LoadPenSetFile(const std::string& path) override;

private:
    /// What the viewer in front shows; null without one, and while it loads.
    CAlignmentViewerDoc* Document() const;
    void ShowPens();
    /// The pens were edited: shows them here and, when wanted, in the viewer.
    void Refresh();
    void EditPen(int pen);
    void SelectPenSet();
    void Save();

    IMainFrame& m_frame;
    _tagStructPenSet* m_penSet = nullptr;  // both belong to the viewer, which takes them back in time
    const _tagStructPenSet* m_drawingPens = nullptr;
    int m_shown = 0;  // counts what was shown: a dialog may outlast it
    CPensetBar* m_bar;
    QList<QAction*> m_options;
    QAction *m_control, *m_select, *m_save, *m_autoRefresh;
    MessageReceiver m_receiver;
};
