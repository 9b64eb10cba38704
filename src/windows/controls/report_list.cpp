/*
 * Builds a table-like list on QTreeView: cells with text, icon and colours, a check mark and a
 * caller's number for each row, and sorting by a click on the header. ReportListModel holds
 * columns and rows, and CReportCtrl checks the numbers it is given, changes the model and has the
 * views told. Each row has one cell per column, and inserts on either side keep that so. Row
 * numbers shift with inserting, deleting and sorting, while selection and focus follow their rows
 * through Qt's persistent indexes. Row states are bits of a mask that the counting, searching,
 * changing and deleting methods match in the same way.
 */
#include "windows/controls/report_list.h"

#include <QAbstractTableModel>
#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <algorithm>

#include "platform/log_file.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/report_list_sort.h"

/// The rows behind the list.
class ReportListModel : public QAbstractTableModel {
public:
    struct Cell {
        QString text;
        // A number into images; -1 shows no icon.
        int image = -1;
        QRgb color = 0, background = 0;  // 0, fully transparent: the list's own colour
    };
    struct Row {
        // As many as there are columns; At and data index into it without asking its size.
        std::vector<Cell> cells;
        // Belongs to the caller; the model carries it along and never reads it.
        intptr_t data = 0;
        // Kept while the check boxes are hidden, so the marks are there again when they are shown.
        bool checked = false;
    };
    struct Column {
        QString title;
        Qt::Alignment alignment;
    };

    using QAbstractTableModel::QAbstractTableModel;
    // No row has children: a valid parent answers 0, which keeps the tree view flat.
    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(rows.size()); }
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(columns.size());
    }

    // Null for a row or column that doesn't exist. The pointer holds until rows or columns are
    // inserted, removed or sorted.
    Cell* At(int row, int column) {
        return HasRow(row) && HasColumn(column) ? &rows[size_t(row)].cells[size_t(column)] : nullptr;
    }
    bool HasRow(int row) const { return row >= 0 && row < rowCount(); }
    bool HasColumn(int column) const { return column >= 0 && column < columnCount(); }

    QVariant data(const QModelIndex& index, int role) const override {
        if (!index.isValid()) return {};
        const Row& row = rows[size_t(index.row())];
        const Cell& cell = row.cells[size_t(index.column())];
        switch (role) {
            case Qt::DisplayRole: return cell.text;
            case Qt::DecorationRole:
                // A cell may keep a number beyond the list, for instance after SetImageList got
                // fewer icons; it then shows none.
                return cell.image >= 0 && size_t(cell.image) < images.size() ? images[size_t(cell.image)] : QVariant();
            // An empty answer makes the view use its own colour. Black is stored as 0xFF000000,
            // not 0, so it counts as a colour.
            case Qt::ForegroundRole: return cell.color ? QColor(cell.color) : QVariant();
            case Qt::BackgroundRole: return cell.background ? QColor(cell.background) : QVariant();
            case Qt::TextAlignmentRole: return int(columns[size_t(index.column())].alignment | Qt::AlignVCenter);
            case Qt::CheckStateRole:
                return checkBoxes && index.column() == 0 ? (row.checked ? Qt::Checked : Qt::Unchecked) : QVariant();
            default: return {};
        }
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation != Qt::Horizontal || !HasColumn(section)) return {};
        // The tool tip gives the full title where the column is too narrow for it.
        if (role == Qt::DisplayRole || role == Qt::ToolTipRole) return columns[size_t(section)].title;
        if (role == Qt::TextAlignmentRole) return int(columns[size_t(section)].alignment | Qt::AlignVCenter);
        return {};
    }

    // Expects a place from 0 to rowCount() and a row that already has its cells;
    // InsertItemWithImage sees to both.
    void InsertRow(int at, Row row) {
        beginInsertRows({}, at, at);
        rows.insert(rows.begin() + at, std::move(row));
        endInsertRows();
    }
    void RemoveRow(int at) {
        beginRemoveRows({}, at, at);
        rows.erase(rows.begin() + at);
        endRemoveRows();
    }
    /// Rows are moved with all they hold; selection and focus go with them.
    void Arrange(const std::vector<int>& order) {
        // Must come before the persistent indexes are read: the selection model answers this
        // signal by saving the selection as such indexes, which then move with the rest.
        emit layoutAboutToBeChanged({}, VerticalSortHint);
        std::vector<Row> arranged;
        arranged.reserve(rows.size());
        // The reverse of order, from old row to new place. With order {2, 0, 1} old row 2 comes
        // first and placeOf is {1, 2, 0}, so an index on row 2 moves to row 0. The order has to
        // name each row exactly once, as rows are moved out of their old places.
        std::vector<int> placeOf(rows.size());
        for (size_t i = 0; i < order.size(); ++i) {
            arranged.push_back(std::move(rows[size_t(order[i])]));
            placeOf[size_t(order[i])] = int(i);
        }
        rows = std::move(arranged);
        const QModelIndexList from = persistentIndexList();
        QModelIndexList to;
        to.reserve(from.size());
        for (const QModelIndex& index : from) to << this->index(placeOf[size_t(index.row())], index.column());
        // Without this step selection and focus would stay at their row numbers and so land on
        // other rows.
        changePersistentIndexList(from, to);
        emit layoutChanged({}, VerticalSortHint);
    }
    void Changed(int row, int column) { emit dataChanged(index(row, column), index(row, column)); }
    void AllChanged() {
        // An empty table has no corner cells to name, so it sends nothing.
        if (!rows.empty() && !columns.empty()) emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    }
    template <class Change>
    void Reset(Change change) {
        // The caller's change runs between the begin and end calls, as Qt requires when the number
        // of rows or columns changes. The two column helpers below work the same way.
        beginResetModel();
        change();
        endResetModel();
    }
    template <class Change>
    void InsertColumnAt(int at, Change change) {
        beginInsertColumns({}, at, at);
        change();
        endInsertColumns();
    }
    template <class Change>
    void RemoveColumnAt(int at, Change change) {
        beginRemoveColumns({}, at, at);
        change();
        endRemoveColumns();
    }

    std::vector<Column> columns;
    std::vector<Row> rows;
    std::vector<QIcon> images;
    bool checkBoxes = false;
};

