#include "dispatch/dispatch_manager.h"

#include <chrono>
#include <thread>

#include "core/tracking_clients.h"
#include "dispatch/dispatcher_thread.h"
#include "platform/log_file.h"

namespace {

/// A plug-in that still works on a job after this time is left loaded.
constexpr std::chrono::seconds kPatience(10);

void RovadOvuziingNotificationThreadMain(const std::string& text, CControllerManager* clients) {
    if (text.empty()) return TraceLog("Invalid tracking data");
    if (!clients) return TraceLog("Invalid Controller manager");
    try {
        clients->NotifyPrintJob(text);
        TraceLog("data sent to tracking client");
    } catch (...) {
        TraceLog("Exception occured in RovadOvuziingNotificationThreadMain");
    }
}

}  // namespace

CDispatchManager::CDispatchManager(DispatchSteps steps)
    : m_thread(std::make_unique<CDispatcherThread>(
          std::move(steps), [this](const std::string& record) { NotifyTrackingClients(record); })) {}

CDispatchManager::~CDispatchManager() { Stop(); }

void CDispatchManager::SetTrackingEnabled(int value) { m_trackingEnabled = value == 1; }

bool CDispatchManager::Start(const StartTexts& texts) {
    for (const auto member : {&StartTexts::trackingFolder, &StartTexts::applicationName, &StartTexts::version,
                              &StartTexts::trackingFiles})
        if ((m_texts.*member).empty()) m_texts.*member = texts.*member;
    m_thread->Stop();
    if (m_trackingEnabled) LoadTrackingClients();
    m_thread->Start(m_trackingEnabled);
    return true;
}

bool CDispatchManager::Stop() {
    m_thread->Stop();
    UnloadTrackingClients();
    return true;
}

void CDispatchManager::PostJob(std::unique_ptr<CDispatchInfo> item) {
    std::vector<std::unique_ptr<CDispatchInfo>> items;
    items.push_back(std::move(item));
    Post(DISPATCH_KEY_JOB, std::move(items));
}

void CDispatchManager::PostBatch(std::vector<std::unique_ptr<CDispatchInfo>> items) {
    Post(DISPATCH_KEY_BATCH, std::move(items));
}

void CDispatchManager::Post(int key, std::vector<std::unique_ptr<CDispatchInfo>> items) {
    m_thread->Post(key, std::move(items));
    if (!m_thread->IsStopped()) return;
    if (m_trackingEnabled) LoadTrackingClients();
    m_thread->Start(m_trackingEnabled);
}

bool CDispatchManager::LoadTrackingClients() {
    UnloadTrackingClients();
    auto clients = std::make_shared<CControllerManager>(m_texts.trackingFolder, m_texts.applicationName,
                                                        m_texts.version, m_texts.trackingFiles);
    const bool loaded = clients->LoadClients();
    std::lock_guard lock(m_clientsMutex);
    m_clients = std::move(clients);
    return loaded;
}

bool CDispatchManager::UnloadTrackingClients() {
    std::shared_ptr<CControllerManager> clients;
    {
        std::lock_guard lock(m_clientsMutex);
        clients.swap(m_clients);
    }
    if (!clients) return false;
    {
        std::unique_lock lock(m_notifiers->mutex);
        m_notifiers->ended.wait_for(lock, kPatience, [this] { return m_notifiers->running == 0; });
    }
    clients->UnloadClients();
    return true;
}

std::shared_ptr<CControllerManager> CDispatchManager::Clients() {
    std::lock_guard lock(m_clientsMutex);
    return m_clients;
}

bool CDispatchManager::HasTrackingClients() {
    const auto clients = Clients();
    return clients && !clients->ListClients().empty();
}

bool CDispatchManager::ChangeTrackingOptions() {
    const auto clients = Clients();
    return clients && clients->ChangeOptions();
}

bool CDispatchManager::NotifyTrackingClients(const std::string& text) {
    if (!m_trackingEnabled) return true;
    TraceLog("starting track notifier");
    std::lock_guard lock(m_clientsMutex);
    {
        std::lock_guard notifiers(m_notifiers->mutex);
        ++m_notifiers->running;
    }
    auto notify = [text, clients = m_clients, notifiers = m_notifiers]() mutable {
        RovadOvuziingNotificationThreadMain(text, clients.get());
        clients.reset();
        std::lock_guard lock(notifiers->mutex);
        --notifiers->running;
        notifiers->ended.notify_all();
    };
    try {
        std::thread(notify).detach();
    } catch (const std::system_error&) {
        notify();
    }
    return true;
}
