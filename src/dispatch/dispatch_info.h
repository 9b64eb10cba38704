#pragma once

#include <future>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "core/dispatch_status.h"
#include "core/sheet_sizes.h"
#include "dispatch/send_note.h"
#include "platform/notice.h"
#include "platform/operator.h"
#include "platform/result.h"
#include "queues/queue_options.h"
#include "records/job_tree.h"

struct CDeviceInfo;
class WorkFolder;

/// Bits of CDispatchInfo::options, each named after its setting. The converter takes the word as it is.
enum DispatchOption : unsigned {
    kDispatchPoolSubmit = 0x01, kDispatchRasterScalingOption = 0x02, kDispatchDWFUsePaperSettings = 0x04,
    kDispatchEnableJobLogging = 0x08, kDispatchLogFileLevel = 0x10, kDispatchDailyLogFile = 0x20
};

/// To the owner's window when an item has ended; payload DispatchJobDone.
inline constexpr int WM_DISPATCH_JOBDONE = 1133;
struct DispatchJobDone {
    std::string jobPath;
    bool success = false;
    bool away = false;  // nothing was sent, since the job's folder is away
    std::string told = {};  // why it failed, or what is to be noticed although it went out
};

/// The monitor that handed a job of its queue to an editor, and the job's path there.
struct JobSource {
    WindowHandle window;
    std::string path;
    /// The monitor gets a WM_DISPATCH_JOBDONE of its own. When it was closed the result is recorded without it.
    void TellEnd(bool success) const;
};

/// The sets of one work order that wait or are being sent. Owner and operator are told once, after the last of them,
/// and of a success only when all went out. For the dispatcher thread, once they are posted.
struct OpenSets {
    int count = 0;
    bool success = true, away = true;
    struct Ended {
        std::string set;
        bool success;
        std::string text;  // why not, or what is to be noticed although it went out
    };
    std::vector<Ended> ended = {};
};

/// One job on its way out. It owns copies of everything, so nobody else's job changes while it is sent. Made and filled
/// by the submitter, then moved to CDispatchManager::PostJob; from then on it belongs to the dispatcher thread.
class CDispatchInfo {
public:
    /// Copies the device, when there is one, the settings and the enabled files with their enabled overlays.
    CDispatchInfo(DispatchKind kind, const CDeviceInfo* device, const _tagJobSettings& settings,
                  const JobFileList& files, DispatchStatus status = {});
    /// Removes the work folder, unless its files are to be kept.
    ~CDispatchInfo();
    CDispatchInfo(const CDispatchInfo&) = delete;
    CDispatchInfo& operator=(const CDispatchInfo&) = delete;

    /// Null changes nothing.
    void SetDevice(const CDeviceInfo* device);
    /// A copy; media "none" becomes Bond.
    void SetJobSettings(const _tagJobSettings& settings);
    /// Replaces the list by the enabled ones of these files and their overlays, or by all.
    void SetFiles(JobFileList files, bool all);
    /// A further printer, which takes its share of the copies.
    void AddDevice(const CDeviceInfo& device);
    /// Steps for the range of the status window.
    int GetProgressSteps() const;

    // For whoever works on the item.

    /// True as soon as the operator cancelled or the program ends. Look at it at least twice a second, during a send
    /// too.
    bool Cancelled() const;
    /// False while others are sent that were posted before, and this one is only prepared.
    bool HasTurn() const;
    /// Before anything leaves the work folder. False: nothing may.
    bool AwaitTurn();
    bool HasBegun() const { return m_begun; }  // AwaitTurn gave true
    /// An unattended job can't be found: a share that is away comes back.
    bool IsAway() const;
    /// The next step, for the status window. Waits until the window has it.
    void ReportStatus(const std::string& text) const;
    /// A new private folder, made on the first call below temporaryFolder, or below debugFolder in debug mode. All that
    /// is prepared for sending goes there and nothing else: it is emptied when the item has been sent.
    Result<std::string> WorkFolder();
    /// Where that folder is made.
    std::string WorkPlace() const;
    /// Those of killed programs, in a temporaryFolder.
    static void RemoveLeftWork(const std::string& place);
    /// What was prepared stays: debug mode or RetainTempFiles.
    bool KeepsTemporaryFiles() const;

    DispatchKind kind;
    std::unique_ptr<CDeviceInfo> device;  // null without one
    _tagJobSettings settings;
    JobFileList files;
    _tagJobArchiveHeader header;
    _tagAddressInfo address;
    _tagJobAppInfo appInfo;
    std::vector<std::unique_ptr<CDeviceInfo>> devices;  // the copies are shared out among them; empty: all for `device`

    /// Where it goes and how it is delivered there, whole. What the tickets tell is in the settings.
    QueueOptions target;
    bool printsBackToFront = false;  // as the job has it: for tickets of files, which are made in the order of the list

    DispatchStatus status;
    WindowHandle owner;   // the submitting view
    std::vector<SheetInfoPtr> sheets;  // of the site; for pages of files that get the smallest one
    std::string jobPath;  // the owner is told with it when the item has ended
    JobSource source;     // told as well, also when the owner has gone
    std::shared_ptr<OpenSets> openSets;  // of the work order; null: the job is this item alone
    std::string setName;                 // in the work order
    std::string coverSheet;              // identifier of the file that our own cover sheet is; its pages have it too
    std::stop_token stop;                // set by the dispatcher thread
    std::shared_future<bool> turn;       // too; none: it is. False: it doesn't come
    std::unique_ptr<SendNote> note;      // of a job that no queue remembers
    bool unattended = false;  // nobody is asked: the default buttons answer

    unsigned options = kDispatchEnableJobLogging;  // DispatchOption
    bool debugMode = false, retainTemporaryFiles = false;
    std::string debugFolder, temporaryFolder;

    int pdfEngine = 0;            // 1: PDF and PostScript files are split into pages first
    bool colorRender = false;     // drawings are drawn in greys, then become dots
    bool retainColorVectors = false;
    bool pdfBookmarks = false;
    std::string bookmarkTitle;

    // While files are sent one by one as they are ready (droplet printers).
    int currentFile = 0, fileCount = 0;
    std::string currentFileName;

    mutable Notices notices;  // what the operator is told at the end though the job went out, as of missing pens

private:
    std::unique_ptr<::WorkFolder> m_work;
    bool m_begun = false;
};

/// For each thread that works on an item: what it notices is told with the item, and where nobody attends the default
/// buttons answer what it asks.
class ItemWork {
public:
    explicit ItemWork(const CDispatchInfo& item) : m_quiet(item.unattended), m_notices(&item.notices) {}

private:
    const UnattendedWork m_quiet;
    const NoticesTo m_notices;
};
