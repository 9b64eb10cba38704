/*
 * Shows the package's documents as a list and keeps view and package in step. QueueModel reads
 * straight from the package and wraps each move or removal in the calls that Qt's views need,
 * while CDnldList turns the selection into row numbers and back. Documents added to the package
 * show only after Refill, because the model reports its own row count until then.
 */
#include "companions/orderfetch/queue_list.h"

#include <QAbstractListModel>
#include <QGuiApplication>
#include <algorithm>

#include "windows/controls/house_style.h"

// A flat model without a copy of the documents. Whoever changes their number or order must go
// through it, or the view's rows no longer match.
class QueueModel : public QAbstractListModel {
public:
    QueueModel(CFolderPackage& package, QObject* parent)
        : QAbstractListModel(parent), m_package(package), m_rows(package.Count()) {}

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_rows; }
    QVariant data(const QModelIndex& index, int role) const override {
        // Indexed by the document's state, so the pictures must stand in the order of the state
        // values.
        static constexpr const char* kIcons[] = {"file", "file", "copy", "download", "error", "done"};
        const CDnldDoc& document = *m_package.Documents()[index.row()];
        switch (role) {
            // Line breaks and runs of blanks would spoil rows of uniform height.
            case Qt::DisplayRole: return QString::fromStdString(document.GetDisplayName()).simplified();
            case Qt::DecorationRole: return HouseIcon(kIcons[document.state]);
            case Qt::ToolTipRole: {
                const QString state = document.GetStateText(), error = QString::fromStdString(document.errorText);
                return document.state == kDocumentFailed ? state + "\n" + error : state;
            }
            default: return {};
        }
    }

    void Refill() {
        beginResetModel();
        m_rows = m_package.Count();
        endResetModel();
    }
    // The target is the row before which the block lands, counted before the move. Qt refuses a
    // target within or right behind the block, and then the package stays untouched as well.
    void Move(int first, int last, int to) {
        if (!beginMoveRows({}, first, last, {}, to)) return;
        m_package.Move(first, last, to);
        endMoveRows();
    }
    // The package changes between the two calls, so the view learns of the rows before they go and
    // the count is right when it looks again.
    void Remove(int first, int last) {
        beginRemoveRows({}, first, last);
        m_package.Remove(first, last);
        m_rows = m_package.Count();
        endRemoveRows();
    }

private:
    CFolderPackage& m_package;
    int m_rows;  // the package grows before the list is told
};

CDnldList::CDnldList(CFolderPackage& package, QWidget* parent)
    : QListView(parent), m_model(new QueueModel(package, this)) {
    setModel(m_model);
    setSelectionMode(ExtendedSelection);
    setUniformItemSizes(true);
    setTextElideMode(Qt::ElideMiddle);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setIconSize({16, 16});
    setEditTriggers(NoEditTriggers);
}

// Qt gives selected rows in no promised order, while the callers rely on ascending ones.
std::vector<int> CDnldList::SelectedRows() const {
    std::vector<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows()) rows.push_back(index.row());
    std::ranges::sort(rows);
    return rows;
}

QueueSelection CDnldList::Selection() const {
    const std::vector<int> rows = SelectedRows();
    return rows.empty() ? QueueSelection{} : QueueSelection{static_cast<int>(rows.size()), rows.front(), rows.back()};
}

// A model reset clears the selection, so it is noted before and set again by row number.
void CDnldList::Refill() {
    const std::vector<int> rows = SelectedRows();  // new documents come at the end
    m_model->Refill();
    for (const int row : rows) selectionModel()->select(m_model->index(row), QItemSelectionModel::Select);
}

void CDnldList::Redraw() { viewport()->update(); }

void CDnldList::ShowRow(int row) {
    const bool held = (QGuiApplication::mouseButtons() & Qt::LeftButton) && underMouse();
    if (!held) scrollTo(m_model->index(row), EnsureVisible);
}

// The place is where the first selected row shall stand afterwards; a negative one moves nothing.
// The selection must be one unbroken run. Rows 2 and 3 with place 3 give the target 5, counted
// before the move: old row 4 slips up to 2, and the block stands at 3 and 4.
void CDnldList::MoveSelection(int place) {
    const QueueSelection selection = Selection();
    if (place >= 0)
        m_model->Move(selection.first, selection.last, place > selection.first ? place + selection.count : place);
    // The first row comes last, so that it is the one in view if the block is taller than the
    // list.
    for (const int row : {Selection().last, Selection().first}) scrollTo(m_model->index(row), EnsureVisible);
}

// Removes whole runs from the end, so the numbers of the rows above stay valid. Of rows 1, 2 and
// 5, row 5 goes first, then 1 to 2 in one step.
void CDnldList::RemoveSelected() {
    const std::vector<int> rows = SelectedRows();
    for (size_t end = rows.size(); end > 0;) {
        size_t start = end - 1;
        while (start > 0 && rows[start - 1] + 1 == rows[start]) --start;
        m_model->Remove(rows[start], rows[end - 1]);
        end = start;
    }
}
