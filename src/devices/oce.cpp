#include "devices/oce.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "devices/notification.h"
#include "devices/rcl/rcl.h"
#include "platform/text.h"
#include "platform/threads.h"

using namespace std::chrono_literals;

namespace {

/// The names of codes that follow each other.
struct CodeNames {
    int first;
    std::span<const char* const> names;
    std::string operator[](int code) const {
        const int place = code - first;
        return place >= 0 && place < static_cast<int>(names.size()) ? names[static_cast<size_t>(place)] : "";
    }
};

constexpr const char* kFeedKinds[] = {"Roll", "Sheet", "Manual", "Auto"};
constexpr const char* kOrientations[] = {"", "Landscape", "Auto"};  // upright ones aren't told
constexpr const char* kFeedClasses[] = {"Normal", "Special", "Unknown"};
constexpr const char* kMediaKinds[] = {"Bond", "Transparent", "Polyester", "Vellum", "Translucent", "Film", "Unknown"};
constexpr const char* kFeedStates[] = {"Online", "Empty", "Disabled", "Unknown"};
constexpr const char* kMediaSizes[] = {
    "841 mm", "594 mm",      "420 mm",    "297 mm",      "210 mm",    "A5",         "34 in",       "22 in",
    "17 in",  "11 in",       "8.5 in",    "36 in",       "24 in",     "18 in",      "12 in",       "9 in",
    "707 mm", "500 mm",      "500 STDmm", "700 mm",      "30 in",     "Commercial", "Folio",       "Ledger",
    "Legal",  "Legal Small", "Statement", "UK FoolScap", "UK Quarto", "Gov Letter", "8.5x10 inch", "8.5x12 inch",
    "JIS B1", "JIS B2",      "JIS B3",    "JIS B4",      "JIS B5"};

const CodeNames OceFeedKindNames{1270, kFeedKinds}, OceFeedOrientationNames{1280, kOrientations},
    OceFeedClassNames{1290, kFeedClasses}, OceMediaKindNames{1300, kMediaKinds}, OceFeedStateNames{1310, kFeedStates},
    OceMediaSizeNames{1230, kMediaSizes};

// Attributes of the controller, in the order in which they are asked for.
enum Attribute : int32_t {
    kFeedKind = 11200,
    kOrientation = 11201,
    kMediaSize = 11202,
    kFeedClass = 11203,
    kMediaKind = 11204,
    kFeedState = 11205,
    kMediaDescription = 21206,
    kMediaWeight = 1210,
    kJobNumber = 200,
    kJobState = 10201,
    kScheduleState = 10202,
    kJobSender = 20203,
    kJobName = 20204,
    kJobText = 20205,
    kJobValue1 = 10206,
    kJobType = 10207,
    kJobReason = 10209,
    kJobSheets = 217,
    kJobSets = 218,
    kJobValue2 = 225,
    kDeviceDescription = 20821,
    kDeviceState = 10828
};
constexpr int32_t kFeedAttributes[] = {kFeedKind,  kOrientation, kMediaSize,        kFeedClass,
                                       kMediaKind, kFeedState,   kMediaDescription, kMediaWeight};
constexpr int32_t kJobAttributes[] = {kJobNumber, kJobState,  kScheduleState, kJobSender, kJobName,
                                      0,          0,          kJobText,       kJobValue1, kJobType,
                                      kJobReason, kJobSheets, kJobSets,       kJobValue2};
constexpr int32_t kDeviceAttributes[] = {20820, kDeviceDescription, 20822, 10823, 824, 10825,
                                         10826, 10827,              kDeviceState, 829, 830, 831};

constexpr int kPrinter = 802, kSecondUnit = 803, kFolder = 804;
constexpr int kOnHold = 300, kRunning = 301;

constexpr int kNotifications[] = {103, 105, 106, 107, 104, 108, 124, 125, 134,
                                  109, 113, -1,  -2,  100, 101, 102, 111, 112};
constexpr int kFurtherNotifications[] = {130, 131};

/// The places for the values of some attributes.
template <size_t kCount>
class Values {
public:
    explicit Values(const int32_t (&attributes)[kCount]) : m_attributes(attributes) {
        for (size_t i = 0; i < kCount; ++i) m_pointers[i] = m_buffers[i].data();
    }
    void* const* Buffers() const { return m_pointers.data(); }
    int32_t* Results() { return m_results.data(); }
    int Number(int32_t attribute) const {
        int32_t number = 0;
        std::memcpy(&number, Buffer(attribute).data(), sizeof number);
        return number;
    }
    std::string Text(int32_t attribute) const {
        const auto& buffer = Buffer(attribute);
        return ToUtf8({buffer.begin(), std::ranges::find(buffer, u'\0')});
    }

private:
    using Bytes = std::array<char16_t, kRclBufferBytes / sizeof(char16_t)>;
    const Bytes& Buffer(int32_t attribute) const {
        return m_buffers[static_cast<size_t>(std::ranges::find(m_attributes, attribute) - m_attributes)];
    }
    const int32_t (&m_attributes)[kCount];
    std::array<Bytes, kCount> m_buffers{};
    std::array<void*, kCount> m_pointers{};
    std::array<int32_t, kCount> m_results{};
};

bool HasValues(int result) { return result == kRclDone || result == kRclPartly; }

_tagMediaInfo MediaOf(const Values<std::size(kFeedAttributes)>& feed) {
    static constexpr int kPolyester = 1302, kFifteenInches = 1354;
    _tagMediaInfo media;
    const int kind = feed.Number(kMediaKind), size = feed.Number(kMediaSize);
    media.feedKind = OceFeedKindNames[feed.Number(kFeedKind)];
    media.feedClass = OceFeedClassNames[feed.Number(kFeedClass)];
    media.size = size == kFifteenInches ? "15 in" : OceMediaSizeNames[size];
    if (media.feedClass == "Special" && !OceMediaSizeNames[size].empty())
        media.size = Format("*%s", media.size.c_str());
    media.orientation = OceFeedOrientationNames[feed.Number(kOrientation)];
    media.mediaKind = OceMediaKindNames[kind];
    media.state = OceFeedStateNames[feed.Number(kFeedState)];
    media.description = feed.Text(kMediaDescription);
    media.weight = Format(kind == kPolyester ? "%d 0.1 mil" : "%d grams/m2", feed.Number(kMediaWeight));
    return media;
}

_tagJobInfo JobOf(const Values<std::size(kJobAttributes)>& values) {
    _tagJobInfo job;
    job.jobNumber = values.Number(kJobNumber);
    job.jobState = values.Number(kJobState);
    job.scheduleState = values.Number(kScheduleState);
    job.sender = values.Text(kJobSender);
    job.jobName = values.Text(kJobName);
    job.text9 = values.Text(kJobText);
    job.value1 = values.Number(kJobValue1);
    job.jobType = values.Number(kJobType);
    job.reason = values.Number(kJobReason);
    job.sheets = values.Number(kJobSheets);
    job.sets = values.Number(kJobSets);
    job.value2 = values.Number(kJobValue2);
    return job;
}

bool IsReady(int state) { return state == 852 || state == 853; }
bool IsNotReady(int state) { return state == 855 || state == 857; }

void ForwardNotifications(std::stop_token stop, int32_t connection, const std::string& deviceName,
                          CNotificationManager& sink) {
    static constexpr int kWait = 10;  // in the controller's unit
    while (!stop.stop_requested()) {
        _tagDeviceEvent event{.deviceName = deviceName};
        if (RclNotificationWait(connection, kWait, &event.first, &event.code, &event.third, &event.fourth) == kRclDone)
            sink.Post(std::move(event));
        else
            SleepFor(500ms, stop);
    }
}

}  // namespace

