#pragma once

#include <string>
#include <vector>

#include "windows/editor/job_model.h"

class BusyWork;
class WaitEvent;
class CPlotListView;

/// Where new rows go: as overlays of a file, or files; after a row, kAtStart or kAtEnd.
struct AddPosition {
    JobRowId parent = kNoRow;
    JobRowId after = kAtEnd;
};

/// Brings files into the job of an editor, recognised and measured. What could not be taken or
/// read is told at its end.
class FileAdding {
public:
    /// With a template the new files take over its settings; it must outlive the object.
    FileAdding(CPlotListView& view, BusyWork& busy, const CJobFileDef* settings = nullptr)
        : m_view(view), m_busy(busy), m_settings(settings) {}
    ~FileAdding();
    FileAdding(const FileAdding&) = delete;
    FileAdding& operator=(const FileAdding&) = delete;

    /// Packages become their contents, PostScript files (and PDF files where the site wants it) pages. Each file goes
    /// to the same position, so that files put after a certain row stand there in reverse order. ask: the first file to
    /// be converted is asked about; false afterwards. False: the operator wants no further files.
    bool AddAll(std::vector<std::string> paths, AddPosition position, bool& ask);
    /// The pages of one PostScript or PDF file, answering as AddAll.
    bool AddPages(const std::string& path, AddPosition position, bool& ask);
    /// A file as it is; kNoRow when it was not taken.
    JobRowId AddOne(const std::string& path, AddPosition position);
    int Added() const { return m_added; }

private:
    /// A file that is looked at on another thread.
    struct Recognition {
        std::string path;
        std::unique_ptr<CJobFileDef> file;
        bool isPortfolio = false;
        std::shared_ptr<WaitEvent> done;
    };
    std::shared_ptr<Recognition> StartRecognition(const std::string& path) const;
    std::unique_ptr<CJobFileDef> Recognise(const std::string& path);
    bool AddRecognised(Recognition& recognised, AddPosition position, bool& ask);
    bool AddPackage(const std::string& path, AddPosition position, bool& ask);
    bool AddConverted(std::unique_ptr<CJobFileDef> file, const std::string& path, AddPosition position, bool& ask);
    JobRowId Insert(std::unique_ptr<CJobFileDef> file, const std::string& path, AddPosition position);
    void OfferPages(JobRowId row, const std::string& path);

    CPlotListView& m_view;
    BusyWork& m_busy;
    const CJobFileDef* m_settings;
    int m_added = 0;
    std::vector<std::string> m_refused, m_unreadable;
};

/// Writes the attachments of a PDF package into a folder that the operator picks, when he wants that, and gives those
/// that are drawings or documents. Nothing when he doesn't and when it failed (he has been told).
std::vector<std::string> ExtractPdfAttachments(CPlotListView& view, BusyWork& busy, const std::string& path);

/// Paths one a line for a message, the first ones of many.
std::string ListForMessage(const std::vector<std::string>& paths);
/// One message for all files that were added and can't be read, each with its reason; none when there are none.
void TellUnreadable(const std::vector<std::string>& problems);
