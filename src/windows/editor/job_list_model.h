#pragma once

#include <QAbstractItemModel>
#include <QFont>
#include <QIcon>
#include <map>
#include <string>

#include "windows/editor/job_model.h"

/// The rows of a JobModel for Qt's views. Texts are made when they are shown. Indexes stay harmless while the job
/// changes.
class JobListModel : public QAbstractItemModel {
    Q_OBJECT
public:
    JobListModel(JobModel& job, QObject* parent);

    JobRowId RowOf(const QModelIndex& index) const;
    QModelIndex IndexOf(JobRowId row, int column = 0) const;

    void BeginInsert(JobRowPlace place);
    void EndInsert() { endInsertRows(); }
    void Reset();
    /// The units, and which files can be read.
    void ReadSurroundings();
    /// Files that rows show as missing.
    std::vector<std::string> MissingFiles() const;
    void RowsChanged(const std::vector<JobRowId>& rows);

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    /// Changes nothing: it reports what was typed.
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

signals:
    void CellTyped(quint64 row, int column, const QString& text);

private:
    /// A drawing, pen set or fold preset that can't be read is marked.
    bool IsReadable(const std::string& path) const;

    JobModel& m_job;
    QFont m_disabledFont;
    int m_units = 0;
    mutable std::map<int, QIcon> m_icons;              // by file type
    mutable std::map<std::string, bool> m_readable;    // forgotten when rows change
};
