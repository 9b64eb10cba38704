#include "devices/hp_pagewide.h"

#include <cmath>

#include "devices/printerxml/pagewide_status.h"
#include "platform/log_file.h"
#include "platform/text.h"

using namespace CHPPageWideXLStatus;

namespace {

/// "HP_Bond_Paper (80 gsm)" -> "Bond_".
std::string MediaName(const std::string& type) {
    static constexpr const char* kNoise[] = {"hp_", "paper", "gm", "gsm", "1", "2", "3", "4",   "5",   "6", "7",
                                             "8",   "9",     "0",  "(",   ")", "&lt", "&gt", ";", "/", "gm\u00B2"};
    std::string name = TrimBlanks(FoldCase(type));
    for (const std::string_view noise : kNoise)
        for (size_t at = name.find(noise); at != name.npos; at = name.find(noise, at)) name.erase(at, noise.size());
    name = TrimBlanks(name);
    if (!name.empty() && name[0] >= 'a' && name[0] <= 'z') name[0] = static_cast<char>(name[0] - 'a' + 'A');
    return name;
}

/// 0 for a unit that isn't known.
double Inches(const CMediaEntry& entry) {
    const double width = ToNumber(entry.Width);
    return entry.Unit == "millimeters" ? width / 25.4 : entry.Unit == "inches" ? width : 0;
}

/// One decimal, cut off; none when it is 0.
std::string WidthText(double inches) {
    constexpr double kRounding = 1e-6;  // 914.4 mm are 36 inches
    const double tenths = std::floor(inches * 10 + kRounding);
    return Format(std::fmod(tenths, 10) == 0 ? "%.0f" : "%.1f", tenths / 10);
}

_tagMediaInfo DescribeMedia(const CMediaEntry& entry) {
    _tagMediaInfo media;
    media.state = entry.MediaState;
    media.description = entry.MediaType;
    media.feedKind = entry.MediaKey;
    const double inches = Inches(entry);
    if (!(inches > 0) || inches > 1000) return media;
    media.width = static_cast<float>(inches);
    media.weight = WidthText(inches);
    media.mediaKind = media.weight + "\" " + MediaName(entry.MediaType);
    return media;
}

_tagJobInfo DescribeJob(const CTextRecord& record) {
    _tagJobInfo job;
    job.jobName = record.Text(1);
    job.text5 = record.Text(3);
    job.sheets = ToInt(record.Text(5));
    job.sets = ToInt(record.Text(6));
    job.jobState = ToInt(record.Text(7));
    job.text7 = job.text8 = record.Text(15);
    job.text9 = record.Text(17);
    job.sender = record.Text(18);
    return job;
}

}  // namespace

CHPPageWideDeviceInterface::CHPPageWideDeviceInterface(const std::string& address, const std::string& deviceName,
                                                       std::string library)
    : m_library(std::move(library)) {
    m_address = address;
    m_deviceName = deviceName;
}

bool CHPPageWideDeviceInterface::Succeeded(const Status& status) {
    const std::string text = status ? "" : status.Failure().text;
    if (!status) TraceLog("%s: %s", GetDeviceName().c_str(), text.c_str());
    Put(m_lastErrorText, text);
    return static_cast<bool>(status);
}

template <class Reader>
std::optional<Reader> CHPPageWideDeviceInterface::Ask(Result<std::string> (*question)(Unilib& printer)) {
    const auto answer = [&]() -> Result<Reader> {
        const auto printer = Unilib::Connect(m_library, CopyOf(m_address));
        if (!printer) return printer.Failure();
        if (const Status awake = printer.Value()->WakePrinter(); !awake) return awake.Failure();
        const auto xml = question(*printer.Value());
        if (!xml) return xml.Failure();
        Reader reader;
        if (!reader.XMLDeserialize(xml.Value())) return Error{"The printer's answer is no XML."};
        return reader;
    }();
    return Succeeded(answer ? Status() : answer.Failure()) ? std::optional(answer.Value()) : std::nullopt;
}

int CHPPageWideDeviceInterface::Open(const std::string& user, const std::string& password) {
    Put(m_userName, user);
    Put(m_password, password);
    return 1;
}

void CHPPageWideDeviceInterface::StartMonitoring(CNotificationManager&, int) {
    Put(m_monitoring, true);
    RefreshMediaInfo();
}

int CHPPageWideDeviceInterface::StopMonitoring() {
    Put(m_monitoring, false);
    return 0;
}

int CHPPageWideDeviceInterface::IsConnected() {
    const auto library = Module::Load(m_library);
    Put(m_canBeWatched, static_cast<bool>(library));
    return Succeeded(library ? Status() : Error{"HP's status library is not available. " + library.Failure().text});
}

int CHPPageWideDeviceInterface::RefreshMediaInfo() {
    const auto status = Ask<CMediaStatus>([](Unilib& printer) { return printer.GetMediaStatus(); });
    if (!status) return 0;
    std::vector<_tagMediaInfo> media;
    for (int i = 0; i < status->m_media.Count(); ++i) media.push_back(DescribeMedia(status->m_media.Get(i)));
    Put(m_media, std::move(media));
    return 0;
}

std::optional<std::vector<_tagJobInfo>> CHPPageWideDeviceInterface::GetJobList() {
    const auto status = Ask<CJobsAccountingStatus>([](Unilib& printer) { return printer.GetJobAccountingInfo(); });
    if (!status) return std::nullopt;
    std::vector<_tagJobInfo> jobs;
    for (int i = 0; i < status->m_jobs.Count(); ++i) jobs.push_back(DescribeJob(status->m_jobs.Get(i)));
    return jobs;
}

int CHPPageWideDeviceInterface::GetReadyState() {
    const auto status = Ask<CPrinterStatus>([](Unilib& printer) {
        auto configuration = printer.GetPrinterConfiguration();  // who can't give it isn't ready
        return configuration ? printer.GetPrinterStatus() : configuration;
    });
    return status && status->m_status.Text(1) == "OK" && status->m_status.Text(2) == "ready" ? kReady : kStateUnknown;
}

int CHPPageWideDeviceInterface::DeleteJob(const std::string& jobName, int) {
    const auto printer = Unilib::Connect(m_library, CopyOf(m_address));
    return Succeeded(printer ? printer.Value()->DeletePrintJob(jobName) : printer.Failure());
}
