#include <algorithm>
#include <chrono>
#include <cstdio>
#include <exception>
#include <functional>
#include <future>

#include "core/strings.h"
#include "devices/sending.h"
#include "dispatch/dispatch_log.h"
#include "dispatch/dispatcher_thread.h"
#include "dispatch/driver_printing.h"
#include "dispatch/page_files.h"
#include "dispatch/sheet_record.h"
#include "dispatch/tracking_record.h"
#include "jobs/file_record.h"
#include "jobs/late_progress.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queued_job.h"

namespace {

constexpr int kTextCancelledByUser = 330, kTextDispatched = 32970, kTextFailed = 32975;
constexpr char kProgramClosed[] =
    "The program was closed while this job was being sent. Look what has been printed before you submit it again.";

/// Deletes the prepared files of the item's list, and never one of the customer's.
void RemoveTempFiles(CDispatchInfo& item) {
    const auto folder = item.WorkFolder();
    if (!folder) return;
    for (const auto& file : item.files)
        if (const std::string path = GetFilePath(*file->record); IsBelowFolder(folder.Value(), path))
            std::remove(path.c_str());
}

/// Printers that get the same files.
bool TakeTheSame(const CDeviceInfo& a, const CDeviceInfo& b) {
    return a.PrinterType == b.PrinterType && a.MaxResolution == b.MaxResolution && a.DeviceModel == b.DeviceModel &&
           PrintsThroughDriver(a) == PrintsThroughDriver(b);
}

/// Such a printer begins with the first file while the next one is being prepared.
bool TakesOneByOne(const CDeviceInfo& device) {
    return device.PrinterType == kPrinterDroplet && !PrintsThroughDriver(device);
}

std::string TargetOf(const CDispatchInfo& item) {
    switch (item.kind) {
        case kDispatchKestrinFolder: return item.target.kestrinFolder;
        case kDispatchFtp: return item.target.ftpAddress;
        default: return item.target.outputFolder;
    }
}

void AddLine(std::string& text, const std::string& line) { text += (text.empty() ? "" : "\n") + line; }

void TellOfOfficeFiles(const CDispatchInfo& item) {
    for (const auto& file : item.files)
        if (file->record->enabled && file->record->fileType == kFileOffice)
            Notice("Not printed: " + ReadField(file->record->sourceName) + " (an office document)");
}

/// What the operator is told of a work order. Empty: all went out, and there is nothing else to tell.
std::string ResultOf(const std::vector<OpenSets::Ended>& sets) {
    const auto add = [](std::string& names, const std::string& name) { names += (names.empty() ? "" : ", ") + name; };
    std::vector<std::pair<std::string, std::string>> failed;  // the reason, and the sets that it stopped
    std::string sent, notices, text;
    for (const auto& [set, success, told] : sets) {
        if (success) {
            add(sent, set);
            if (!told.empty()) notices += "\n" + set + ": " + told;
            continue;
        }
        if (failed.empty() || failed.back().first != told) failed.emplace_back(told, "");
        add(failed.back().second, set);
    }
    for (const auto& [reason, names] : failed)
        text += (text.empty() ? "" : "\n") + (reason.empty() ? LoadResString(kTextFailed) : reason) +
                "\nNot sent, or not whole: " + names;
    if (!failed.empty() && !sent.empty()) text += "\nSent: " + sent;
    return (text.empty() && !notices.empty() ? LoadResString(kTextDispatched) : text) + notices;
}

/// What is billed doesn't depend on who draws the pages. A job that went out doesn't fail when they can't be counted.
JobFileList SheetsForBill(const CDispatchInfo& item, const JobFileList& files) {
    const ItemWork here(item);
    try {
        return SheetsOf(item, CopyFiles(files));
    } catch (const std::exception& failure) {
        Notice(std::string("Files of several pages are billed as one sheet each: ") + failure.what());
        return CopyFiles(files);
    }
}

}  // namespace

