#pragma once

#include <QWidget>

#include "core/shared_file.h"
#include "windows/controls/documents.h"

class CPenSetBaseCtrl;
class IMainFrame;

/// The pen-set editor: a pen file, or a new pen set, as a table.
class CPensetView : public QWidget, public IDocumentView {
    Q_OBJECT
public:
    /// The title is that of a new pen set; the path is empty then.
    CPensetView(IMainFrame& frame, const std::string& path, const std::string& title);

    CPenSetBaseCtrl& Grid() { return *m_grid; }

    QWidget* Widget() override { return this; }
    bool OnInitialUpdate() override;
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    std::string Path() const override { return m_path; }
    bool OnCommand(int command) override;
    std::optional<CommandState> GetCommandState(int command) const override;
    void OnActivateView(bool active) override;
    bool SaveModified() override;

private:
    /// What is shown stays when the file can't be read.
    bool Load(const std::string& path);
    /// Under another name, the document keeps its own; a new one takes it.
    bool Save(bool underNewName);
    void SetPath(const std::string& path);
    void EditOptions();

    IMainFrame& m_frame;
    std::string m_path;
    SharedFile m_file;
    CPenSetBaseCtrl* m_grid;
    MessageReceiver m_receiver;
};
