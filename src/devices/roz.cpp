/*
 * Watches a ROZ printer and answers for its rolls, toner, jobs and state, through the client
 * library's functions or, in direct mode, through m_roz. StartMonitoring runs one thread that
 * turns changes into event codes and posts them to the sink until it is stopped. A media change
 * only raises a flag there; the rolls are read by the next GetMediaList. Fields that several
 * threads use go through Put and CopyOf or are set under m_mutex. The job list and the units come
 * from files in the printer's folder.
 */
#include "devices/roz.h"

#include <cmath>

#include "devices/notification.h"
#include "devices/roz_files.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/text.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kPause = 5s;
// Rolls and toner are told in quarters: 3 becomes 75 percent.
constexpr int kRolls = 5, kCustomMedia = 16, kPercentOfAQuarter = 25;

const char* RozMediaKindName(int kind) {
    return kind == 1 ? "Transparent" : kind == 2 ? "Film" : kind == 4 ? "Vellum" : "Bond";
}

// The width is in inches, also for metric printers. A size without a figure in inches is converted
// from millimetres in either case, so 594 mm would give about 23.4. A code outside the table, such
// as -1, gives 24.
float RozRollWidth(int code, bool metric) {
    if (code < 0 || code >= static_cast<int>(std::size(kRozRollSizes))) return 24;
    const RozRollSize& size = kRozRollSizes[code];
    return metric || size.inches == 0 ? size.millimetres / 25.4f : size.inches;
}

bool IsMetric(const std::string& address) {
    static constexpr uint64_t kLongest = 1 << 20;
    const auto bytes = ReadWholeFile(RozFolder(address) + kRozUnits, kLongest);
    // The third byte decides. A file that is missing or shorter counts as inches.
    return bytes && bytes.Value().size() > 2 && bytes.Value()[2] == 1;
}

_tagMediaInfo MediaOf(const _tagRozRoll& roll, bool metric) {
    _tagMediaInfo media;
    media.mediaKind = RozMediaKindName(roll.mediaKind);
    media.width = RozRollWidth(roll.size, metric);
    media.unit = metric ? 1 : 2;
    // The width is in inches here, so metric text is converted back and rounded, as the float may
    // lie just below the whole number. Inches lose their fraction: 23.4 becomes "23 in".
    media.size =
        metric ? Format("%ld mm", std::lround(media.width * 25.4f)) : Format("%d in", static_cast<int>(media.width));
    // A size of -1 counts as empty too, and an empty roll has 0 remaining whatever its own figure
    // says.
    const bool empty = roll.empty == 1 || roll.size == -1;
    if (empty) media.state = "Empty";
    media.remaining = empty ? 0 : roll.remaining * kPercentOfAQuarter;
    media.code = roll.customMedia;
    return media;
}

}  // namespace

CKIPInterface::CKIPInterface(const std::string& address, const std::string& deviceName, int port, bool direct)
    : m_direct(direct), m_roz(address, m_cancel) {
    m_address = address;
    m_deviceName = deviceName;
    m_port = port;
    m_deviceType = kPrinterRoz;
}

int CKIPInterface::Open(const std::string& user, const std::string& password) {
    const std::lock_guard lock(m_mutex);
    m_userName = user;
    m_password = password;
    return 1;
}

// Hands the result on, so that callers can test it in the same expression. After a success the
// text of the last failure stays.
int CKIPInterface::SetLastResult(int result) {
    const std::lock_guard lock(m_mutex);
    m_lastErrorCode = result;
    if (result != 0) m_lastErrorText = Format("Error returned from controller : (-%d)", result);
    return result;
}

int CKIPInterface::IsConnected() {
    const std::string address = CopyOf(m_address);
    if (address.empty()) return 0;
    if (m_direct || VerifyROZPrinter(address.c_str()) == 1) return 1;
    Put(m_lastErrorText, "Talking to ROZ printers is not available.");
    Put(m_canBeWatched, false);
    return 0;
}

