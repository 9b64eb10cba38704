/*
 * Puts questions to a device's controller on a background worker and brings the answers back as
 * window messages. Ask collects question bits in m_asked; the posted work takes them, calls the
 * controller and posts a DeviceReport, which OnMessage hands to m_told. Device events arrive
 * through the same receiver and become new questions. A timer repeats the questions for device
 * families that have to be asked.
 */
#include "windows/monitor/device_connection.h"

#include <chrono>

#include "devices/device_families.h"
#include "devices/device_manager.h"
#include "platform/log_file.h"
#include "windows/monitor/device_texts.h"

namespace {

// OnMessage tells messages apart by the type of their payload, not by these numbers, so a new kind
// of message needs a payload type of its own.
constexpr int WM_DEVICE_NOTIFY = 6024;  // payload _tagDeviceEvent
constexpr int kReport = 1;              // payload DeviceReport
constexpr int kFailed = 2;              // payload std::function<void()>

constexpr int kCodes[] = {103, 105, 106, 107, 104, 108, 124, 12, 134, 109, 113, 12, 13, 100, 101, 112, 113, -1};

constexpr std::chrono::seconds kLookPeriod(30);

}  // namespace

DeviceConnection::DeviceConnection(CDeviceManager& devices, const CDeviceInfo& device, std::string printerFile,
                                   Told told)
    : m_devices(devices),
      m_device(device),
      m_printerFile(std::move(printerFile)),
      m_told(std::move(told)),
      m_receiver([this](WindowMessage& message) -> intptr_t {
          OnMessage(message);
          return 0;
      }) {
    const auto controller = Interface();
    m_isConnected = controller != nullptr;
    if (controller) controller->SetOption(1);
    // Registered before the first question, so a change that comes while the device answers leads
    // to another one.
    m_devices.Notifications().Register(m_device.DeviceName, this, kCodes);
    Ask(kEverything);
    if (!FindDeviceFamily(m_device.PrinterType).hasToBeAsked) return;
    QObject::connect(&m_clock, &QTimer::timeout, [this] { Ask(kEverything); });
    m_clock.start(kLookPeriod);
}

DeviceConnection::~DeviceConnection() {
    if (const auto controller = Interface()) controller->SetOption(0);
    m_devices.Notifications().Unregister(m_device.DeviceName, this, kCodes);
}

std::shared_ptr<IDeviceInterface> DeviceConnection::Interface() const {
    return m_devices.GetDeviceInterface(m_device.DeviceName);
}

// fetch_or returns the bits that were set before. If there were any, work that hasn't taken them
// yet is still waiting and will take the new ones too: kMedia (1) followed by kJobs (4) makes one
// round with 5.
void DeviceConnection::Ask(unsigned questions) {
    const auto controller = Interface();
    // A hundred events while the device answers are one more question.
    if (!controller || m_asked->fetch_or(questions) != 0) return;
    // Captures copies and shared pointers but not `this`, so the work doesn't depend on the
    // members of the connection.
    m_work.Post([controller, asked = m_asked, window = m_receiver.Handle(), file = m_printerFile, device = m_device] {
        // Cleared before the controller is read: a question that arrives during the reading then
        // posts new work instead of being lost.
        const unsigned now = asked->exchange(0);
        DeviceReport report;
        if (now & kMedia) {
            report.media = controller->GetMediaList();
            report.inks = controller->GetInkList();
            // A printer file that can't be written is only logged; the report still goes out.
            if (!file.empty())
                if (const Status written = WritePrinterInfo(file, device, *report.media); !written)
                    TraceLog("%s", written.Failure().text.c_str());
        }
        if (now & kStates) report.states = {controller->GetReadyState(), controller->GetBusyState()};
        if (now & kJobs) report.jobs = controller->GetJobList();
        PostMessage(window, WindowMessage::With(kReport, std::move(report)));
    });
}

void DeviceConnection::Run(JobCommand command, const std::string& jobName, int jobNumber,
                           std::function<void()> failed) {
    const auto controller = Interface();
    if (!controller) return;
    m_work.Post([=, window = m_receiver.Handle()] {
        // The command returns 0 for failure, and only then is a message posted, so `failed` runs
        // from OnMessage and not on the worker.
        if (((*controller).*command)(jobName, jobNumber) == 0)
            PostMessage(window, WindowMessage::With(kFailed, failed));
    });
}

void DeviceConnection::OnNotification(_tagDeviceEvent event) {
    PostMessage(m_receiver.Handle(), WindowMessage::With(WM_DEVICE_NOTIFY, std::move(event)));
}

void DeviceConnection::OnMessage(WindowMessage& message) {
    if (const auto* report = message.Value<DeviceReport>()) return m_told(*report);
    if (const auto* failed = message.Value<std::function<void()>>()) return (*failed)();
    const auto* event = message.Value<_tagDeviceEvent>();
    if (!event) return;
    switch (event->code) {
        case kJobListChanged:
        case kJobChanged: return Ask(kJobs);
        case kMediaChanged: return Ask(kMedia);
        case kStatusChanged: return Ask(kEverything);
        default: return;
    }
}
