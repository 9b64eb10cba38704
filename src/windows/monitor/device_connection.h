#pragma once

#include <QTimer>
#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "devices/device_interface.h"
#include "devices/notification.h"
#include "platform/messages.h"
#include "queues/background_work.h"

class CDeviceManager;

/// What a device was asked for and told; what it wasn't asked for is missing.
struct DeviceReport {
    std::optional<std::vector<_tagMediaInfo>> media;
    std::vector<InkInfo> inks;  // with the media
    std::optional<std::pair<int, int>> states;  // ReadyState of printer and scanner
    std::optional<std::vector<_tagJobInfo>> jobs;
};

/// A print monitor's link to the device that it shows: hears its events and asks it, never on the UI thread.
class DeviceConnection : public INotificationCallback {
public:
    enum Question : unsigned { kMedia = 1, kStates = 2, kJobs = 4, kEverything = 7 };
    using Told = std::function<void(const DeviceReport&)>;

    /// Into the printer file, when there is one, go the rolls each time they are read. Answers come on the UI thread.
    DeviceConnection(CDeviceManager& devices, const CDeviceInfo& device, std::string printerFile, Told told);
    ~DeviceConnection() override;
    /// False when the device has no controller that answers.
    bool IsConnected() const { return m_isConnected; }
    const CDeviceInfo& Device() const { return m_device; }

    void Ask(unsigned questions);
    /// IDeviceInterface::DeleteJob and its like. The answer comes only after a failure.
    using JobCommand = int (IDeviceInterface::*)(const std::string&, int);
    void Run(JobCommand command, const std::string& jobName, int jobNumber, std::function<void()> failed);

    void OnNotification(_tagDeviceEvent event) override;

private:
    std::shared_ptr<IDeviceInterface> Interface() const;
    void OnMessage(WindowMessage& message);

    CDeviceManager& m_devices;
    const CDeviceInfo m_device;
    const std::string m_printerFile;
    const Told m_told;
    bool m_isConnected = false;
    const std::shared_ptr<std::atomic<unsigned>> m_asked = std::make_shared<std::atomic<unsigned>>(0);
    BackgroundWork m_work;
    QTimer m_clock;  // for devices that report nothing by themselves
    MessageReceiver m_receiver;
};
