#pragma once

#include <QAbstractTableModel>
#include <QColor>

#include "drawing/pen_set.h"

/// The pens of a pen set as a table. It shows the record itself: what nobody edits stays as it is, whatever unit the
/// widths are shown in.
class CPenSetModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Column { kPen, kGreyIndex, kPattern, kEndCap, kWidth, kEffect, kLineStyle, kJoin, kColour, kColumnCount };

    explicit CPenSetModel(QObject* parent = nullptr);

    const _tagStructPenSet& PenSet() const { return m_penSet; }
    void SetPenSet(const _tagStructPenSet& penSet);
    /// As it is to be saved: all 256 pens count.
    _tagStructPenSet PenSetToSave() const;

    /// For showing and for widths that are typed.
    void SetWidthUnit(int unit);
    int WidthUnit() const { return m_unit; }

    /// The names to choose from; empty for columns without a list.
    static QStringList Choices(int column);
    static int ColumnWidth(int column);
    bool AreAllDrawn() const;
    void SetAllDrawn(bool drawn);
    /// Gives the cell's value to all pens from the first row on.
    void CopyCell(const QModelIndex& cell, int firstRow);

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : _tagStructPenSet::kPens;
    }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : kColumnCount; }
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

signals:
    /// The operator changed a pen.
    void Edited();

private:
    void ShowChange(int firstRow, int lastRow);

    _tagStructPenSet m_penSet;
    int m_unit;
};

QColor ToQColor(uint32_t colour);
uint32_t ToColourRef(const QColor& colour);
