#pragma once

#include <string>

#include "jobs/records/job_tree.h"

// Jobs from the online services. Neither is available yet: both tell the operator so and give nothing.

/// What the operator wants done with a ticket of the online ordering hub (".vjt").
enum HubJobAction { kHubDownloadOnly = 1, kHubDownloadAndOpen = 2, kHubOpenOnly = 3, kHubConvertAndOpen = 4 };

class CVXJobManager {
public:
    explicit CVXJobManager(std::string ticketPath) : m_path(std::move(ticketPath)) {}
    virtual ~CVXJobManager() = default;

    /// False when the operator cancelled; Action then has no meaning.
    bool PromptJobAction();
    HubJobAction Action() const { return m_action; }
    bool RunDownloader();
    /// Fills the job from the ticket.
    bool ReadJobTicket(_tagJobSettings& settings, JobFileList& files, bool alreadyConverted);
    /// CPC images and DjVu documents of the list become TIFF files. False when the operator cancelled.
    bool ConvertDownloadedFiles(_tagJobSettings& settings, JobFileList& files);

private:
    std::string m_path;
    HubJobAction m_action = kHubDownloadOnly;
};

/// Projects of the online order service.
class CRaveloJobBuilder {
public:
    virtual ~CRaveloJobBuilder() = default;
    /// False when no project was chosen; the arguments are then as they were.
    bool BuildJob(JobFileList& files, _tagJobSettings& settings);
};