CRCLInterface::CRCLInterface(const std::string& address, const std::string& deviceName, int port) {
    m_address = address;
    m_deviceName = deviceName;
    m_port = port;
    m_deviceType = kPrinterOce;
    CRCLInterface::LoadMediaTypes();
}

CRCLInterface::~CRCLInterface() { Disconnect(); }

int CRCLInterface::SetLastResult(int result) {
    const std::lock_guard lock(m_mutex);
    m_lastErrorCode = result;
    m_canBeWatched = result != kRclUnreachable;
    m_lastErrorText = result == kRclDone ? "Command Successfull"
                      : result == kRclUnreachable
                          ? "Watching this controller is not available. Jobs are printed all the same."
                          : Format("Error returned from controller : (-%d)", result);
    return result;
}

int CRCLInterface::Open(const std::string& user, const std::string& password) {
    const std::lock_guard lock(m_mutex);
    m_userName = user;
    m_password = password;
    return 0;
}

int CRCLInterface::Connect() {
    Disconnect();
    int32_t connection = 0;
    if (SetLastResult(RclConnect(&connection, ToUtf16(CopyOf(m_address)).c_str(), u"", 0)) != kRclDone) return 0;
    Put(m_link, {connection, 0});
    Login();
    if (!m_end.stop_requested() && IsConnected()) return 1;
    Disconnect();
    return 0;
}

