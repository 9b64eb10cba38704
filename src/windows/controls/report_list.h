#pragma once

#include <QIcon>
#include <QTreeView>
#include <vector>

class ReportListModel;

/// Which rows are meant; several bits of one mask have to hold together.
enum ReportRowMask : unsigned {
    kRowAll = 1, kRowSelected = 2, kRowNotSelected = 4, kRowChecked = 8, kRowNotChecked = 16, kRowFocused = 32,
    kRowNotFocused = 64
};

/// The program's list for tables: a colour for each cell, a word of the owner's on each row, and sorting that knows
/// numbers, percentages and dates. Made for thousands of rows. An invalid colour is the list's own.
class CReportCtrl : public QTreeView {
    Q_OBJECT
public:
    explicit CReportCtrl(QWidget* parent = nullptr);

    /// "Name,180;Copies,50,2;Status": title, width (100), and 1 for centred or 2 for right-aligned. Empties the list.
    bool SetColumnHeader(const QString& columns);
    int InsertColumn(int column, const QString& title, Qt::Alignment alignment = Qt::AlignLeft, int width = 100);
    bool DeleteColumn(int column);
    void DeleteAllColumns();
    int GetColumnCount() const;

    /// The row's place, -1 when there is no column yet. A place beyond the end appends.
    int InsertItem(int row, const QString& text);
    int InsertItemWithImage(int row, const QString& text, int image);
    bool DeleteItem(int row, bool selectNext = false);
    /// How many rows went.
    int DeleteAllItems(unsigned mask = kRowAll);

    bool SetCellText(int row, int column, const QString& text);
    QString GetCellText(int row, int column) const;
    bool SetCellImage(int row, int column, int image);
    bool SetItemTextAndColors(int row, int column, const QString& text, const QColor& textColor,
                              const QColor& background, bool wholeRow);
    /// A row or column that doesn't exist, such as -1, means all of them.
    void SetItemTextColor(int row, int column, const QColor& color, bool redraw = true);
    void SetItemBkColor(int row, int column, const QColor& color, bool redraw = true);
    /// 0 for a row that doesn't exist.
    intptr_t GetItemData(int row) const;
    void SetItemData(int row, intptr_t data);
    /// Gives back the former pictures.
    std::vector<QIcon> SetImageList(std::vector<QIcon> images);

    int GetItemCount(unsigned mask = kRowAll) const;
    /// The first match after the given row, -1 when there is none.
    int GetNextItem(unsigned mask, int after = -1) const;
    /// The mask bits that hold for the row.
    unsigned GetItemStates(int row) const;
    /// Selects (kRowSelected), unchecks (kRowNotChecked) and so on.
    bool SetItemStates(int row, unsigned mask);
    int SetAllItemStates(unsigned match, unsigned mask);
    void SelectItem(int row);
    int GetFirstSelectedItem() const;
    void EnsureVisible(int row);
    void SetCheckBoxes(bool show);

    /// Does nothing for a column that doesn't exist or when the header can't be clicked.
    void SortItems(int column, bool ascending);
    /// -1 before the first sort.
    int GetSortedColumn() const { return m_sortColumn; }
    bool IsSortAscending() const { return m_ascending; }

signals:
    /// The operator clicked a check box; its row is now the only selected one.
    void CheckBoxChanged(int row);
    void Sorted(int column, bool ascending);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool ClickOnCheckBox(const QMouseEvent& event);
    void Colour(int row, int column, const QColor& color, bool text, bool redraw);
    bool Matches(int row, unsigned mask) const;

    ReportListModel* m_model;
    int m_sortColumn = -1;
    bool m_ascending = true;
};