std::vector<int> ShareCopies(int copies, int devices) {
    if (copies < devices) return std::vector<int>(static_cast<size_t>(std::max(copies, 1)), 1);
    std::vector<int> shares(static_cast<size_t>(devices), copies / devices);
    for (int i = 0; i < copies % devices; ++i) ++shares[static_cast<size_t>(i)];
    return shares;
}

bool CDispatcherThread::Finish(const Status& status) {
    if (status) return true;
    m_message = IsCancelled(status.Failure()) ? LoadResString(kTextCancelledByUser) : status.Failure().text;
    return false;
}

bool CDispatcherThread::ProcessDispatchItem(Taken taken) {
    auto& item = taken.item;
    const ItemWork here(*item);
    bool away = item->IsAway(), success = false;
    try {
        success = !away && SendItem(*item, taken.early.get());
    } catch (const std::exception& failure) {
        m_message = ReadField(item->settings.jobName) + ": " + failure.what();
    } catch (...) {
        m_message.clear();
    }
    taken.early.reset();
    away = away || (!success && !item->HasBegun() && !item->Cancelled() && item->IsAway());
    if (away) m_message = "The job's folder was away.";
    if (!success) TraceLog("Failed to dispatch %s: %s", ReadField(item->settings.jobName).c_str(), m_message.c_str());
    // The window says what ended this job; who asks later has to know that it may have been printed in part.
    std::string text = !success && item->stop.stop_requested() ? kProgramClosed : m_message;
    if (!away)
        for (const std::string& notice : item->notices.Take()) {
            if (m_message.empty() && success) m_message = LoadResString(kTextDispatched);
            AddLine(m_message, notice);
            AddLine(text, notice);
        }
    if (!m_message.empty() && !away) item->ReportStatus(m_message);
    OpenSets alone{1};
    OpenSets& sets = item->openSets ? *item->openSets : alone;
    sets.success = sets.success && success;
    sets.away = sets.away && away;
    sets.ended.push_back({item->setName, success, text});
    if (--sets.count == 0) {
        if (sets.ended.size() > 1) m_message = text = ResultOf(sets.ended);
        if (sets.away) m_message = text = "The job's folder is away. It is sent when the folder is back.";
        TraceLog("Notifying job complete");
        SendMessage(item->owner, WindowMessage::With(WM_DISPATCH_JOBDONE, DispatchJobDone{item->jobPath, sets.success,
                                                                                          sets.away, text}));
        if (!sets.away) item->source.TellEnd(sets.success);
    }
    if (item->note && !success && item->stop.stop_requested()) item->note->Keep();  // the windows are closing
    const NoticesTo program(nullptr);  // gets the notices from here on, since the item's own list ends
    item.reset();
    TraceLog("Dispatch Complete");
    return success;
}

bool CDispatcherThread::SendItem(CDispatchInfo& item, EarlyStart* early) {
    item.ReportStatus("Verifying job files and Paths");
    if (item.Cancelled()) return Finish(CancelledByOperator());
    if (!item.note)  // else the operator has seen its drawings
        if (const Status meant = CheckMeant(item.jobPath); !meant) return Finish(meant);
    if (item.kind == kDispatchToFile) {
        if (item.note) item.note->Sending(TargetOf(item));
        const bool success = Finish(early ? early->Finish() : ToFile(item));
        PushTrackingData(item, success, SheetsForBill(item, item.files));
        return success;
    }
    if (item.kind == kDispatchQueue) return false;  // its submitter copies it
    if (item.files.empty()) return Finish(Error{"The job has no files to send."});
    if (item.device)
        if (const Status there = m_steps.updateDevice(*item.device); !there) return Finish(there);
    for (const auto& device : item.devices)
        if (const Status there = m_steps.updateDevice(*device); !there) return Finish(there);
    if (item.kind != kDispatchFtp) TellOfOfficeFiles(item);
    const bool reversed = item.settings.backToFront != 0;
    if (reversed && item.kind == kDispatchFtp) std::ranges::reverse(item.files);
    if (item.note && item.kind != kDispatchPrint) item.note->Sending(TargetOf(item));
    switch (item.kind) {
        case kDispatchPrint: return Print(item, reversed);
        case kDispatchKestrinFolder: return DispatchToKestrinFolder(item, reversed);
        case kDispatchFtp: return Send(*MakeDispatcher(item));
        default: return false;
    }
}

