/*
 * Asks SNMP printers for their state, rolls and jobs. Open marks the device as one that may be
 * asked; from then on each question goes through Ask and Connect to a session of its own, which
 * ends with the question. Connect also keeps the outcome in m_monitoring and m_lastErrorText.
 * Failures come out as an empty list, no list or kOtherState.
 */
#include "devices/snmp_devices.h"

#include <chrono>

#include "core/settings.h"
#include "devices/snmp_printer.h"
#include "platform/log_file.h"

namespace {

/// For all that a question reads: an agent may answer each request just in time.
constexpr std::chrono::seconds kAnswerLimit(30);

template <class T>
std::optional<T> Logged(const std::string& device, Result<T> told) {
    if (told) return std::move(told.Value());
    TraceLog("%s: %s", device.c_str(), told.Failure().text.c_str());
    return std::nullopt;
}

}  // namespace

SnmpDevice::SnmpDevice(const std::string& address, const std::string& deviceName) {
    m_address = address;
    m_deviceName = deviceName;
}

std::unique_ptr<CGenericSnmpPrinterManager> SnmpDevice::Connect() {
    auto agent = std::make_unique<CGenericSnmpPrinterManager>();
    // The end is fixed once, here, so the limit covers opening and reading together. The test
    // holds this, so a session must not outlive its device.
    agent->SetStopTest([this, end = std::chrono::steady_clock::now() + kAnswerLimit] {
        return m_end.stop_requested() || std::chrono::steady_clock::now() > end;
    });
    const std::string community = CSettingsManager().GetSnmpCommunity();
    const Status opened = agent->Open(CopyOf(m_address), community.empty() ? "public" : community);
    if (!opened) TraceLog("%s: %s", GetDeviceName().c_str(), opened.Failure().text.c_str());
    // Locked only after the agent has answered or failed, so that a slow printer doesn't hold up
    // threads that want the fields.
    const std::lock_guard lock(m_mutex);
    m_monitoring = static_cast<bool>(opened);
    m_lastErrorText = opened ? "" : opened.Failure().text;
    return opened ? std::move(agent) : nullptr;
}

int SnmpDevice::Open(const std::string&, const std::string&) {
    // Set before the attempt and kept when it fails, so later questions try again and can find a
    // printer that was switched on since.
    Put(m_opened, true);
    return Connect() ? 1 : 0;
}

std::unique_ptr<CGenericSnmpPrinterManager> SnmpDevice::Ask() { return CopyOf(m_opened) ? Connect() : nullptr; }

int SnmpDevice::SignalMonitorStop() {
    // Nothing takes this back: sessions made later find their stop test true from the start.
    m_end.request_stop();
    return 0;
}

int SnmpDevice::RefreshMediaInfo() {
    const auto agent = Ask();
    auto media = agent ? Logged(GetDeviceName(), agent->ReadInputTable()) : std::nullopt;
    // A failed reading empties the list instead of leaving the rolls of an earlier one.
    Put(m_media, media ? std::move(*media) : std::vector<_tagMediaInfo>());
    return 0;
}

int SnmpDevice::GetReadyState() {
    constexpr int kIdle = 3, kPrinting = 4, kWarmingUp = 5;
    if (!CopyOf(m_opened)) return kNotReady;
    const auto agent = Ask();
    const auto state = agent ? Logged(GetDeviceName(), agent->ReadPrinterStatus()) : std::nullopt;
    // Without an answer state is empty and equals none of the codes, which gives kOtherState.
    return state == kIdle || state == kPrinting ? kReady : state == kWarmingUp ? kNotReady : kOtherState;
}

std::optional<std::vector<_tagJobInfo>> CRatioInterface::GetJobList() {
    const auto agent = Ask();
    return agent ? agent->ReadJobTable() : std::nullopt;
}

int CHPInterface::LoadMediaTypes() {
    static constexpr MediaType kTypes[] = {{1000, "Plain Paper"},
                                           {1100, "Coated Paper"},
                                           {1110, "Heavy Coated Paper"},
                                           {2000, "Glossy Paper"},
                                           {2010, "SemiGlossy Paper"},
                                           {2020, "Glossy Film"},
                                           {3110, "Film"},
                                           {3020, "Vellum"}};
    SetMediaTypes(kTypes);
    return 0;
}

std::vector<_tagMediaInfo> CHPInterface::GetMediaTypes() {
    LoadMediaTypes();
    return CopyOf(m_mediaTypes);
}
