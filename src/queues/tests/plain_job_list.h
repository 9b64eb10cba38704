/*
 * Keeps the rows of a job list in a vector, in the order they were added, so that a
 * CQueueJobReader can be run and its rows looked at directly. Row numbers are indexes from 0 to
 * GetRowCount() - 1, and deleting a row moves those behind it down by one.
 */
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "queues/queue_job_reader.h"

/// A job list without a screen.
class PlainJobList : public IQueueJobList {
public:
    int GetRowCount() const override { return static_cast<int>(rows.size()); }
    const QueueJobRow& GetRow(int row) const override { return rows[static_cast<size_t>(row)]; }
    int AddRow(QueueJobRow row) override {
        rows.push_back(std::move(row));
        return GetRowCount() - 1;
    }
    void SetRow(int row, QueueJobRow content) override { rows[static_cast<size_t>(row)] = std::move(content); }
    void DeleteRow(int row) override { rows.erase(rows.begin() + row); }
    // Compares the whole path and gives the first match, or -1 if there is none.
    int FindRow(const std::string& path) const override {
        const auto found = std::ranges::find(rows, path, &QueueJobRow::path);
        return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
    }
    void ShowRow(int) override {}
    void SortAgain() override {}
    void Clear() override { rows.clear(); }

    std::vector<QueueJobRow> rows;
};
