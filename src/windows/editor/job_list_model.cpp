/*
 * Presents the files and overlays of a JobModel to Qt's item views as a tree of two levels. The
 * rows are not copied: an index is turned into a row id and the record is read from the job at the
 * moment a view asks. Stored here are things that are costly to find out at each drawing, such as
 * icons and which files can be read. The job's events have to be passed on: BeginInsert and
 * EndInsert around an insertion, Reset after larger changes, RowsChanged after edits. Typed text
 * leaves through CellTyped.
 */
#include "windows/editor/job_list_model.h"

#include <unistd.h>

#include <QApplication>
#include <QColor>

#include "core/settings.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_icons.h"
#include "windows/editor/row_texts.h"

JobListModel::JobListModel(JobModel& job, QObject* parent)
    : QAbstractItemModel(parent), m_job(job), m_disabledFont(QApplication::font("QTreeView")) {
    m_disabledFont.setStrikeOut(true);
}

// An index of an overlay holds the id of its file, that of a file 0: so it stays right when files move.

JobRowId JobListModel::RowOf(const QModelIndex& index) const {
    if (!index.isValid()) return kNoRow;
    // A file's index therefore means whichever file stands at that row now, while an overlay's
    // file is found by its id. When that file is gone, PlaceOf gives file -1 and At answers
    // kNoRow.
    if (index.internalId() == 0) return m_job.FileAt(index.row());
    return m_job.At({m_job.PlaceOf(index.internalId()).file, index.row()});
}

QModelIndex JobListModel::IndexOf(JobRowId row, int column) const {
    const JobRowPlace place = m_job.PlaceOf(row);
    if (place.file < 0) return {};
    return place.overlay < 0 ? createIndex(place.file, column, quintptr{0})
                             : createIndex(place.overlay, column, quintptr{m_job.ParentOf(row)});
}

QModelIndex JobListModel::index(int row, int column, const QModelIndex& parent) const {
    // rowCount is 0 below an overlay, so past this test a valid parent is a file, and its id can
    // go into the new index.
    if (row < 0 || column < 0 || column >= kJobColumnCount || row >= rowCount(parent)) return {};
    return createIndex(row, column, parent.isValid() ? quintptr{RowOf(parent)} : quintptr{0});
}

QModelIndex JobListModel::parent(const QModelIndex& index) const {
    // IndexOf uses column 0 here, the one column whose indexes have children in rowCount.
    return index.isValid() && index.internalId() != 0 ? IndexOf(index.internalId()) : QModelIndex();
}

int JobListModel::rowCount(const QModelIndex& parent) const {
    if (!parent.isValid()) return m_job.FileCount();
    if (parent.column() != 0 || parent.internalId() != 0) return 0;
    const CJobFileDef* file = m_job.Find(RowOf(parent));
    return file ? static_cast<int>(file->overlays.size()) : 0;
}

int JobListModel::columnCount(const QModelIndex&) const { return kJobColumnCount; }

void JobListModel::BeginInsert(JobRowPlace place) {
    // Qt wants the first and the last new row, so a single row is named twice. This has to run
    // before the job's list grows.
    if (place.overlay < 0) beginInsertRows({}, place.file, place.file);
    else beginInsertRows(index(place.file, 0), place.overlay, place.overlay);
}

void JobListModel::ReadSurroundings() {
    // With the map empty, IsReadable asks the file system again at the next use of a path.
    m_readable.clear();
    m_units = CSettingsManager().GetUnits();
}

std::vector<std::string> JobListModel::MissingFiles() const {
    std::vector<std::string> missing;
    // The map holds just the paths that data had to colour since ReadSurroundings last emptied it;
    // rows that no view has asked about add nothing.
    for (const auto& [path, readable] : m_readable)
        if (!readable) missing.push_back(path);
    return missing;
}

void JobListModel::Reset() {
    // Comes first because views read the rows anew once the reset ends.
    ReadSurroundings();
    beginResetModel();
    endResetModel();
}

