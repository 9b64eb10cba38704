#pragma once

#include <QTimer>
#include <unordered_map>

#include "devices/device_interface.h"
#include "queues/queue_job_reader.h"
#include "windows/controls/report_list.h"

/// A list of jobs, one of which may be selected. Its column widths are kept in a setting.
class JobList : public CReportCtrl {
    Q_OBJECT
public:
    /// The header text has a "%d" for each width.
    JobList(int headerText, int widthSetting, const std::vector<int>& widths);
    void SaveColumnWidths() const;

signals:
    /// The column under the mouse; -1 from the keyboard, which means the whole row.
    void MenuRequested(const QPoint& place, int column);
    /// Double click or Enter.
    void Opened();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    const int m_widthSetting;
};

/// The jobs of the monitored queue.
class QueueJobList : public JobList, public IQueueJobList {
    Q_OBJECT
public:
    QueueJobList();

    int GetRowCount() const override { return GetItemCount(); }
    const QueueJobRow& GetRow(int row) const override { return m_rows.at(GetItemData(row)); }
    int AddRow(QueueJobRow row) override;
    void SetRow(int row, QueueJobRow content) override;
    /// What the operator has selected stays selected: his next command must not meet another job.
    void ShowRow(int row) override;
    void SortAgain() override;
    void Clear() override;

    void DeleteRow(int row) override;
    int FindRow(const std::string& path) const override;
    /// Null without a selection.
    const QueueJobRow* Selected() const;

signals:
    void JobFailed();

protected:
    bool viewportEvent(QEvent* event) override;

private:
    void Fill(int row, const QueueJobRow& content);
    void PaintSoon();
    std::unordered_map<intptr_t, QueueJobRow> m_rows;  // by the word on each row
    std::unordered_map<std::string, intptr_t> m_words;  // by path
    intptr_t m_lastRow = 0;
    QTimer m_painting;  // many changes a second are painted once
};

/// The jobs that the connected printer holds.
class PrinterJobList : public JobList {
public:
    PrinterJobList();
    void ShowJobs(const std::vector<_tagJobInfo>& jobs);
};
