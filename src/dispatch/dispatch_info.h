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

/// Sent to CDispatchInfo::owner when an item has ended; payload DispatchJobDone.
inline constexpr int WM_DISPATCH_JOBDONE = 1133;
struct DispatchJobDone {
    std::string jobPath;
    bool success = false;
    bool away = false;  // nothing was sent, since the job's folder can't be reached at present
    std::string told = {};  // why the job failed, or the notices of a job that went out
};

/// The monitor that handed a job of its queue to an editor, and the job's path in that queue.
struct JobSource {
    WindowHandle window;
    std::string path;
    /// Sends the monitor a WM_DISPATCH_JOBDONE. When the monitor has been closed, records the result in the queue.
    void TellEnd(bool success) const;
};

/// Shared by the items of one work order, of which each set is one. The owner's window and the operator are told once,
/// after the last set, and of a success only when all sets went out. Once the items are posted, only the dispatcher
/// thread touches this record.
struct OpenSets {
    int count = 0;  // of the sets that wait or are being sent
    bool success = true, away = true;
    struct Ended {
        std::string set;
        bool success;
        std::string text;  // why the set failed, or the notices of a set that went out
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

    /// Copies the device; null leaves the present one.
    void SetDevice(const CDeviceInfo* device);
    /// Copies the settings; media "none" becomes Bond.
    void SetJobSettings(const _tagJobSettings& settings);
    /// Replaces the item's files. Disabled files and overlays are left out, unless `all` is set.
    void SetFiles(JobFileList files, bool all);
    /// A further printer, which takes its share of the copies.
    void AddDevice(const CDeviceInfo& device);
    /// Steps for the range of the status window.
    int GetProgressSteps() const;

    // For whoever works on the item.

    /// True as soon as the operator cancelled or the program ends. Ask at least twice a second, during a send
    /// too.
    bool Cancelled() const;
    /// False while this item is prepared ahead (early_start.h) and items that were posted before it are still sent.
    bool HasTurn() const;
    /// Waits for the item's turn; call it before anything leaves the work folder. False: cancelled, send nothing.
    bool AwaitTurn();
    bool HasBegun() const { return m_begun; }  // AwaitTurn gave true
    /// The file of an unattended job can't be found. That needn't be a failure: its share may come back.
    bool IsAway() const;
    /// Names the next step in the status window, and waits until the window has taken the text. On the
    /// first call a queue decides whether its job may begin: QueueSending notes it as begun, or cancels it.
    void ReportStatus(const std::string& text) const;
    /// A new private folder, made on the first call below temporaryFolder, or below debugFolder in debug mode. All that
    /// is prepared for sending goes there and nothing else: it is emptied when the item has been sent.
    Result<std::string> WorkFolder();
    /// Where that folder is made.
    std::string WorkPlace() const;
    /// Removes the work folders that killed programs have left in `place`, a temporaryFolder.
    static void RemoveLeftWork(const std::string& place);
    /// The work folder is kept after sending: in debug mode, or with the setting RetainTempFiles.
    bool KeepsTemporaryFiles() const;

    DispatchKind kind;
    std::unique_ptr<CDeviceInfo> device;  // null without one
    _tagJobSettings settings;
    JobFileList files;
    _tagJobArchiveHeader header;
    _tagAddressInfo address;
    _tagJobAppInfo appInfo;
    std::vector<std::unique_ptr<CDeviceInfo>> devices;  // the copies are shared out among them; empty: all for `device`

    /// The destination with all its options. What tickets tell a printer is taken from `settings`, not from here.
    QueueOptions target;
    /// The job's own order of printing. Output to files and FTP is always made in the order of the list; the job
    /// tickets that are written beside it pass this value on.
    bool printsBackToFront = false;

    DispatchStatus status;
    WindowHandle owner;   // the submitting view
    std::vector<SheetInfoPtr> sheets;  // the site's sheet sizes, for pages with kJobSheetStandard
    std::string jobPath;  // names the job in the WM_DISPATCH_JOBDONE to the owner
    JobSource source;     // is told of the end as well, also when the owner's window has gone
    std::shared_ptr<OpenSets> openSets;  // of the work order; null: the job is this item alone
    std::string setName;                 // in the work order
    std::string coverSheet;              // fileId of the rows of a transmittal's cover sheet, which isn't billed
    std::stop_token stop;                // set by the dispatcher thread
    std::shared_future<bool> turn;       // set by EarlyStart, false when the turn never comes; empty: no waiting
    std::unique_ptr<SendNote> note;      // the job's progress on the disk, for jobs that no queue remembers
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

    mutable Notices notices;  // told at the end although the job went out: missing pens, for example

private:
    std::unique_ptr<::WorkFolder> m_work;
    bool m_begun = false;
};

/// Each thread that works on an item holds one of these. The thread's notices are then collected in the item, and when
/// the item is unattended the thread's questions are answered by their default buttons.
class ItemWork {
public:
    explicit ItemWork(const CDispatchInfo& item) : m_quiet(item.unattended), m_notices(&item.notices) {}

private:
    const UnattendedWork m_quiet;
    const NoticesTo m_notices;
};