Status CDispatcherThread::ToFile(CDispatchInfo& item) const {
    if (item.files.empty()) return Error{"The job has no files to send."};
    TellOfOfficeFiles(item);
    if (item.settings.backToFront != 0) {
        ExpandKnownPages(item);  // they are reversed, too
        std::ranges::reverse(item.files);
    }
    return m_steps.printToFile(item);
}

bool CDispatcherThread::Print(CDispatchInfo& item, bool reversed) {
    if (item.devices.empty() && item.device) item.AddDevice(*item.device);
    if (item.devices.empty()) return Finish(Error{"The job has no printer."});
    const _tagJobSettings settings = item.settings;
    const std::vector<int> shares = item.devices.size() == 1
                                        ? std::vector<int>{settings.copies}
                                        : ShareCopies(settings.copies, static_cast<int>(item.devices.size()));
    const auto choose = [&](size_t printer) {
        item.SetDevice(item.devices[printer].get());
        item.SetJobSettings(settings);
        item.settings.copies = static_cast<int16_t>(shares[printer]);
        if (item.device->PrinterType == kPrinterHpPageWide) item.settings.processingEngine = kJobPageWideEngine;
    };
    // Large plans take minutes: a printer that can't be sent to is told of before.
    for (size_t i = 0; i < shares.size(); ++i) {
        choose(i);
        const auto dispatcher = MakeDispatcher(item);
        if (!dispatcher) return false;
        if (!PrintsThroughDriver(*item.device))
            if (const Status ready = dispatcher->Check(); !ready) return Finish(ready);
    }

    // All that is needed is prepared before anything is sent, each kind of data once.
    std::vector<Sheets> sheets(shares.size());
    for (size_t i = 0; i < shares.size(); ++i) {
        choose(i);
        if (TakesOneByOne(*item.device)) continue;
        for (size_t j = 0; j < i && !sheets[i]; ++j)
            if (TakeTheSame(*item.devices[i], *item.devices[j])) sheets[i] = sheets[j];
        if (sheets[i]) continue;
        JobFileList prepared;
        if (!Finish(m_steps.prepareFiles(item, prepared, false, {}))) return false;
        if (prepared.empty()) return Finish(Error{"The job has no file that can be printed."});
        if (reversed) std::ranges::reverse(prepared);
        sheets[i] = std::make_shared<const JobFileList>(std::move(prepared));
    }

    std::string sent, failures;
    for (size_t i = 0; i < shares.size() && !item.Cancelled(); ++i) {
        choose(i);
        if (SendSheets(item, sheets[i], reversed)) {
            sent += (sent.empty() ? "" : ", ") + item.device->DeviceName;
            continue;
        }
        if (!failures.empty()) failures += "\n";
        failures += m_message.empty() ? item.device->DeviceName + ": the job was not sent." : m_message;
    }
    const bool success = failures.empty() && !item.Cancelled();
    if (!success && !sent.empty()) Notice("Sent before: the sets for " + sent);
    if (item.Cancelled()) return Finish(CancelledByOperator());
    return success || Finish(Error{failures});
}

