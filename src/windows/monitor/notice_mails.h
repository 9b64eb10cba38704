#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "platform/messages.h"
#include "queues/background_work.h"

class CQueueInfo;

/// Mails about the jobs of a queue, sent in the background. Without a mail server in the settings there are none, which
/// is told once when the queue asks for them.
class NoticeMails {
public:
    /// The window gets WM_QUEUE_NEWS for each mail that could not be sent.
    explicit NoticeMails(WindowHandle monitor = {}) : m_monitor(monitor) {}
    /// To the address of the queue, when it asks for it.
    void JobArrived(const CQueueInfo& queue, const std::string& path);
    /// To the customer of a work order.
    void OrderReceived(const std::string& orderNumber, const std::string& address);
    /// Whether a job became files; nothing for an address that is none.
    void JobWritten(const CQueueInfo& queue, const std::string& path, const std::string& address, bool success);

private:
    void Send(const std::string& from, const std::string& to, const std::string& subject, const std::string& body);
    const WindowHandle m_monitor;
    bool m_isServerMissing = false;  // as it was told
    const std::shared_ptr<std::atomic<int>> m_waiting = std::make_shared<std::atomic<int>>(0);
    BackgroundWork m_work;
};
