#pragma once

#include <QCoreApplication>
#include <atomic>
#include <chrono>
#include <fstream>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "devices/device_record.h"
#include "dispatch/dispatch_manager.h"
#include "jobs/late_progress.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

/// Works off the events of the UI thread until the condition holds; false after half a minute.
inline bool PumpUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!holds()) {
        if (std::chrono::steady_clock::now() > end) return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

/// What a status window and a submitting view get to hear; on the UI thread.
struct Listener {
    std::vector<std::string> texts;     // of the status messages
    std::vector<std::string> finished;  // "1 text"
    std::vector<std::string> done;      // "1 path"
    std::function<void()> onStatus;
    MessageReceiver receiver{[this](WindowMessage& message) -> intptr_t {
        if (const auto* text = message.Value<std::string>()) {
            if (message.number == WM_DISPATCH_STATUS) {
                texts.push_back(*text);
                if (onStatus) onStatus();
            }
            if (message.number == WM_DISPATCH_FINISHED)
                finished.push_back(std::to_string(message.wParam) + " " + *text);
        }
        if (const auto* job = message.Value<DispatchJobDone>(); job && message.number == WM_DISPATCH_JOBDONE)
            done.push_back(std::to_string(job->success) + " " + job->jobPath);
        return 0;
    }};
    DispatchStatus Status() const { return {receiver.Handle(), cancelled}; }
    std::shared_ptr<std::atomic<bool>> cancelled = std::make_shared<std::atomic<bool>>(false);
};

/// Preparation writes one small file for each of the item's; sending notes what arrives: "printer x copies: names".
struct FakeShop {
    std::mutex mutex;
    std::vector<std::string> sent;
    std::function<bool(CDispatchInfo&, std::string& message)> onSend;  // in place of success

    struct Dispatcher : IDispatcher {
        Dispatcher(CDispatchInfo& item, FakeShop& itsShop) : IDispatcher(item), shop(itsShop) {}
        bool Dispatch() override {
            std::string line =
                (m_item.device ? m_item.device->DeviceName : "") + " x" + std::to_string(m_item.settings.copies) + ":";
            for (const auto& file : m_item.files) line += " " + ReadField(file->record->sourceName);
            {
                std::lock_guard lock(shop.mutex);
                shop.sent.push_back(line);
            }
            return !shop.onSend || shop.onSend(m_item, m_message);
        }
        FakeShop& shop;
    };

    DispatchSteps Steps() {
        DispatchSteps steps;
        steps.createDispatcher = [this](CDispatchInfo& item) -> std::unique_ptr<IDispatcher> {
            if (item.device && item.device->PrinterType == kPrinterNoFamily) return nullptr;
            return std::make_unique<Dispatcher>(item, *this);
        };
        steps.prepareFiles = [](CDispatchInfo& item, JobFileList& output, bool,
                                const SendPreparedFile& send) -> Status {
            for (const auto& file : item.files) {
                if (item.Cancelled()) return CancelledByOperator();
                auto made = std::make_unique<CJobFileDef>(*file);
                if (item.target.passthru) {
                    output.push_back(std::move(made));
                    continue;
                }
                const auto folder = item.WorkFolder();
                if (!folder) return folder.Failure();
                WriteField(made->record->folder, folder.Value());
                std::ofstream(JoinPath({folder.Value(), ReadField(made->record->name)})) << "dots";
                JobFileList one;
                one.push_back(std::move(made));
                if (!send) {
                    output.push_back(std::move(one.front()));
                } else if (const Status sent = send(std::move(one)); !sent) {
                    return sent;
                }
            }
            return {};
        };
        steps.printWithDriver = [this](CDispatchInfo& item) -> Status {
            std::lock_guard lock(mutex);
            sent.push_back("driver " + item.device->WindowsSharedPrinter);
            return {};
        };
        steps.printToFile = [](CDispatchInfo&) -> Status { return {}; };
        return steps;
    }
};

inline CDeviceInfo Printer(const std::string& name, int type = kPrinterGeneric) {
    CDeviceInfo device;
    device.DeviceName = name;
    device.PrinterType = type;
    return device;
}

/// A job whose files have these names; 24x36 inches, one copy.
inline std::unique_ptr<CDispatchInfo> Job(DispatchKind kind, const CDeviceInfo* device,
                                          const std::vector<std::string>& names, const DispatchStatus& status = {}) {
    JobFileList files;
    for (const std::string& name : names) {
        files.push_back(CreateJobFileDef("1.0"));
        _tagJobFileInfo& record = *files.back()->record;
        WriteField(record.folder, "/plans");
        WriteField(record.name, name);
        WriteField(record.sourceFolder, "/plans");
        WriteField(record.sourceName, name);
        WriteField(record.paperSize, "24x36");
    }
    _tagJobSettings settings;
    WriteField(settings.jobName, "Harbour");
    return std::make_unique<CDispatchInfo>(kind, device, settings, files, status);
}
