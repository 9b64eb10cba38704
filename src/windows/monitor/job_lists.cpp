/*
 * Shows the two job lists of the monitor, that of the queue and that of the printer, on a common
 * base that handles column widths, menus and the Enter key. The queue's list changes row by row:
 * each row carries a number, m_rows maps it to the content and m_words maps the path to it, so
 * sorting doesn't disturb the link. The three have to change together. The printer's list is
 * rebuilt from each report instead, and finds its selection again by number and name.
 */
#include "windows/monitor/job_lists.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QHelpEvent>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QToolTip>

#include "core/settings.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/monitor/device_texts.h"

namespace {

constexpr int kTextQueueColumns = 397, kTextPrinterColumns = 398;
constexpr int kPaintMilliseconds = 100;
constexpr QRgb kWhite = 0xFFFFFF;

bool HasFailed(const QueueJobRow& job) { return job.damaged || job.status == kJobError; }

/// The colours of the states are bright ones; as text on white some can't be read.
QColor TextColor(uint32_t color) {
    const QColor shown(color);
    // Weighted brightness from 0 to 1. Pure green gives 0.59 and is darkened, pure red with 0.3
    // and pure blue with 0.11 stay as they are.
    const double light = 0.3 * shown.redF() + 0.59 * shown.greenF() + 0.11 * shown.blueF();
    return light > 0.55 ? shown.darker(180) : shown;
}

/// Paths differ at their end.
class PathDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        option->textElideMode = Qt::ElideLeft;
    }
};

}  // namespace

JobList::JobList(int headerText, int widthSetting, const std::vector<int>& widths) : m_widthSetting(widthSetting) {
    std::vector<std::string> stored;
    SplitString(CSettingsManager().GetStringById(widthSetting), ",", stored);
    QString header = ResText(headerText);
    for (size_t i = 0; i < widths.size(); ++i) {
        const int place = static_cast<int>(header.indexOf("%d"));
        if (place < 0) break;
        // Each round replaces the first "%d" still left, so widths and columns pair up in order.
        // If the setting holds two numbers, the third column and those after it take their
        // defaults.
        header.replace(place, 2, QString::number(i < stored.size() ? ToInt(stored[i]) : widths[i]));
    }
    SetColumnHeader(header);
    setSelectionMode(SingleSelection);
    setContextMenuPolicy(Qt::DefaultContextMenu);
    connect(this, &QTreeView::doubleClicked, this, &JobList::Opened);
}

void JobList::SaveColumnWidths() const {
    std::string widths;
    for (int i = 0; i < GetColumnCount(); ++i) widths += (i > 0 ? "," : "") + std::to_string(columnWidth(i));
    CSettingsManager().SetStringById(m_widthSetting, widths);
}

void JobList::contextMenuEvent(QContextMenuEvent* event) {
    if (event->reason() == QContextMenuEvent::Keyboard) {
        if (GetFirstSelectedItem() < 0) return;
        // From the keyboard there is no mouse position to use, so the menu opens below the current
        // row. A list scrolled sideways can give a negative left edge, hence the max.
        const QRect row = visualRect(currentIndex());
        return emit MenuRequested(viewport()->mapToGlobal(QPoint(std::max(row.left(), 0) + 20, row.bottom())), -1);
    }
    // indexAt expects viewport coordinates. Below the last row there is no valid index and so no
    // menu.
    const QModelIndex index = indexAt(viewport()->mapFromGlobal(event->globalPos()));
    if (index.isValid()) emit MenuRequested(event->globalPos(), index.column());
}

void JobList::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        if (GetFirstSelectedItem() >= 0) emit Opened();
        // Enter isn't passed on to the base class, even when nothing is selected.
        return;
    }
    CReportCtrl::keyPressEvent(event);
}

QueueJobList::QueueJobList()
    : JobList(kTextQueueColumns, kSettingQueueColWidths,
              {166, 80, 45, 45, 80, 80, 100, 100, 100, 150, 150, 50, 20, 0, 0, 0}) {
    // Fill picks from these by index: the first three by the kind of job, 3 for a damaged one, 4
    // for one with a notice.
    SetImageList(
        {HouseIcon("job"), HouseIcon("work-order"), HouseIcon("job"), HouseIcon("error"), HouseIcon("warning")});
    m_painting.setSingleShot(true);
    connect(&m_painting, &QTimer::timeout, this, [this] { setUpdatesEnabled(true); });
    // The view doesn't take ownership of a delegate; the parent given here deletes it.
    setItemDelegateForColumn(kQueueFullPath, new PathDelegate(this));
}

void QueueJobList::PaintSoon() {
    // Later changes don't restart the timer. A steady stream of them is thus still painted about
    // every 100 ms, rather than put off until it ends.
    if (m_painting.isActive()) return;
    setUpdatesEnabled(false);
    m_painting.start(kPaintMilliseconds);
}

