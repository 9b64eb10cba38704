#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/dispatch_status.h"
#include "core/ftp_locations.h"
#include "dispatch/dispatch_info.h"
#include "dispatch/print_order.h"
#include "platform/threads.h"
#include "records/work_order.h"

class CClientDestManager;

/// How a work order leaves. Its callers write an order for a hot-folder queue right into the queue's folder.
enum WorkOrderDestination {
    kWorkOrderToPrinter = -1,
    kWorkOrderToFtpLocation = -2,
    kWorkOrderToClientDestination = -3,
    kWorkOrderToQueue = -4
};

/// What the program lends to a dispatcher.
struct WorkOrderServices {
    /// Hands the sets to the dispatch manager.
    std::function<void(std::vector<std::unique_ptr<CDispatchInfo>> items)> postBatch;
    const CFtpLocationList& ftpLocations;
    const CClientDestManager& clientDestinations;
    /// Shows the "Send Job to" sheet; false when the operator cancelled. On the dispatcher's thread.
    std::function<bool(SendToChoice& target)> askTarget;
};

/// Sends one work-order package: its sets to the dispatch manager, or all of it as an archive to an FTP or web server.
/// The latter waits for the end and stops when the event kWorkOrderCancelEvent is set.
class CWorkOrderDispatcher {
public:
    /// The queue and its device, when the order came through one, stay the caller's. The owner is told when the sets
    /// are printed.
    CWorkOrderDispatcher(const WorkOrderServices& services, std::string workOrderFile, DispatchStatus status = {},
                         const QueueOptions* queue = nullptr, const CDeviceInfo* device = nullptr,
                         WindowHandle owner = {});
    virtual ~CWorkOrderDispatcher();

    /// The index is the id of an FTP location or the place of a client destination. With the queue's settings nobody is
    /// asked. After a failure GetMessage tells why; it is empty when the operator cancelled.
    bool DispatchWorkOrder(int kind, int index, bool useQueueSettings);
    const std::string& GetMessage() const { return m_message; }

    /// A document that is printed first with every set; empty: none.
    std::string TransmittalPath;

    /// The transfers report here, too.
    void ReportStatus(const std::string& text) const;
    bool Cancelled() const;

private:
    bool Fail(const std::string& message);
    void ReportFinished(const std::string& text);
    bool SendToPrinter(bool useQueueSettings);
    std::unique_ptr<CDispatchInfo> MakeItem(const _tagMOSectionInfo& set, int copies, SendToChoice target,
                                            bool useQueueSettings);
    bool SendRemote(const _tagFTPLocation* location);
    bool SendByFtp(const std::string& archive, const _tagFTPLocation& location);
    bool SendByHttp(const std::string& archive, const std::string& url);

    const WorkOrderServices& m_services;
    std::string m_workOrderFile, m_message;
    DispatchStatus m_status;
    const QueueOptions* m_queue;
    const CDeviceInfo* m_device;
    WindowHandle m_owner;
    std::shared_ptr<WaitEvent> m_cancel;
    _tagWorkOrderData m_order;
};

inline constexpr char kWorkOrderCancelEvent[] = "_CancelFtpEvent";