namespace {
// Full opacity is forced, so a valid colour never becomes 0; an invalid one does, and so gives the
// cell back the list's own colour.
QRgb Stored(const QColor& color) { return color.isValid() ? color.rgb() | 0xFF000000u : 0; }
}  // namespace

CReportCtrl::CReportCtrl(QWidget* parent) : QTreeView(parent), m_model(new ReportListModel(this)) {
    setModel(m_model);
    setRootIsDecorated(false);
    setItemsExpandable(false);
    // Lets the view measure one row for all of them, which keeps long lists quick; no row can be
    // taller than the others.
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectRows);
    setEditTriggers(NoEditTriggers);
    // A right click just sends customContextMenuRequested; the menu is up to the user of the list.
    setContextMenuPolicy(Qt::CustomContextMenu);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    header()->setSectionsClickable(true);
    header()->setStretchLastSection(false);
    header()->setSectionsMovable(false);
    header()->setMinimumSectionSize(16);
    header()->setHighlightSections(false);
    // A click on another column sorts it ascending, a click on the sorted one turns the direction:
    // ascending, descending, ascending.
    connect(header(), &QHeaderView::sectionClicked, this,
            [this](int column) { SortItems(column, column != m_sortColumn || !m_ascending); });
}

// Takes columns as "title,width,format" with semicolons between them: "Name,120;Size,80,2" makes
// Name 120 wide and left-aligned, Size 80 wide and right-aligned. A missing width is 100, and
// format 1 centres. Empty fields are dropped before counting, so in "Name,,2" the 2 is the width.
// A width that is no number reads as 0 and hides the column.
bool CReportCtrl::SetColumnHeader(const QString& columns) {
    // The rows go with the old columns, as their cells would no longer fit the new ones.
    m_model->Reset([this] {
        m_model->rows.clear();
        m_model->columns.clear();
    });
    for (const QString& piece : columns.split(';', Qt::SkipEmptyParts)) {
        const QStringList fields = piece.split(',', Qt::SkipEmptyParts);
        if (fields.isEmpty()) continue;
        const int width = fields.size() > 1 ? fields[1].trimmed().toInt() : 100;
        const int format = fields.size() > 2 ? fields[2].trimmed().toInt() : 0;
        InsertColumn(GetColumnCount(), fields[0],
                     format == 1 ? Qt::AlignHCenter : format == 2 ? Qt::AlignRight : Qt::AlignLeft, width);
    }
    return GetColumnCount() > 0;
}