/// To the item's device. Null: they are prepared one by one.
bool CDispatcherThread::SendSheets(CDispatchInfo& item, const Sheets& sheets, bool reversed) {
    m_message.clear();
    JobFileList sources = std::move(item.files);
    item.files = CopyFiles(sheets ? *sheets : sources);
    if (!sheets && reversed) std::ranges::reverse(item.files);
    const auto start = std::chrono::steady_clock::now();
    const bool success = sheets ? DispatchToDevice(item) : PrintDroplets(item);
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    TraceLog("Dispatch Time:%.0f", time.count());
    TraceLog("Processed #: %zu", item.files.size());
    TraceLog("Streaming Complete");
    item.files = std::move(sources);
    return success;
}

bool CDispatcherThread::PrintDroplets(CDispatchInfo& item) {
    if (ReadField(item.settings.submitDate).empty())
        WriteField(item.settings.submitDate, FormatTime(LocalTimeNow(), "%Y-%m-%d %H:%M:%S"));
    const auto send = [&](JobFileList prepared) -> Status {
        std::swap(item.files, prepared);
        const bool sent = DispatchToDevice(item);
        if (!item.KeepsTemporaryFiles()) RemoveTempFiles(item);
        std::swap(item.files, prepared);
        if (sent) return {};
        return item.Cancelled() ? CancelledByOperator()
                                : Error{m_message.empty() ? "The printer took no file." : m_message};
    };
    JobFileList none;
    return Finish(m_steps.prepareFiles(item, none, false, send));
}

bool CDispatcherThread::DispatchToDevice(CDispatchInfo& item) {
    const auto dispatcher = MakeDispatcher(item);
    if (!dispatcher) return false;
    if (item.note) item.note->Sending(item.device->DeviceName);
    // Large plots take a while.
    auto sheets = std::async(std::launch::async | std::launch::deferred, SheetsForBill, std::cref(item),
                             CopyFiles(item.files));
    const bool success = !item.AwaitTurn()                   ? Finish(CancelledByOperator())
                         : PrintsThroughDriver(*item.device) ? Finish(m_steps.printWithDriver(item))
                                                             : Send(*dispatcher);
    PushTrackingData(item, success, sheets.get());
    return success;
}

bool CDispatcherThread::DispatchToKestrinFolder(CDispatchInfo& item, bool reversed) {
    const auto dispatcher = MakeDispatcher(item);
    if (!dispatcher || !Finish(dispatcher->Check())) return false;
    JobFileList prepared;
    if (!Finish(m_steps.prepareFiles(item, prepared, true, {}))) return false;
    if (reversed) std::ranges::reverse(prepared);
    for (const auto& file : prepared) {
        DescribeAsSheet(*file->record, kFileTiff);
        file->record->manualFeed = 0;
        WriteField(file->record->foldPreset, "");
    }
    item.SetFiles(std::move(prepared), false);
    return Send(*dispatcher);
}

std::unique_ptr<IDispatcher> CDispatcherThread::MakeDispatcher(CDispatchInfo& item) {
    auto dispatcher = m_steps.createDispatcher(item);
    if (!dispatcher) Finish(Error{item.device->DeviceName + ": nothing can be sent to this kind of device."});
    return dispatcher;
}

bool CDispatcherThread::Send(IDispatcher& dispatcher) {
    const bool success = dispatcher.GetItem().AwaitTurn() && dispatcher.Dispatch();
    if (!success && dispatcher.GetItem().Cancelled()) return Finish(CancelledByOperator());
    m_message = dispatcher.GetMessage();
    return success;
}

void CDispatcherThread::PushTrackingData(CDispatchInfo& item, bool success, JobFileList sheets) {
    std::swap(item.files, sheets);
    Record(item, success);
    std::swap(item.files, sheets);
}

void CDispatcherThread::Record(const CDispatchInfo& item, bool success) {
    if (const Status written = WriteDispatchLog(item, success); !written)
        Notice("The print log for billing was not written: " + written.Failure().text);
    if (!m_trackingEnabled || !success) return;
    std::string record;
    if (!CDispatchToXML(item).Build(record)) return Notice("The job was not passed on to the accounting.");
    TraceLog("pushing job tracking data ...");
    m_track(record);
}
