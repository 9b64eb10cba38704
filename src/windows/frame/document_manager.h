#pragma once

#include <QMdiSubWindow>
#include <QPointer>
#include <vector>

#include "windows/controls/documents.h"
#include "windows/controls/frame_parts.h"

class CMDIClient;

/// Tells that something isn't there yet; the detail, when given, says for what.
void ShowNotAvailable(const std::string& detail = {});

/// One document window: the view with its title on a tab.
class DocumentWindow : public QMdiSubWindow {
    Q_OBJECT
public:
    DocumentWindow(DocumentKind kind, std::unique_ptr<IDocumentView> view);
    DocumentKind Kind() const { return m_kind; }
    IDocumentView* View() const { return m_view; }
    /// The file's path, for a new document its title.
    QString FullTitle() const;
    /// Without a question about changes.
    void CloseNow();
    /// Beside others it takes a good part of the area, however small its view could be.
    QSize sizeHint() const override;

signals:
    void TitleChanged();
    void Closed(DocumentWindow* window);

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void ShowTitle();
    void ShowIcon();
    const DocumentKind m_kind;
    IDocumentView* const m_view;  // a child of this window
    bool m_closeNow = false, m_asking = false, m_changingIcon = false;
};

/// Opens and closes the document windows and asks about unsaved changes.
class CDocTemplateManager : public QObject, public IDocuments {
    Q_OBJECT
public:
    CDocTemplateManager(IMainFrame& frame, CMDIClient& area, const FrameParts& parts);

    bool CanOpen(DocumentKind kind) const { return m_parts.documents.contains(kind); }
    IDocumentView* OpenDocument(DocumentKind kind, const std::string& path = {}) override;
    bool SaveModifiedJobs(const std::string& path = {}) override;
    /// The documents that are no jobs.
    bool SaveOtherDocuments();
    IDocumentView* ActiveView() const override;
    std::optional<DocumentKind> ActiveKind() const override;
    bool ActivateDocumentWindow(const std::string& path) override;
    void CloseDocument(IDocumentView* view) override;
    std::string GetNextJobTitle() override;

    DocumentWindow* ActiveWindow() const { return m_active; }
    const std::vector<DocumentWindow*>& Windows() const { return m_windows; }
    void Activate(DocumentWindow* window);
    void CloseAll();

signals:
    void ActiveChanged();

private:
    void OnActivated(DocumentWindow* window);
    void OnClosed(DocumentWindow* window);
    bool SaveEach(const std::function<bool(const DocumentWindow&)>& choose);
    void ShowTabTips();

    IMainFrame& m_frame;
    CMDIClient& m_area;
    const FrameParts& m_parts;
    std::vector<DocumentWindow*> m_windows;  // in the order of their opening
    DocumentWindow* m_active = nullptr;
    int m_untitledJobs = 0;
};
