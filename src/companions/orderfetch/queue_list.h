#pragma once

#include <QListView>

#include "orderfetch/package.h"

class QueueModel;

/// The documents of the queue, each with the picture of its state. Rows are places in the package.
class CDnldList : public QListView {
    Q_OBJECT

public:
    explicit CDnldList(CFolderPackage& package, QWidget* parent = nullptr);

    std::vector<int> SelectedRows() const;  // in order
    QueueSelection Selection() const;

    /// After the package took new documents.
    void Refill();
    /// After states changed.
    void Redraw();
    /// Scrolls just far enough, unless the operator holds the list with the mouse.
    void ShowRow(int row);
    // These change the package too.
    void MoveSelection(int place);
    void RemoveSelected();

private:
    QueueModel* m_model;
};