int CRCLInterface::Login() {
    const Link link = CopyOf(m_link);
    if (link.connection == 0) return 0;
    if (GetUserName().empty()) Put(m_userName, "anonymous");
    int32_t session = 0;
    if (SetLastResult(RclLogin(&session, link.connection, ToUtf16(GetUserName()).c_str(),
                               ToUtf16(GetPassword()).c_str())) != kRclDone)
        return 1;
    if (link.session != 0) RclLogout(link.session);
    Put(m_link, {link.connection, session});
    return 1;
}

int CRCLInterface::Disconnect() {
    Link link;
    {
        const std::lock_guard lock(m_mutex);
        std::swap(link, m_link);
    }
    if (link.session != 0) RclLogout(link.session);
    if (link.connection != 0) RclDisconnect(link.connection);
    return 1;
}

int CRCLInterface::SubscribeNotifications(std::span<const int> codes) {
    if (const Link link = CopyOf(m_link))
        for (const int code : codes) SetLastResult(RclNotificationSubscribe(link.session, code));
    return 0;
}

int CRCLInterface::UnsubscribeNotifications(std::span<const int> codes) {
    if (const Link link = CopyOf(m_link))
        for (const int code : codes) SetLastResult(RclNotificationUnSubscribe(link.session, code));
    return 0;
}

void CRCLInterface::StartMonitoring(CNotificationManager& sink, int) {
    if (m_monitor.joinable()) StopMonitoring();
    SubscribeNotifications(kNotifications);
    m_monitor =
        std::jthread([&sink, connection = CopyOf(m_link).connection, name = GetDeviceName()](std::stop_token stop) {
            ForwardNotifications(std::move(stop), connection, name, sink);
        });
    Put(m_monitoring, true);
    RefreshMediaInfo();
}

int CRCLInterface::SignalMonitorStop() {
    m_end.request_stop();
    // A monitored controller is taken leave of in StopMonitoring; of a connection just being made nothing else remains.
    if (!CopyOf(m_monitoring)) RclDisconnect(CopyOf(m_link).connection);
    return 0;
}

int CRCLInterface::StopMonitoring() {
    // A controller that doesn't answer any more isn't waited for.
    const std::jthread limit([connection = CopyOf(m_link).connection](std::stop_token left) {
        if (SleepFor(500ms, std::move(left))) RclDisconnect(connection);
    });
    if (m_monitor.joinable()) {
        m_monitor.request_stop();
        m_monitor.join();
        UnsubscribeNotifications(kNotifications);
        UnsubscribeNotifications(kFurtherNotifications);
    }
    Put(m_monitoring, false);
    Disconnect();
    return 0;
}

