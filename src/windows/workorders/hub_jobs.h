#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/result.h"
#include "records/job_tree.h"
#include "windows/workorders/hub_job_dialog.h"
#include "workorders/hub_order.h"

/// Brings an order of the online ordering hub into a job. The editor calls the steps in this order, as the chosen
/// action needs them. A failure without a text means that the operator cancelled. UI thread.
class CVXJobManager {
public:
    /// Without a ticket it only converts.
    explicit CVXJobManager(std::string ticket) : m_ticket(std::move(ticket)) {}

    /// Asks for the action and the folder.
    Status PromptJobAction();
    HubJobAction Action() const { return m_action; }
    /// Runs orderfetch to its end. Documents that didn't come are told here.
    Status RunDownloader();
    Status ReadJobTicket(_tagJobSettings& settings, JobFileList& files, bool alreadyConverted);
    /// CPC images and DjVu documents of the list become TIFF files; those that fail are told here and disabled.
    Status ConvertDownloadedFiles(JobFileList& files);

private:
    int DocumentCount() const { return static_cast<int>(m_documents.size()); }

    std::string m_ticket, m_folder;
    HubJobAction m_action = kHubDownloadAndOpen;
    std::multiset<std::string> m_documents;       // where they go
    std::optional<DownloadedFiles> m_downloaded;  // none: what is in the folder counts
    size_t m_toldMissing = 0;  // documents
};