int CReportCtrl::InsertColumn(int column, const QString& title, Qt::Alignment alignment, int width) {
    if (column < 0) return -1;
    // A place beyond the end means the end, so the number returned may differ from the one asked
    // for.
    column = std::min(column, GetColumnCount());
    m_model->InsertColumnAt(column, [&] {
        m_model->columns.insert(m_model->columns.begin() + column, {title, alignment});
        // Each row gets an empty cell at the same place; without it the later cells would stand
        // under the wrong titles.
        for (auto& row : m_model->rows) row.cells.insert(row.cells.begin() + column, ReportListModel::Cell());
    });
    // Hidden with 0; else its title can be read.
    if (width > 0) width = std::max(width, header()->sectionSizeHint(column));
    // The header knows the section only after the insertion, so the width comes last. A negative
    // width becomes 0 and hides the column.
    header()->resizeSection(column, std::clamp(width, 0, 10000));
    // The sorted column is pushed right by an insertion at or before it: sorted column 2 becomes 3
    // after an insertion at 1 or 2. The value -1, for none, stays.
    if (m_sortColumn >= column) ++m_sortColumn;
    return column;
}

bool CReportCtrl::DeleteColumn(int column) {
    if (!m_model->HasColumn(column)) return false;
    m_model->RemoveColumnAt(column, [&] {
        m_model->columns.erase(m_model->columns.begin() + column);
        for (auto& row : m_model->rows) row.cells.erase(row.cells.begin() + column);
    });
    if (m_sortColumn == column) m_sortColumn = -1;
    // With column 3 sorted, deleting column 1 makes it column 2. If the sorted column itself goes,
    // -1 is left and the next click on a header sorts ascending.
    if (m_sortColumn > column) --m_sortColumn;
    return true;
}

void CReportCtrl::DeleteAllColumns() {
    // Ends when there is no column 0 left to delete. The rows stay, without cells, and
    // InsertColumn gives them new ones.
    while (DeleteColumn(0)) {}
}

int CReportCtrl::GetColumnCount() const { return m_model->columnCount(); }

int CReportCtrl::InsertItem(int row, const QString& text) { return InsertItemWithImage(row, text, -1); }

int CReportCtrl::InsertItemWithImage(int row, const QString& text, int image) {
    // The text goes into cell 0, so a list without columns takes no rows.
    if (row < 0 || GetColumnCount() == 0) return -1;
    // A row number beyond the end appends, so a large number serves to add at the bottom.
    row = std::min(row, m_model->rowCount());
    ReportListModel::Row record;
    record.cells.resize(size_t(GetColumnCount()));
    record.cells[0].text = text;
    record.cells[0].image = image;
    m_model->InsertRow(row, std::move(record));
    return row;
}

bool CReportCtrl::DeleteItem(int row, bool selectNext) {
    if (!m_model->HasRow(row)) return false;
    // Done before the removal, while row + 1 is still the right number; the selection then moves
    // up with its row. Other selected rows stay selected, and after the last row nothing is
    // chosen.
    if (selectNext && m_model->HasRow(row + 1)) SelectItem(row + 1);
    m_model->RemoveRow(row);
    return true;
}

int CReportCtrl::DeleteAllItems(unsigned mask) {
    const int before = m_model->rowCount();
    // With kRowAll the other bits don't matter, and one reset replaces a signal for each row.
    if (mask & kRowAll) {
        m_model->Reset([this] { m_model->rows.clear(); });
        return before;
    }
    // The view is painted once at the end instead of after each row.
    setUpdatesEnabled(false);
    // Decided before the first one goes: the focus moves on with every deleted row.
    std::vector<int> doomed;
    for (int row = 0; row < before; ++row)
        if (Matches(row, mask)) doomed.push_back(row);
    // From the bottom up, so the numbers still to come stay right: of rows 1 and 4, removing 1
    // first would turn 4 into 3.
    for (auto row = doomed.rbegin(); row != doomed.rend(); ++row) m_model->RemoveRow(*row);
    setUpdatesEnabled(true);
    return int(doomed.size());
}

bool CReportCtrl::SetCellText(int row, int column, const QString& text) {
    auto* cell = m_model->At(row, column);
    if (!cell) return false;
    // The same text again is a success, but spares the views a signal.
    if (cell->text == text) return true;
    cell->text = text;
    m_model->Changed(row, column);
    return true;
}

QString CReportCtrl::GetCellText(int row, int column) const {
    const auto* cell = m_model->At(row, column);
    return cell ? cell->text : QString();
}

bool CReportCtrl::SetCellImage(int row, int column, int image) {
    auto* cell = m_model->At(row, column);
    if (!cell) return false;
    cell->image = image;
    m_model->Changed(row, column);
    return true;
}

bool CReportCtrl::SetItemTextAndColors(int row, int column, const QString& text, const QColor& textColor,
                                       const QColor& background, bool wholeRow) {
    if (!SetCellText(row, column, text)) return false;
    // -1 is no column, which Colour takes as the whole row.
    SetItemTextColor(row, wholeRow ? -1 : column, textColor);
    SetItemBkColor(row, wholeRow ? -1 : column, background);
    return true;
}

