#include "devices/device_manager.h"

#include <algorithm>
#include <set>
#include <thread>

#include "core/operator.h"
#include "core/settings.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/text.h"

namespace {

constexpr size_t kMostTold = 8;  // failures in one box

/// Nobody waits for the answer: one dead printer must not hold the others back.
void TellOperator(unsigned icon, const std::string& text, int timeoutMilliseconds) {
    TraceLog("%s", text.c_str());
    PostToUi([=] { TimedMessageBox(kBoxOk | icon, text, "Dravik", timeoutMilliseconds); });
}

bool IsMonitored(const CDeviceInfo& device) { return device.IsController && device.Enabled; }

void TellFailure(const std::string& text) {
    if (!text.empty()) TellOperator(kBoxError, text, 5000);
}

}  // namespace

CDeviceManager::CDeviceManager(FindFamily findFamily)
    : m_findFamily(std::move(findFamily)), m_notifications([this](const std::string& name) { ControllerGone(name); }) {}

CDeviceManager::~CDeviceManager() {
    StopAllMonitoring();
    StopNotificationThread();
}

bool CDeviceManager::StartNotificationThread() {
    m_notifications.Start();
    return true;
}

void CDeviceManager::StopNotificationThread() { m_notifications.Stop(); }
CNotificationManager& CDeviceManager::Notifications() { return m_notifications; }

std::vector<DevicePtr>::iterator CDeviceManager::Find(const std::string& name) {
    return std::ranges::find_if(m_devices, [&](const DevicePtr& device) { return device->DeviceName == name; });
}

bool CDeviceManager::AddDevice(const CDeviceInfo& device) {
    const std::lock_guard lock(m_mutex);
    if (Find(device.DeviceName) != m_devices.end()) return false;
    m_devices.push_back(std::make_shared<const CDeviceInfo>(device));
    return true;
}

bool CDeviceManager::UpdateDevice(const CDeviceInfo& device) {
    const std::lock_guard lock(m_mutex);
    const auto found = Find(device.DeviceName);
    if (found == m_devices.end()) return false;
    *found = std::make_shared<const CDeviceInfo>(device);
    return true;
}

bool CDeviceManager::RemoveDevice(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    const auto found = Find(name);
    if (found == m_devices.end()) return false;
    m_devices.erase(found);
    return true;
}

void CDeviceManager::SetRefresh(std::function<void()> refresh) {
    const std::lock_guard lock(m_mutex);
    m_refresh = refresh ? std::make_shared<Refresher>(std::move(refresh)) : nullptr;
}

void CDeviceManager::Refresh() const {
    std::shared_ptr<Refresher> refresher;
    {
        const std::lock_guard lock(m_mutex);
        refresher = m_refresh;
    }
    if (!refresher || refresher->busy.exchange(true)) return;
    refresher->run();
    refresher->busy = false;
}

bool CDeviceManager::HasDevice(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    return std::ranges::any_of(m_devices, [&](const DevicePtr& device) { return device->DeviceName == name; });
}

DevicePtr CDeviceManager::FindDeviceByName(const std::string& name) const {
    Refresh();
    const std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_devices, [&](const auto& device) { return SameNoCase(device->DeviceName, name); });
    return found == m_devices.end() ? nullptr : *found;
}

DevicePtr CDeviceManager::FindDeviceById(int32_t id) const {
    Refresh();
    const std::lock_guard lock(m_mutex);
    const auto found = std::ranges::find_if(m_devices, [id](const auto& device) { return device->DeviceID == id; });
    return found == m_devices.end() ? nullptr : *found;
}

Status CDeviceManager::Renew(CDeviceInfo& device) const {
    if (device.DeviceID == 0) return {};  // never stored
    DevicePtr now = FindDeviceById(device.DeviceID);
    if (!now) now = FindDeviceByName(device.DeviceName);
    if (!now) return Error{device.DeviceName + ": this printer was deleted."};
    device = *now;
    return {};
}

std::vector<DevicePtr> CDeviceManager::GetDeviceList() const {
    Refresh();
    const std::lock_guard lock(m_mutex);
    return m_devices;
}

std::shared_ptr<IDeviceInterface> CDeviceManager::GetDeviceInterface(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_interfaces.find(name);
    return found == m_interfaces.end() ? nullptr : found->second;
}

bool CDeviceManager::StartMonitoring(const std::string& name) {
    std::string failure;
    const bool started = StartDevice(name, {}, failure);
    TellFailure(failure);
    return started;
}

bool CDeviceManager::StartDevice(const std::string& name, std::stop_token stop, std::string& failure) {
    std::shared_ptr<IDeviceInterface> device;
    DeviceFamily family;
    DevicePtr record;  // of a device that is made anew
    {
        const std::lock_guard lock(m_mutex);
        if (stop.stop_requested() || m_starts.contains(name)) return false;
        if (const auto running = m_interfaces.find(name); running != m_interfaces.end()) {
            device = running->second;
        } else {
            const auto found = Find(name);
            if (found == m_devices.end()) return false;
            record = *found;
            family = m_findFamily(record->PrinterType);
            if (!family.make) return !IsMonitored(*record);
            device = family.make(*record);
        }
        m_starts[name].device = device;
        m_failures.erase(name);
    }
    bool started = false;
    try {
        started = record ? Connect(*device, family, *record, failure) : StartMonitor(*device);
    } catch (const std::exception& error) {  // one strange answer of a device must not end the program
        failure = Format("Failed to Connect Controller ( %s )\n%s", name.c_str(), error.what());
    }
    const std::lock_guard lock(m_mutex);
    if (started) m_interfaces[name] = device;
    if (m_starts[name].broken) failure.clear();  // it was meant to end
    if (!failure.empty()) m_failures[name] = device->CanBeWatched() ? failure : device->GetLastErrorText();
    if (!failure.empty() && !device->CanBeWatched()) {  // nothing that the operator could mend
        TraceLog("%s", failure.c_str());
        failure.clear();
    }
    m_starts.erase(name);
    m_started.notify_all();
    return started;
}

