#pragma once

#include <QTableView>

#include "windows/viewers/pen_set_model.h"

class QComboBox;

/// The table in which pens are edited: lists, spin boxes and colours in the cells.
class CPenSetBaseCtrl : public QTableView {
    Q_OBJECT
public:
    explicit CPenSetBaseCtrl(QWidget* parent = nullptr);

    CPenSetModel& Pens() { return *m_pens; }
    /// Takes what is typed into a cell at this moment.
    void EndEditing();
    using QTableView::edit;

signals:
    /// The operator asks for the options of the whole set.
    void PenControlAsked();

protected:
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void OpenList(QComboBox& list);
    void PickColour(const QModelIndex& cell);
    void AddUnits(QMenu& menu);

    CPenSetModel* m_pens;
};