// A row or column that doesn't exist stands for all of them: row 3 with column -1 colours the
// whole row, row -1 with column 2 the whole column, and -1 for both the whole list. A row number
// that has become too large therefore colours every row.
void CReportCtrl::Colour(int row, int column, const QColor& color, bool text, bool redraw) {
    const bool oneRow = m_model->HasRow(row), oneColumn = m_model->HasColumn(column);
    for (int r = oneRow ? row : 0; r < (oneRow ? row + 1 : m_model->rowCount()); ++r)
        for (int c = oneColumn ? column : 0; c < (oneColumn ? column + 1 : GetColumnCount()); ++c)
            (text ? m_model->At(r, c)->color : m_model->At(r, c)->background) = Stored(color);
    // The cells are written without a signal, so one repaint shows them together. Without redraw
    // the new colours appear when the view next paints for another reason.
    if (redraw) viewport()->update();
}

void CReportCtrl::SetItemTextColor(int row, int column, const QColor& color, bool redraw) {
    Colour(row, column, color, true, redraw);
}
void CReportCtrl::SetItemBkColor(int row, int column, const QColor& color, bool redraw) {
    Colour(row, column, color, false, redraw);
}

// 0 also stands for a row that doesn't exist, so a caller who stores 0 can't tell the two apart.
intptr_t CReportCtrl::GetItemData(int row) const { return m_model->HasRow(row) ? m_model->rows[size_t(row)].data : 0; }
void CReportCtrl::SetItemData(int row, intptr_t data) {
    if (m_model->HasRow(row)) m_model->rows[size_t(row)].data = data;
}

std::vector<QIcon> CReportCtrl::SetImageList(std::vector<QIcon> images) {
    // The old icons go back to the caller. The numbers in the cells stay and now point into the
    // new list.
    std::swap(images, m_model->images);
    m_model->AllChanged();
    return images;
}

// An existing row gets one bit from each of the three pairs, such as kRowNotChecked, kRowSelected
// and kRowFocused; 0 means there is no such row.
unsigned CReportCtrl::GetItemStates(int row) const {
    if (!m_model->HasRow(row)) return 0;
    return (m_model->rows[size_t(row)].checked ? kRowChecked : kRowNotChecked) |
           (selectionModel()->isSelected(m_model->index(row, 0)) ? kRowSelected : kRowNotSelected) |
           (currentIndex().row() == row ? kRowFocused : kRowNotFocused);
}

bool CReportCtrl::Matches(int row, unsigned mask) const {
    // All bits of the mask must be set: kRowChecked with kRowSelected finds rows that are both.
    // Both bits of one pair match no row, and an empty mask matches none either.
    return mask != 0 && ((mask & kRowAll) || (GetItemStates(row) & mask) == mask);
}

int CReportCtrl::GetItemCount(unsigned mask) const {
    if (mask & kRowAll) return m_model->rowCount();
    int count = 0;
    for (int row = 0; row < m_model->rowCount(); ++row) count += Matches(row, mask);
    return count;
}

int CReportCtrl::GetNextItem(unsigned mask, int after) const {
    // The search begins behind the given row, so passing in the last result walks through the
    // matches until -1 comes back. Any negative number starts at the top.
    for (int row = std::max(after, -1) + 1; row < m_model->rowCount(); ++row)
        if (Matches(row, mask)) return row;
    return -1;
}

// Changes just the pairs named in the mask. If both bits of a pair are given, the negative one
// wins.
bool CReportCtrl::SetItemStates(int row, unsigned mask) {
    if (!m_model->HasRow(row)) return false;
    const QModelIndex index = m_model->index(row, 0);
    if (mask & (kRowSelected | kRowNotSelected))
        selectionModel()->select(index, (mask & kRowNotSelected ? QItemSelectionModel::Deselect
                                                                : QItemSelectionModel::Select) |
                                            QItemSelectionModel::Rows);
    if (mask & (kRowChecked | kRowNotChecked)) {
        m_model->rows[size_t(row)].checked = !(mask & kRowNotChecked);
        m_model->Changed(row, 0);
    }
    // NoUpdate moves the focus and leaves the selection as it is.
    if (mask & kRowFocused) selectionModel()->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    // Asked first, because clearing the current index would otherwise take the focus from another
    // row.
    if ((mask & kRowNotFocused) && currentIndex().row() == row)
        selectionModel()->setCurrentIndex({}, QItemSelectionModel::NoUpdate);
    return true;
}

