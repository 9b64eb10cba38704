#include "dispatch/dispatcher_thread.h"

#include <algorithm>

#include "core/strings.h"
#include "dispatch/file_conversion.h"
#include "platform/drawing_memory.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr int kTextDispatched = 32970, kTextFailed = 32975;

struct ItemsPacket : PortPacket {
    DispatchItems items;
};

void ReportDispatchFinished(const WindowHandle& window, const std::string& text, bool success) {
    SendMessage(window, WindowMessage::With(
                            WM_DISPATCH_FINISHED,
                            text.empty() ? LoadResString(success ? kTextDispatched : kTextFailed) : text, success));
}

void TellUnsent(const CDispatchInfo& item) {
    if (item.note) item.note->Keep();
    TraceLog("Job was not dispatched: %s", ReadField(item.settings.jobName).c_str());
}

}  // namespace

CDispatcherThread::~CDispatcherThread() {
    Stop();
    for (const Taken& taken : m_taken) TellUnsent(*taken.item);
    while (const auto entry = m_port.TakeNow())
        for (const auto& item : static_cast<ItemsPacket&>(*entry->packet).items) TellUnsent(*item);
}

void CDispatcherThread::Post(int key, DispatchItems items) {
    std::erase(items, nullptr);
    auto packet = std::make_unique<ItemsPacket>();
    packet->items = std::move(items);
    m_port.Post(key, std::move(packet));
}

bool CDispatcherThread::IsStopped() {
    std::lock_guard lock(m_stateMutex);
    return m_state == State::Stopped;
}

void CDispatcherThread::Start(bool trackingEnabled) {
    std::lock_guard lock(m_stateMutex);
    if (m_state != State::Stopped) return;
    m_trackingEnabled = trackingEnabled;
    m_worker = std::jthread([this](std::stop_token stop) { Run(stop); });
    m_state = State::Running;
}

void CDispatcherThread::Stop() {
    {
        std::lock_guard lock(m_stateMutex);
        if (m_state != State::Running) return;
        m_state = State::Stopping;
    }
    m_worker.request_stop();
    JoinServingMessages(m_worker);
    std::lock_guard lock(m_stateMutex);
    m_state = State::Stopped;
}

void CDispatcherThread::Run(std::stop_token stop) {
    while (!stop.stop_requested()) {
        TakePackets(stop);
        StartEarly(stop);
        if (m_taken.empty() || stop.stop_requested()) continue;
        Taken next = std::move(m_taken.front());
        m_taken.pop_front();
        if (next.count == 0) TraceLog("Dispatching Job Please Wait");
        if (next.count > 0 && next.number == 0) TraceLog("Dispatching Jobs, Please Wait (%zu)", next.count);
        if (next.count > 0) TraceLog("Dispatching Item (%zu)", next.number);
        if (!next.early) next.item->stop = stop;  // else its work reads it
        OnDispatchJob(std::move(next));
    }
    for (Taken& taken : m_taken) taken.early.reset();
}

/// All that wait there; waits for the first when there is nothing to do.
void CDispatcherThread::TakePackets(std::stop_token stop) {
    for (auto entry = m_taken.empty() ? m_port.Take(stop) : m_port.TakeNow(); entry; entry = m_port.TakeNow()) {
        DispatchItems& items = static_cast<ItemsPacket&>(*entry->packet).items;
        const size_t count = entry->key == DISPATCH_KEY_JOB ? 0 : items.size();
        for (size_t i = 0; i < items.size(); ++i)
            m_taken.push_back({.item = std::move(items[i]), .number = i, .count = count});
    }
}

/// As many of those behind the next one as processors, memory and disk allow. What is made lies there until its turn,
/// and the next one needs room as well.
void CDispatcherThread::StartEarly(std::stop_token stop) {
    double bytes = 0;
    size_t running = 0;
    for (size_t i = 1; i < m_taken.size(); ++i) {
        Taken& taken = m_taken[i];
        CDispatchInfo& item = *taken.item;
        if (item.kind != kDispatchToFile || !item.unattended || item.settings.processingEngine == kJobPageWideEngine)
            continue;
        if (!taken.early) taken.bytes = BytesToConvert(item);
        bytes += taken.bytes;
        const uint64_t room = std::min<uint64_t>(DrawingMemory::Limit(), FreeSpace(item.WorkPlace()));
        if (bytes > static_cast<double>(room) / 4 || ++running >= std::thread::hardware_concurrency()) return;
        if (taken.early) continue;
        item.stop = stop;
        taken.early = std::make_unique<EarlyStart>(item, [this](CDispatchInfo& started) { return ToFile(started); });
    }
}

void CDispatcherThread::OnDispatchJob(Taken taken) {
    const DispatchStatus status = taken.item->status;  // to the end: the window closes by itself when nobody holds it
    const std::shared_ptr<const OpenSets> sets = taken.item->openSets;
    m_message.clear();
    bool success = ProcessDispatchItem(std::move(taken));
    if (sets && sets->count > 0) return;
    if (sets) success = sets->success;
    TraceLog("set and close status window");
    ReportDispatchFinished(status.window, m_message, success);
}
