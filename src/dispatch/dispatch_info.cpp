#include "dispatch/dispatch_info.h"

#include "devices/device_record.h"
#include "dispatch/printer_job.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/shares.h"
#include "platform/work_folder.h"
#include "queues/job_completion.h"

namespace {
constexpr char kWorkPrefix[] = "dispatch";
}

void JobSource::TellEnd(bool success) const {
    if (window.IsWindow()) {
        SendMessage(window, WindowMessage::With(WM_DISPATCH_JOBDONE, DispatchJobDone{path, success}));
    } else if (!path.empty()) {
        const NoticesTo program(nullptr);  // the item's are told already
        CompleteUnwatchedJob(path, success);
    }
}

CDispatchInfo::CDispatchInfo(DispatchKind itsKind, const CDeviceInfo* itsDevice, const _tagJobSettings& itsSettings,
                             const JobFileList& itsFiles, DispatchStatus itsStatus)
    : kind(itsKind), status(std::move(itsStatus)) {
    SetDevice(itsDevice);
    SetJobSettings(itsSettings);
    SetFiles(CopyFiles(itsFiles), false);
}

CDispatchInfo::~CDispatchInfo() {
    if (m_work) m_work->keep = KeepsTemporaryFiles();
}

void CDispatchInfo::SetDevice(const CDeviceInfo* other) {
    if (other) device = std::make_unique<CDeviceInfo>(*other);
}

void CDispatchInfo::SetJobSettings(const _tagJobSettings& other) {
    settings = other;
    if (settings.media == kJobMediaNone) settings.media = kJobMediaBond;
}

void CDispatchInfo::SetFiles(JobFileList list, bool all) {
    files = std::move(list);
    const auto isLeftOut = [all](const auto& file) {
        return !file || !file->record || (!all && !file->record->enabled);
    };
    std::erase_if(files, isLeftOut);
    for (const auto& file : files) std::erase_if(file->overlays, isLeftOut);
}

void CDispatchInfo::AddDevice(const CDeviceInfo& other) { devices.push_back(std::make_unique<CDeviceInfo>(other)); }

int CDispatchInfo::GetProgressSteps() const {
    const int count = static_cast<int>(files.size());
    switch (kind) {
        case kDispatchPrint:
            return count + 4 +
                   (device && device->PrinterType == kPrinterRoz ? 0 : static_cast<int>(PlanRuns(*this).size()));
        case kDispatchKestrinFolder:
        case kDispatchToFile: return count + 4;
        default: return 4;
    }
}

bool CDispatchInfo::Cancelled() const {
    return stop.stop_requested() || (status.cancelled && *status.cancelled) ||
           (turn.valid() && HasTurn() && !turn.get());
}

bool CDispatchInfo::HasTurn() const {
    return !turn.valid() || turn.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

bool CDispatchInfo::AwaitTurn() {
    while (!Cancelled() && !HasTurn()) turn.wait_for(std::chrono::milliseconds(100));
    return m_begun = !Cancelled();
}

bool CDispatchInfo::IsAway() const { return unattended && !jobPath.empty() && IsUnreachable(jobPath); }

void CDispatchInfo::ReportStatus(const std::string& text) const {
    SendMessage(status.window, WindowMessage::With(WM_DISPATCH_STATUS, text));
}

std::string CDispatchInfo::WorkPlace() const {
    const std::string& place = debugMode && !debugFolder.empty() ? debugFolder : temporaryFolder;
    return place.empty() ? PrivateTempFolder() : place;
}

Result<std::string> CDispatchInfo::WorkFolder() {
    if (!m_work) {
        const std::string place = WorkPlace();
        if (debugMode && !MakeFolder(place)) return Error{place + ": the folder for debugging can't be made."};
        auto work = std::make_unique<::WorkFolder>(place, kWorkPrefix);
        if (!work->made) return work->made.Failure();
        m_work = std::move(work);
    }
    return m_work->made;
}

void CDispatchInfo::RemoveLeftWork(const std::string& place) { RemoveLeftWorkFolders(place, kWorkPrefix); }

bool CDispatchInfo::KeepsTemporaryFiles() const { return debugMode || retainTemporaryFiles; }