void QueueJobList::Fill(int row, const QueueJobRow& content) {
    PaintSoon();
    const QColor color = content.textColor ? TextColor(*content.textColor) : QColor();
    for (int column = 0; column < kQueueColumnCount; ++column)
        SetCellText(row, column, QString::fromStdString(content.cells[static_cast<size_t>(column)]));
    SetItemTextColor(row, -1, color);
    // Damage outranks a notice, and a notice outranks the kind.
    SetCellImage(row, 0, content.damaged ? 3 : content.hasNotice ? 4 : content.kind);
}

/// The reason's column is mostly closed or far to the right.
bool QueueJobList::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return JobList::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const QModelIndex index = indexAt(help->pos());
    // An empty text hides a tip that is still open from another row.
    QToolTip::showText(help->globalPos(), index.isValid() ? GetCellText(index.row(), kQueueReason) : QString(), this);
    return true;
}

int QueueJobList::AddRow(QueueJobRow row) {
    if (HasFailed(row)) emit JobFailed();
    const int at = InsertItem(GetItemCount(), {});
    // Numbers are never used twice, not even after Clear, so an old one can't lead to a newer job.
    SetItemData(at, ++m_lastRow);
    Fill(at, row);
    // Has to come before the next line, which moves the path out of the row.
    m_words[row.path] = m_lastRow;
    m_rows[m_lastRow] = std::move(row);
    return at;
}

void QueueJobList::SetRow(int row, QueueJobRow content) {
    Fill(row, content);
    const intptr_t word = GetItemData(row);
    // Compared with the old content, so a job that has already failed doesn't raise the signal
    // again at each update.
    if (HasFailed(content) && !HasFailed(m_rows[word])) emit JobFailed();
    // The old path goes first. The other way round, a row whose path hasn't changed would lose its
    // entry.
    m_words.erase(m_rows[word].path);
    m_words[content.path] = word;
    m_rows[word] = std::move(content);
}

void QueueJobList::ShowRow(int row) {
    if (GetFirstSelectedItem() >= 0) return;
    // The keys go on from this row, too.
    SetItemStates(row, kRowSelected | kRowFocused);
    EnsureVisible(row);
}

void QueueJobList::SortAgain() {
    // Without a sorted column, the first one is used, ascending.
    SortItems(std::max(GetSortedColumn(), 0), GetSortedColumn() < 0 || IsSortAscending());
    // The list jumps to its top only while the operator isn't working in it.
    if (!hasFocus()) EnsureVisible(0);
}

void QueueJobList::Clear() {
    DeleteAllItems();
    m_rows.clear();
    m_words.clear();
}

void QueueJobList::DeleteRow(int row) {
    PaintSoon();
    // The number is read while the row still exists, and the extracted content supplies the path
    // for m_words.
    const auto content = m_rows.extract(GetItemData(row));
    if (!content.empty()) m_words.erase(content.mapped().path);
    DeleteItem(row);
}

int QueueJobList::FindRow(const std::string& path) const {
    const auto word = m_words.find(path);
    if (word == m_words.end()) return -1;
    // The map gives the row's number, not its present place, which sorting and deleting change;
    // that has to be searched for.
    for (int row = GetRowCount() - 1; row >= 0; --row)
        if (GetItemData(row) == word->second) return row;
    return -1;
}

const QueueJobRow* QueueJobList::Selected() const {
    const int row = GetFirstSelectedItem();
    // Points into m_rows. It stays valid while rows are added or sorted, but not once its own row
    // is deleted or the list cleared.
    return row < 0 ? nullptr : &GetRow(row);
}

PrinterJobList::PrinterJobList()
    : JobList(kTextPrinterColumns, kSettingPrinterQueueColWidths, {80, 100, 100, 65, 135, 45, 65, 150, 150}) {}

void PrinterJobList::ShowJobs(const std::vector<_tagJobInfo>& jobs) {
    // The number alone may be the job's place in the list, or 0 for all.
    int selected = GetFirstSelectedItem();
    // Number, name and scroll position are read before the list is emptied, because the rows are
    // all that holds them.
    const intptr_t number = GetItemData(selected);
    const QString name = selected < 0 ? QString() : GetCellText(selected, kPrinterJobName);
    const int scrolled = verticalScrollBar()->value();
    DeleteAllItems();
    for (const _tagJobInfo& job : jobs) {
        const std::vector<std::string> cells = PrinterJobCells(job);
        const int row = InsertItem(GetItemCount(), {});
        for (size_t i = 0; i < cells.size(); ++i)
            SetCellText(row, static_cast<int>(i), QString::fromStdString(cells[i]));
        SetItemTextColor(row, -1, TextColor(GetJobStateColor(job.jobState)));
        SetItemBkColor(row, -1, QColor(kWhite));
        SetItemData(row, job.jobNumber);
        if (selected < 0 || number != job.jobNumber || name != GetCellText(row, kPrinterJobName)) continue;
        SelectItem(row);
        // Ends the search, so that of several jobs with the same number and name just the first is
        // selected.
        selected = -1;
    }
    // Comes last, as the scroll range depends on the rows and selecting one may scroll the list.
    verticalScrollBar()->setValue(scrolled);
}
