#pragma once

#include <QTreeWidget>

/// A report list that is sorted by character code, as the order service numbers its projects.
class CSortListCtrl : public QTreeWidget {
public:
    explicit CSortListCtrl(const QStringList& columns);
    /// The rows from low to high, -1 being the last. Equal rows keep their order. False for an unknown column and when
    /// there is nothing to sort.
    bool SortByColumnText(int column, bool ascending, int low, int high);
    /// -1 when there is none.
    int GetSelectedRow() const;
};
