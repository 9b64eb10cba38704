/*
 * Sets up a flat list and sorts a range of its rows by the text of one column, carrying the
 * selection over.
 */
#include "windows/orderbridge/sort_list.h"

#include <algorithm>

CSortListCtrl::CSortListCtrl(const QStringList& columns) {
    setHeaderLabels(columns);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
}

bool CSortListCtrl::SortByColumnText(int column, bool ascending, int low, int high) {
    if (high == -1) high = topLevelItemCount() - 1;
    if (column < 0 || column >= columnCount() || low < 0 || low >= high || high >= topLevelItemCount()) return false;
    // Kept as an item, not as a row number, since taking the rows out drops the selection and
    // sorting moves them.
    QTreeWidgetItem* const selected = topLevelItem(GetSelectedRow());
    QList<QTreeWidgetItem*> rows = invisibleRootItem()->takeChildren();
    std::stable_sort(rows.begin() + low, rows.begin() + high + 1, [&](const auto* a, const auto* b) {
        // Descending swaps the operands instead of negating the result, so equal rows still count
        // as equal and keep their order.
        return ascending ? a->text(column) < b->text(column) : b->text(column) < a->text(column);
    });
    addTopLevelItems(rows);
    if (selected) setCurrentItem(selected);
    return true;
}

int CSortListCtrl::GetSelectedRow() const {
    const auto selected = selectedItems();
    return selected.isEmpty() ? -1 : indexOfTopLevelItem(selected.first());
}