int CRCLInterface::RefreshMediaInfo() {
    const Link link = CopyOf(m_link);
    if (!link) return 0;
    int32_t count = 0;
    RclFeedCount(link.session, &count);
    std::vector<_tagMediaInfo> media;
    for (int32_t feed = 1; feed <= count; ++feed) {
        Values values(kFeedAttributes);
        if (HasValues(RclGetFeedInfo(link.session, feed, std::size(kFeedAttributes), kFeedAttributes, values.Buffers(),
                                     values.Results())))
            media.push_back(MediaOf(values));
    }
    Put(m_media, std::move(media));
    return 0;
}

std::optional<std::vector<_tagJobInfo>> CRCLInterface::GetJobList() {
    static constexpr int kAllJobs = 560, kDelivered = 257, kAborted = 259;
    const Link link = CopyOf(m_link);
    if (!link) return std::nullopt;
    std::vector<_tagJobInfo> jobs;
    int32_t enumeration = 0;
    const int result = RclJobEnumStart(link.session, &enumeration, kAllJobs, std::size(kJobAttributes), kJobAttributes);
    if (SetLastResult(result) != kRclDone) return std::nullopt;
    for (;;) {
        Values values(kJobAttributes);
        if (!HasValues(RclJobEnumNextElement(link.session, enumeration, values.Buffers(), values.Results()))) break;
        _tagJobInfo job = JobOf(values);
        if (job.jobState != kDelivered && job.jobState != kAborted) jobs.push_back(std::move(job));
    }
    RclJobEnumEnd(link.session, enumeration);
    return jobs;
}

std::optional<CRCLInterface::DeviceStatus> CRCLInterface::ReadDeviceStatus(int type) {
    const Link link = CopyOf(m_link);
    int32_t count = 1, device = 0;
    if (!link || SetLastResult(RclGetDeviceTypeInfo(link.session, type, &count, &device)) != kRclDone || count < 1)
        return std::nullopt;
    Values values(kDeviceAttributes);
    RclGetDeviceInfo(link.session, device, std::size(kDeviceAttributes), kDeviceAttributes, values.Buffers(),
                     values.Results());
    return DeviceStatus{values.Number(kDeviceState), values.Text(kDeviceDescription)};
}

int CRCLInterface::GetReadyState() {
    const auto status = ReadDeviceStatus(kPrinter);
    return status && IsReady(status->state) ? kReady : status && IsNotReady(status->state) ? kNotReady : kStateUnknown;
}

int CRCLInterface::GetBusyState() {
    const auto status = ReadDeviceStatus(kSecondUnit);
    return status && IsReady(status->state) ? 0 : status && IsNotReady(status->state) ? 1 : kStateUnknown;
}

int CRCLInterface::DeleteJob(const std::string&, int jobNumber) {
    const Link link = CopyOf(m_link);
    return link && jobNumber != -1 && RclJobDelete(link.session, jobNumber, 0) == kRclDone;
}

int CRCLInterface::HoldJob(const std::string&, int jobNumber) { return ChangeJob(jobNumber, kOnHold); }
int CRCLInterface::ReleaseJob(const std::string&, int jobNumber) { return ChangeJob(jobNumber, kRunning); }

int CRCLInterface::ChangeJob(int jobNumber, int scheduleState) {
    const Link link = CopyOf(m_link);
    return link && RclJobSetInfoInt(link.session, jobNumber, kScheduleState, scheduleState) == kRclDone;
}

int CRCLInterface::LoadFoldPresets(CDeviceInfo& device) {
    IDeviceInterface::LoadFoldPresets(device);
    const auto status = ReadDeviceStatus(kFolder);
    if (!status || !IsReady(status->state)) return 0;
    device.HasFolder = true;
    device.FolderName = status->description;
    device.FolderType = 1;
    return 1;
}

int CRCLInterface::LoadMediaTypes() {
    static constexpr MediaType kMedia[] = {{100, "Plain Paper"},
                                           {101, "Coated Paper"},
                                           {102, "Heavy Coated Paper"},
                                           {103, "Glossy Paper"},
                                           {104, "SemiGlossy Paper"},
                                           {105, "Glossy Film"},
                                           {106, "Film"},
                                           {107, "Vellum"}};
    SetMediaTypes(kMedia);
    return 0;
}