void JobListModel::RowsChanged(const std::vector<JobRowId>& rows) {
    ReadSurroundings();
    if (rows.size() == 1) {
        emit dataChanged(IndexOf(rows[0], 0), IndexOf(rows[0], kJobColumnCount - 1));
    } else if (m_job.FileCount() > 0) {
        // One signal for all: the view then draws what it shows once.
        emit dataChanged(index(0, 0), index(m_job.FileCount() - 1, kJobColumnCount - 1));
    }
}

bool JobListModel::IsReadable(const std::string& path) const {
    const auto known = m_readable.find(path);
    if (known != m_readable.end()) return known->second;
    // Drawing asks for the same path again and again; storing the answer spares a file system call
    // each time.
    return m_readable[path] = access(path.c_str(), R_OK) == 0;
}

QVariant JobListModel::data(const QModelIndex& index, int role) const {
    const JobRowId row = RowOf(index);
    const _tagJobFileInfo* record = m_job.Record(row);
    if (!record) return {};
    const int column = index.column();
    const bool isOverlay = index.internalId() != 0;
    switch (role) {
        case Qt::DisplayRole: return QString::fromStdString(GetRowText(*record, isOverlay, column, m_units));
        case Qt::EditRole:
            // Typing starts from the bare name or the plain number of copies; in other columns it
            // starts from the text shown.
            return column == kColumnDocument ? QString::fromStdString(ReadField(record->name))
                   : column == kColumnCopies ? QString::number(record->copies)
                                             : data(index, Qt::DisplayRole);
        case Qt::ToolTipRole: {
            if (column == kColumnDocument) {
                const std::string problem = ReadingProblem(*record);
                return QString::fromStdString(GetFilePath(*record) + (problem.empty() ? "" : "\n(" + problem + ")"));
            }
            const std::string path = GetRowFile(*record, column);
            return path.empty() ? QVariant() : QString::fromStdString(path);
        }
        case Qt::DecorationRole: {
            if (column != kColumnDocument) return {};
            const auto known = m_icons.find(record->fileType);
            return known != m_icons.end() ? known->second
                                          : m_icons[record->fileType] = FileTypeIcon(record->fileType);
        }
        case Qt::CheckStateRole:
            // The box only mirrors the record: setData refuses every role but EditRole.
            return column == kColumnDocument ? QVariant(record->enabled ? Qt::Checked : Qt::Unchecked) : QVariant();
        case Qt::FontRole: return record->enabled ? QVariant() : m_disabledFont;
        case Qt::ForegroundRole: {
            const std::string file = column == kColumnDocument ? GetFilePath(*record) : GetRowFile(*record, column);
            // Red is decided before grey, so a disabled row with an unreadable file stays red.
            // darker(115) divides the brightness by 1.15, from 255 to about 221.
            if ((column == kColumnMedia && !isOverlay && record->colorMode == kJobColorColor) ||
                (!file.empty() && !IsReadable(file)))
                return QColor(Qt::red).darker(115);
            return record->enabled ? QVariant() : QColor(128, 128, 128);
        }
        default: return {};
    }
}

QVariant JobListModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || section < 0 || section >= kJobColumnCount) return {};
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole) return ResText(GetJobColumn(section).title);
    if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
    return {};
}

Qt::ItemFlags JobListModel::flags(const QModelIndex& index) const {
    // The invalid index stands for the space outside the rows, where drops are accepted too.
    if (!index.isValid()) return Qt::ItemIsDropEnabled;
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemIsDropEnabled;
    const bool hasValue = index.column() != kColumnCopies || index.internalId() == 0;  // overlays have no copies
    if (hasValue && IsEditableColumn(index.column())) flags |= Qt::ItemIsEditable;
    return flags;
}

bool JobListModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    if (role != Qt::EditRole || RowOf(index) == kNoRow) return false;
    // The record is still the old one when this returns true; the view hears of a new value
    // through RowsChanged.
    emit CellTyped(RowOf(index), index.column(), value.toString());
    return true;
}
