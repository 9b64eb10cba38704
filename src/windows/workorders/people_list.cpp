/*
 * Fills and steers the list in which people are shown and picked. Show in the header drives it:
 * BeginFilling empties the list with painting off, AddPerson appends the rows, and EndFilling
 * widens columns, sorts again and turns painting back on. Each row keeps the address of its person
 * as item data, so a person can be found again wherever sorting has put the row.
 */
#include "windows/workorders/people_list.h"

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/property_sheet.h"

namespace {

constexpr int kWidestColumn = 200;  // that widens by itself

// Each cell draws only its bottom and right edge, so neighbours don't double a line; the larger
// size hint leaves room around the text.
class GridLines : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(8, 6);
    }
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        painter->save();
        painter->setPen(option.palette.color(QPalette::Midlight));
        painter->drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
        painter->drawLine(option.rect.topRight(), option.rect.bottomRight());
        painter->restore();
    }
};

}  // namespace

void ShowPeopleHeader(CDVTPropertySheet& sheet, int title, int subtitle) {
    sheet.SetHeader(ResText(title), ResText(subtitle),
                    HouseIcon("contacts").pixmap(QSize(32, 32), sheet.devicePixelRatioF()));
}

PeopleList::PeopleList(std::span<const PeopleColumn> columns, bool tickable) : m_tickable(tickable) {
    for (const PeopleColumn& column : columns)
        InsertColumn(GetColumnCount(), ResText(column.title), Qt::AlignLeft, column.width);
    SetCheckBoxes(tickable);
    setSelectionMode(SingleSelection);
    // A view doesn't own its delegate; as a child of the list it is deleted with it.
    setItemDelegate(new GridLines(this));
    setMinimumSize(300, 120);
    header()->setStretchLastSection(true);
}

void PeopleList::BeginFilling() {
    setUpdatesEnabled(false);
    DeleteAllItems();
}

void PeopleList::AddPerson(intptr_t person, const std::string& name, std::span<const std::string* const> others) {
    const int row = InsertItem(GetItemCount(), QString::fromStdString(name));
    SetItemData(row, person);
    int column = 0;
    // Column 0 holds the name, so the count goes up before use and the first of the others lands
    // in column 1.
    for (const std::string* text : others) SetCellText(row, ++column, QString::fromStdString(*text));
}

void PeopleList::EndFilling() {
    for (int column = 0; column < GetColumnCount(); ++column) {
        // Columns only grow here: at a width of 100, contents of 150 give 150, contents of 260
        // stop at 200, and contents of 60 leave the 100.
        const int wanted =
            std::min(kWidestColumn, std::max(sizeHintForColumn(column), header()->sectionSizeHint(column)));
        if (wanted > columnWidth(column)) setColumnWidth(column, wanted);
    }
    if (GetSortedColumn() >= 0) SortItems(GetSortedColumn(), IsSortAscending());
    setUpdatesEnabled(true);
}

// When no row carries this person, the selection stays as it is.
void PeopleList::SelectPerson(intptr_t person) {
    for (int row = 0; row < GetItemCount(); ++row) {
        if (GetItemData(row) != person) continue;
        setCurrentIndex(model()->index(row, 0));
        return EnsureVisible(row);
    }
}

void PeopleList::keyPressEvent(QKeyEvent* event) {
    // Space has two meanings: soon after a letter it continues the search, as in "New York"; after
    // a pause it changes the check box of the current row.
    const bool searching = m_typed.isValid() && !m_typed.hasExpired(QApplication::keyboardInputInterval());
    if (event->key() != Qt::Key_Space || searching) {
        if (!event->text().isEmpty() && event->text()[0].isPrint()) m_typed.start();
        if (event->key() == Qt::Key_Space) return keyboardSearch(" ");
        return CReportCtrl::keyPressEvent(event);
    }
    const int row = currentIndex().row();
    if (m_tickable && row >= 0) SetItemStates(row, GetItemStates(row) & kRowChecked ? kRowNotChecked : kRowChecked);
}