void CKIPInterface::StartMonitoring(CNotificationManager& sink, int) {
    // An earlier thread has to end first, since it shares m_ended and m_thread with the new one.
    StopMonitoring();
    if (m_direct) m_roz.Poll();  // the first one tells nobody of a change
    RefreshMediaInfo();
    // Before the thread starts: a later reset could wipe out the signal of a thread that ended at
    // once, and StopMonitoring would wait forever.
    m_ended.Reset();
    // The sink is held by reference and must exist until the thread has ended.
    m_thread = std::jthread([this, &sink](std::stop_token stop) {
        Watch(std::move(stop), sink);
        m_ended.Set();
    });
    Put(m_monitoring, true);
}

void CKIPInterface::Watch(std::stop_token stop, CNotificationManager& sink) {
    while (!stop.stop_requested() && !m_cancel->Test()) {
        try {
            const std::vector<int> codes = NextEvents(stop);
            if (stop.stop_requested() || m_cancel->Test()) return;  // the end of the watch is no news of the printer's
            for (const int code : codes) {
                // Raised before the event is posted, so that whoever asks for the media on hearing
                // of it gets them read anew.
                if (code == kMediaChanged) Put(m_mediaChanged, true);
                sink.Post({.deviceName = GetDeviceName(), .code = code});
            }
        } catch (const std::exception& error) {
            TraceLog("%s: %s", GetDeviceName().c_str(), error.what());
            SleepFor(kPause, stop);
        }
    }
}

std::vector<int> CKIPInterface::NextEvents(std::stop_token stop) {
    std::vector<int> codes;
    if (m_direct) {
        // One poll can report several changes, so up to three codes may come from it.
        const int flags = SleepFor(kPause, stop) ? m_roz.Poll() : 0;
        if (flags & kRozStateFlag) codes.push_back(kStatusChanged);
        if (flags & kRozMediaFlag) codes.push_back(kMediaChanged);
        if (flags & kRozJobsFlag) codes.push_back(kJobListChanged);
        return codes;
    }
    const std::string address = CopyOf(m_address);
    const int change = VerifyROZPrinter(address.c_str()) == 1 ? ConnectROZPrinter(address.c_str()) : -1;
    // A reported change returns at once, so that the next watch begins without a gap. The
    // remaining cases reach the pause below, which keeps Watch from spinning when no watch comes
    // about.
    switch (change) {
        case kRozWatchEnded: return {kControllerShutDown};
        case kRozStateChanged: return {kStatusChanged};
        case kRozMediaChanged: return {kMediaChanged};
        case kRozJobsChanged:
        case kRozCurrentJobChanged: return {kJobListChanged};
        case kRozNotWatched: codes = {kEventWithoutCode}; break;
        default: break;
    }
    SleepFor(kPause, stop);
    return codes;
}

int CKIPInterface::SignalMonitorStop() {
    // Set before the disconnect, so that the thread doesn't report the end of its watch as a
    // shutdown of the controller. Unlike StopMonitoring, this doesn't wait for the thread.
    m_cancel->Set();
    DisconnectROZPrinter(CopyOf(m_address).c_str());
    return 0;
}

// Must not run on the watching thread, which sets m_ended only as its last act.
int CKIPInterface::StopMonitoring() {
    if (m_thread.joinable()) {
        m_thread.request_stop();
        // More than once: the thread may have been about to begin a watch.
        do DisconnectROZPrinter(CopyOf(m_address).c_str());
        while (!m_ended.WaitFor(50ms));
        m_thread.join();
    }
    Put(m_monitoring, false);
    return 0;
}

std::vector<_tagMediaInfo> CKIPInterface::GetMediaList() {
    if (CopyOf(m_mediaChanged)) RefreshMediaInfo();
    return CopyOf(m_media);
}

