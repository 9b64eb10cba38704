#pragma once

#include <functional>
#include <string>
#include <vector>

#include "dispatch/dispatch_info.h"

/// What a printer gets over one connection: texts and files, in this order.
class PrinterJob {
public:
    void AddText(std::string text) { m_parts.push_back({std::move(text), {}}); }
    void AddFile(const std::string& path) { m_parts.push_back({{}, path}); }

    /// To the item's device: as a line-printer-daemon job or as a plain stream, as the device is set. With a port for
    /// plain streams it is always one. The failure names printer, file and cause. After a cancel the operator is told
    /// what may still be printed; `page` says which page of the file, 0 for all of it.
    Status Send(const CDispatchInfo& item, const std::string& name, int streamPort = 0, int page = 0) const;
    /// All of it in one file.
    Status Save(const std::string& path) const;

private:
    struct Part {
        std::string text, path;
    };
    std::vector<Part> m_parts;
};

/// A run framed by the texts that Xerox and HP printers expect. Every file is a job of its own, since nothing between
/// two files would tell the printer where the second begins.
struct PrintRun;
PrinterJob FramedByPjl(const CDispatchInfo& item, const PrintRun& run);

/// A file and how often it is printed in a row.
struct PrintRun {
    const CJobFileDef* file = nullptr;
    int copies = 1;
};
/// The whole job as single files: collated copies are sets of all files, others stand behind each other.
std::vector<PrintRun> PlanRuns(const CDispatchInfo& item);

/// Calls `send` for every run and tells the status window; a failure that comes after others were sent says how many.
Status SendRuns(const CDispatchInfo& item, const std::vector<PrintRun>& runs,
                const std::function<Status(const PrintRun&, const std::string& name)>& send);
