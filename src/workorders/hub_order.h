#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/result.h"
#include "records/job_tree.h"
#include "workorders/work_watch.h"

/// The documents of an order of the online ordering hub, as files of a job.
struct HubOrderFiles {
    std::string projectName;
    JobFileList files;                 // in the order of the package
    std::vector<std::string> missing;  // paths, some with the cause
    std::vector<std::string> foreign;  // whose size isn't that of the document: not enabled
};

/// By the path that a document was to have, the one that it got: another file may have been there. Several documents
/// may have been to have the same.
using DownloadedFiles = std::multimap<std::string, std::string>;

/// Takes the documents from the folder that the downloader brought them to. With `converted`, the TIFF files made from
/// CPC images and DjVu documents stand in for them. After a download only what came is taken: under the name of a
/// document that failed another order's may lie there.
Result<HubOrderFiles> ReadHubOrder(const std::string& package, const std::string& folder, bool converted,
                                   WorkWatch& watch, const DownloadedFiles* downloaded = nullptr);