int CKIPInterface::RefreshMediaInfo() {
    // In direct mode the flag stays raised, so each GetMediaList reads the rolls again.
    Put(m_mediaChanged, m_direct);  // first: what changes meanwhile is read the next time
    const std::string address = CopyOf(m_address);
    _tagRozRollInfo info;
    // On failure the former list is kept.
    if (SetLastResult(m_direct ? m_roz.GetRollInfo(info) : GetROZRollInfo(address.c_str(), &info)) != 0) return 0;
    const bool metric = IsMetric(address);
    std::vector<_tagMediaInfo> media;
    for (const _tagRozRoll& roll : info.rolls) {
        media.push_back(MediaOf(roll, metric));
        if (m_direct) media.back().description = m_roz.GetCustomMediaName(roll.customMedia);
    }
    // Replaced as a whole, so that readers never meet a half-filled list.
    Put(m_media, std::move(media));
    return 0;
}

// Without direct mode, or when the levels can't be read, the list becomes empty rather than
// keeping old levels.
int CKIPInterface::RefreshInkInfo() {
    std::vector<InkInfo> inks;
    CRozMonitor::TonerLevels levels;
    if (m_direct && m_roz.GetTonerLevels(levels) == 0)
        inks = {{1, "C", "", levels.cyan * kPercentOfAQuarter},
                {2, "M", "", levels.magenta * kPercentOfAQuarter},
                {3, "Y", "", levels.yellow * kPercentOfAQuarter},
                {4, "K", "", levels.black * kPercentOfAQuarter}};
    Put(m_inks, std::move(inks));
    return 0;
}

std::optional<std::vector<_tagJobInfo>> CKIPInterface::GetJobList() {
    return ReadRozJobList(RozFolder(CopyOf(m_address)) + kRozJobList);
}

int CKIPInterface::GetReadyState() {
    _tagRozPrinterStatus status;
    if (SetLastResult(m_direct ? m_roz.GetPrinterStatus(status)
                               : GetROZPrinterStatus(CopyOf(m_address).c_str(), &status)) != 0)
        return kStateUnknown;
    // Ready takes all three: online, without error and ready. A failed query gives unknown above,
    // not kNotReady.
    return status.online != 0 && status.error == 0 && status.ready != 0 ? kReady : kNotReady;
}

int CKIPInterface::DeleteJob(const std::string& jobName, int) {
    // Gives 1 for a deleted job and 0 otherwise. Jobs are found by name alone, and an empty name
    // never reaches the library.
    return !jobName.empty() && DeleteROZJob(CopyOf(m_address).c_str(), jobName.c_str()) == 0;
}

int CKIPInterface::LoadFoldPresets(CDeviceInfo& device) {
    IDeviceInterface::LoadFoldPresets(device);
    static constexpr char kPresets[] = "kipfoldpresets.ini";
    // The printer's file is copied into its local folder first; if that fails, only what the base
    // class loaded remains.
    if (FetchRozFile(device.IPAddress, "\\LogDir\\presets.ini", kPresets, m_cancel))
        ReadRozFoldPresets(RozFolder(device.IPAddress) + kPresets, device);
    return 0;
}

int CKIPInterface::LoadMediaTypes() {
    std::vector<_tagMediaInfo> media;
    for (int number = 1; number <= kCustomMedia; ++number) {
        _tagMediaInfo entry;
        entry.mediaKind = m_roz.GetCustomMediaName(number);
        // The first number without a name ends the list: with names for 1, 2 and 4, only 1 and 2
        // are listed.
        if (entry.mediaKind.empty()) break;
        entry.remaining = entry.unit = 0;
        entry.code = number;
        media.push_back(std::move(entry));
    }
    Put(m_mediaTypes, std::move(media));
    return 0;
}

std::vector<_tagMediaInfo> CKIPInterface::GetMediaTypes() {
    LoadMediaTypes();
    return CopyOf(m_mediaTypes);
}