bool CDeviceManager::StartMonitor(IDeviceInterface& device) {
    if (device.IsMonitoring() != 0) return false;
    device.StartMonitoring(m_notifications, -1);
    return true;
}

bool CDeviceManager::Connect(IDeviceInterface& device, const DeviceFamily& family, CDeviceInfo record,
                             std::string& failure) {
    if (family.prepare) family.prepare(device, record);
    if (IsMonitored(record)) device.LoadFoldPresets(record);
    KeepFolder(record);
    if (!IsMonitored(record)) return true;
    if (device.IsConnected() == 0) {
        failure = Format("Failed to Connect Controller ( %s )\n%s", record.DeviceName.c_str(),
                         device.GetLastErrorText().c_str());
        return false;
    }
    device.StartMonitoring(m_notifications, -1);
    return true;
}

void CDeviceManager::KeepFolder(const CDeviceInfo& told) {
    const std::lock_guard lock(m_mutex);
    const auto found = Find(told.DeviceName);
    if (found == m_devices.end()) return;
    CDeviceInfo device = **found;  // it may have been edited meanwhile
    device.TakeFolder(told);
    *found = std::make_shared<const CDeviceInfo>(std::move(device));
}

bool CDeviceManager::StopMonitoring(const std::string& name) {
    std::shared_ptr<IDeviceInterface> device;
    {
        std::unique_lock lock(m_mutex);
        m_failures.erase(name);
        const auto start = m_starts.find(name);
        const bool starting = start != m_starts.end();
        if (starting) Break(start->second);
        m_started.wait(lock, [&] { return !m_starts.contains(name); });
        const auto running = m_interfaces.find(name);
        if (running == m_interfaces.end()) return starting;
        device = std::move(running->second);
        m_interfaces.erase(running);
    }
    const bool monitoring = device->IsMonitoring() != 0;
    device->SignalMonitorStop();
    if (monitoring) device->StopMonitoring();
    return true;
}

void CDeviceManager::Reconnect(const std::string& name, bool start) {
    const std::lock_guard lock(m_mutex);
    std::jthread& worker = m_reconnects[name];
    worker = std::jthread([this, name, start, previous = std::move(worker)](std::stop_token stop) mutable {
        previous.request_stop();
        StopMonitoring(name);
        previous = {};
        std::string failure;
        if (start) StartDevice(name, stop, failure);
        TellFailure(failure);
    });
}

bool CDeviceManager::IsConnecting(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    return m_starts.contains(name);
}

std::string CDeviceManager::GetConnectionFailure(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_failures.find(name);
    return found == m_failures.end() ? std::string() : found->second;
}

void CDeviceManager::Break(Start& start) {
    start.broken = true;
    start.device->SignalMonitorStop();
}

bool CDeviceManager::StartAllMonitoring(std::stop_token stop) {
    const std::stop_callback breakStarts(stop, [this] {
        const std::lock_guard lock(m_mutex);
        for (auto& [name, start] : m_starts) Break(start);
    });
    const std::vector<DevicePtr> devices = GetDeviceList();
    std::vector<std::string> failures(devices.size());
    {
        std::vector<std::jthread> starters;
        for (size_t i = 0; i < devices.size(); ++i)
            starters.emplace_back([&, i] { StartDevice(devices[i]->DeviceName, stop, failures[i]); });
    }
    std::string text;  // one box for all, which has to fit the screen
    std::erase(failures, "");
    for (size_t i = 0; i < failures.size(); ++i) {
        if (i < kMostTold) text += (text.empty() ? "" : "\n\n") + failures[i];
        else TraceLog("%s", failures[i].c_str());
    }
    if (failures.size() > kMostTold)
        text += Format("\n\nand %zu more, which the log names.", failures.size() - kMostTold);
    TellFailure(text);
    return true;
}

void CDeviceManager::StopAllMonitoring() {
    SetRefresh({});
    std::vector<std::jthread> stoppers;
    std::map<std::string, std::jthread> reconnects;
    {
        const std::lock_guard lock(m_mutex);
        reconnects.swap(m_reconnects);
        for (auto& [name, worker] : reconnects) worker.request_stop();
        std::set<std::string> names;
        for (const auto& [name, device] : m_interfaces) names.insert(name);
        for (const auto& [name, start] : m_starts) names.insert(name);
        for (const std::string& name : names) stoppers.emplace_back([this, name] { StopMonitoring(name); });
    }
    for (std::jthread& stopper : stoppers) JoinServingMessages(stopper);
    for (auto& [name, worker] : reconnects) JoinServingMessages(worker);
}

void CDeviceManager::ControllerGone(const std::string& name) {
    StopMonitoring(name);
    TellOperator(
        kBoxWarning,
        Format("Controller on %s is shutting down or restarted. please restart application or restart connection in "
               "devices window to connect to this device.",
               name.c_str()),
        10000);
}

int CDeviceManager::IsRozMonitorDirect() { return CSettingsManager().GetRozMonitorDirect(); }
