#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"
#include "records/job_tree.h"

/// Columns of the job list, in the order of its header text.
enum QueueJobColumn {
    kQueueDueDate, kQueueStatus, kQueueSets, kQueueSheets, kQueueCompany, kQueueJobNumber, kQueueProject, kQueueJobName,
    kQueueSender, kQueueReceivedDate, kQueueLastPrinted, kQueueFullPath, kQueuePrinted, kQueueKind, kQueueSchedule,
    kQueueReason, kQueueColumnCount
};
enum QueueJobKind { kQueueJobTicket = 0, kQueueWorkOrder = 1, kQueueKestrinJob = 2 };

/// One job of a queue as the operator sees it.
struct QueueJobRow {
    std::string path;
    int status = kJobPending;  // JobStatus
    QueueJobKind kind = kQueueJobTicket;
    std::array<std::string, kQueueColumnCount> cells;
    bool damaged = false;      // can't be read; the reason is in its cell
    std::optional<uint32_t> textColor;  // 0xRRGGBB; none: the list's own
    bool hasNotice = false;             // the reason tells why it failed, or what is missing although it was printed
};

/// The list on the screen. It keeps the rows, sorts them as the operator likes and counts them from 0.
class IQueueJobList {
public:
    virtual ~IQueueJobList() = default;
    virtual int GetRowCount() const = 0;
    virtual const QueueJobRow& GetRow(int row) const = 0;
    /// Appends; gives its place.
    virtual int AddRow(QueueJobRow row) = 0;
    virtual void SetRow(int row, QueueJobRow content) = 0;
    virtual void DeleteRow(int row) = 0;
    /// -1 when it isn't shown.
    virtual int FindRow(const std::string& path) const = 0;
    virtual void ShowRow(int row) = 0;  // select and scroll to it
    virtual void SortAgain() = 0;       // as last sorted, by the first column when never; then scroll to the first row
    virtual void Clear() = 0;
};

/// Fills the job list of one monitored queue. On the UI thread.
class CQueueJobReader {
public:
    /// The list stays the caller's.
    CQueueJobReader(const std::string& queueFile, IQueueJobList& list);
    virtual ~CQueueJobReader() = default;

    /// Reads the queue anew. Packages that wait there are unpacked first, unless the queue's watch does it.
    enum class Packages { Unpack, LeaveToWatch };
    Status Refresh(Packages packages = Packages::Unpack);
    /// Row -1 appends (or updates the row that shows the path already); else the row is read again by its own path.
    bool AddJob(const std::string& path, int row, bool sortAgain);
    /// The same with a row that was read before.
    void ShowJob(QueueJobRow content);
    void ClearList() { m_list.Clear(); }

private:
    std::string m_folder;
    IQueueJobList& m_list;
};

/// The whole job ticket. One of the older version is refused: converting it asks the operator, which a list must not.
Status ReadTicket(const std::string& path, CJobDef& job);

/// Nothing for what is no job, for packages, and for a work order without a set. A job that can't be read is a row with
/// status "Error" and the reason.
std::optional<QueueJobRow> ReadQueueJob(const std::string& path);
/// A row with status "Error" and the reason, for what isn't even a job yet.
QueueJobRow FailedRow(const std::string& path, const std::string& reason);
void SetRowStatus(QueueJobRow& row, int status);
