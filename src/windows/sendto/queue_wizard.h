#pragma once

#include <memory>

#include "queues/queue_info.h"

class QWidget;
struct ApplicationServices;

/// The wizard that makes or changes one hot-folder queue. It fills the record; the caller stores it with CreateQueue or
/// ModifyQueue.
class CQueueWizManager {
public:
    /// Null: a new queue in the default folder. A given record stays the caller's.
    explicit CQueueWizManager(ApplicationServices& services, CQueueInfo* queue = nullptr);
    virtual ~CQueueWizManager() = default;

    /// True when it ended with Finish. Once.
    bool RunWizard(QWidget* owner);
    CQueueInfo& Queue() { return *m_queue; }
    bool IsNew() const { return m_own != nullptr; }
    ApplicationServices& Services() { return m_services; }

private:
    ApplicationServices& m_services;
    std::unique_ptr<CQueueInfo> m_own;
    CQueueInfo* m_queue;
};

/// To be asked before a queue is monitored or changed: true when it has no password or the operator knows it.
bool VerifyQueuePassword(const CQueueInfo& queue, QWidget* owner);
