#pragma once

#include <optional>
#include <string>

#include "platform/messages.h"

class QWidget;

enum class DocumentKind { Job = 0, PrintMonitor = 1, Penset = 2, AlignmentViewer = 3, QueueMonitor = 4, Thumbnails = 5 };

/// How a menu or toolbar command shows at this moment.
struct CommandState {
    bool enabled = true;
    bool checked = false;
};

/// What the main frame asks of a document's view. The view is a QWidget; its window title is the document's title and its
/// windowModified the mark of unsaved changes.
class IDocumentView {
public:
    virtual ~IDocumentView() = default;
    virtual QWidget* Widget() = 0;
    /// Where the view's numbered messages go.
    virtual WindowHandle Messages() const = 0;
    /// The document's file, empty for a new one.
    virtual std::string Path() const = 0;
    /// A menu or toolbar command; false: not one of this view's, the main frame goes on with it.
    virtual bool OnCommand(int command) = 0;
    /// Nothing: not one of this view's commands.
    virtual std::optional<CommandState> GetCommandState(int command) const = 0;
    /// Called when the window becomes the active one and when it stops being it.
    virtual void OnActivateView(bool active) = 0;
    /// Asks about unsaved changes and saves when told so. False: the window stays open.
    virtual bool SaveModified() = 0;
};

/// The open documents.
class IDocuments {
public:
    virtual ~IDocuments() = default;
    /// Without a path an empty document. Null when it could not be opened.
    virtual IDocumentView* OpenDocument(DocumentKind kind, const std::string& path = {}) = 0;
    /// Asks about one job window, or about all of them. False at the first Cancel or failed save.
    virtual bool SaveModifiedJobs(QWidget* view = nullptr) = 0;
    /// Null without a document window.
    virtual IDocumentView* ActiveView() const = 0;
    /// Brings the window of an open document to the front; false when there is none with this path.
    virtual bool ActivateDocumentWindow(const std::string& path) = 0;
    /// "Job 3": the title of the next untitled job; each call gives another one.
    virtual std::string GetNextJobTitle() = 0;
};
