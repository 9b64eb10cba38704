#include "dispatch/dispatcher_thread.h"

#include "core/strings.h"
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
    for (const auto& item : m_taken) TellUnsent(*item);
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
    do {
        while (!m_taken.empty() && !stop.stop_requested()) {
            if (m_batchSize > 0) TraceLog("Dispatching Item (%zu)", m_batchSize - m_taken.size());
            auto item = std::move(m_taken.front());
            m_taken.pop_front();
            item->stop = stop;
            OnDispatchJob(std::move(item));
        }
    } while (TakePacket(stop));
}

bool CDispatcherThread::TakePacket(std::stop_token stop) {
    const auto entry = m_port.Take(stop);
    if (!entry) return false;
    for (auto& item : static_cast<ItemsPacket&>(*entry->packet).items) m_taken.push_back(std::move(item));
    m_batchSize = entry->key == DISPATCH_KEY_JOB ? 0 : m_taken.size();
    if (m_batchSize == 0)
        TraceLog("Dispatching Job Please Wait");
    else
        TraceLog("Dispatching Jobs, Please Wait (%zu)", m_taken.size());
    return true;
}

void CDispatcherThread::OnDispatchJob(std::unique_ptr<CDispatchInfo> item) {
    const DispatchStatus status = item->status;  // to the end: the window closes by itself when nobody holds it
    m_message.clear();
    const bool success = ProcessDispatchItem(std::move(item));
    TraceLog("set and close status window");
    ReportDispatchFinished(status.window, m_message, success);
}