int CReportCtrl::SetAllItemStates(unsigned match, unsigned mask) {
    // The matches are collected before anything changes: giving one row the focus takes it from
    // another, which could then match kRowNotFocused halfway through.
    std::vector<int> rows;
    for (int row = 0; row < m_model->rowCount(); ++row)
        if (Matches(row, match)) rows.push_back(row);
    // The selection changes once: row by row each step would look at all before it.
    constexpr unsigned kSelection = kRowSelected | kRowNotSelected;
    if (mask & kSelection) {
        QItemSelection selection;
        // Neighbouring rows are joined into one range: 2, 3, 4 and 7 give the ranges 2 to 4 and 7
        // to 7. Each range spans all columns, as whole rows are selected here.
        for (size_t first = 0, next; first < rows.size(); first = next) {
            for (next = first + 1; next < rows.size() && rows[next] == rows[next - 1] + 1;) ++next;
            selection.append({m_model->index(rows[first], 0), m_model->index(rows[next - 1], GetColumnCount() - 1)});
        }
        selectionModel()->select(selection,
                                 mask & kRowNotSelected ? QItemSelectionModel::Deselect : QItemSelectionModel::Select);
    }
    // Check marks and focus go row by row. There is one focus, so with kRowFocused the last
    // matching row ends up with it.
    if (const unsigned rest = mask & ~kSelection)
        for (const int row : rows) SetItemStates(row, rest);
    return int(rows.size());
}

// Adds the row to the selection; rows selected before stay so.
void CReportCtrl::SelectItem(int row) { SetItemStates(row, kRowSelected); }
int CReportCtrl::GetFirstSelectedItem() const { return GetNextItem(kRowSelected); }
void CReportCtrl::EnsureVisible(int row) {
    if (m_model->HasRow(row)) scrollTo(m_model->index(row, 0));
}

void CReportCtrl::SetCheckBoxes(bool show) {
    m_model->checkBoxes = show;
    m_model->AllChanged();
}

void CReportCtrl::SortItems(int column, bool ascending) {
    // A header that can't be clicked switches sorting off altogether, also for calls from the
    // program.
    if (!m_model->HasColumn(column) || !header()->sectionsClickable()) return;
    m_sortColumn = column;
    m_ascending = ascending;
    QStringList texts;
    texts.reserve(m_model->rowCount());
    // One text for each row in the present order, so the numbers SortedRows returns are row
    // numbers for Arrange.
    for (const auto& row : m_model->rows) texts << row.cells[size_t(column)].text;
    const CLogFile* log = ApplicationLog();
    // The log's date format goes along with the texts, with month first when there is no log. The
    // rows are put in order this once: a row inserted or a text changed later is not sorted in.
    m_model->Arrange(SortedRows(texts, ascending, log ? log->GetDateFormat() : "%m/%d/%y"));
    header()->setSortIndicatorShown(true);
    header()->setSortIndicator(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
    // Sent last, when the rows and the arrow in the header already show the new order.
    emit Sorted(column, ascending);
}

/// The check box takes the click: it never starts a selection of several rows or a drag.
bool CReportCtrl::ClickOnCheckBox(const QMouseEvent& event) {
    const QModelIndex index = indexAt(event.pos());
    if (!m_model->checkBoxes || !index.isValid() || index.column() != 0 || event.button() != Qt::LeftButton)
        return false;
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(index);
    // The style reserves room for the box only with this feature set; without it the rectangle
    // asked for next would not be where the box is drawn.
    option.features |= QStyleOptionViewItem::HasCheckIndicator;
    if (!style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, this).contains(event.pos()))
        return false;
    const int row = index.row();
    SetItemStates(row, m_model->rows[size_t(row)].checked ? kRowNotChecked : kRowChecked);
    // The base class doesn't see this click, so selection and focus are set here: the clicked row
    // becomes the only selected one.
    clearSelection();
    SetItemStates(row, kRowSelected | kRowFocused);
    // Comes after mark, selection and focus are set, so a listener reads the final state.
    emit CheckBoxChanged(row);
    return true;
}

void CReportCtrl::mousePressEvent(QMouseEvent* event) {
    if (!ClickOnCheckBox(*event)) QTreeView::mousePressEvent(event);
}
void CReportCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    // The second of two quick clicks arrives as a double click; handled like a press, it turns the
    // mark back instead of getting lost.
    if (!ClickOnCheckBox(*event)) QTreeView::mouseDoubleClickEvent(event);
}
void CReportCtrl::keyPressEvent(QKeyEvent* event) {
    // Space goes no further: the base class would change the selection with it.
    if (event->key() == Qt::Key_Space) return;
    QTreeView::keyPressEvent(event);
    // Comes after the base class has handled the key, so a focus moved by an arrow key is already
    // on its new row.
    ChooseMarkedRow(*this, *event);
}
