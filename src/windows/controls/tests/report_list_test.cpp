#include "windows/controls/report_list.h"

#include <gtest/gtest.h>

#include <QHeaderView>
#include <QSignalSpy>
#include <QTest>

#include "windows/controls/report_list_sort.h"

namespace {
QStringList Column(const CReportCtrl& list, int column) {
    QStringList texts;
    for (int row = 0; row < list.GetItemCount(); ++row) texts << list.GetCellText(row, column);
    return texts;
}

void Fill(CReportCtrl& list, const QStringList& texts) {
    list.SetColumnHeader("Name, 80; Value");
    for (int i = 0; i < texts.size(); ++i) {
        list.InsertItem(i, texts[i]);
        list.SetCellText(i, 1, QString("v%1").arg(i));
        list.SetItemData(i, i + 100);
    }
}
}  // namespace

TEST(ReportListSort, OneKindOfKeyForAColumn) {
    struct Case { const char* name; QStringList texts, sorted; };
    for (const Case& c : {
             Case{"whole numbers", {"10", "9", "100"}, {"9", "10", "100"}},
             Case{"hexadecimal", {"ff", "A", "1f"}, {"A", "1f", "ff"}},
             Case{"percentages", {"12.5%", "9%", "100%"}, {"9%", "12.5%", "100%"}},
             // Pairwise rules would order these in a circle.
             Case{"one real number makes all real", {"1e1", "20", "15.5"}, {"1e1", "15.5", "20"}},
             Case{"dates", {"02/01/26", "12/31/25 05:00 PM", "12/31/25 11:00 AM"},
                  {"12/31/25 11:00 AM", "12/31/25 05:00 PM", "02/01/26"}},
             Case{"one word makes all words", {"b2x", "10", "A9", "9"}, {"10", "9", "A9", "b2x"}},
             Case{"empty first", {"9", "", "10"}, {"", "9", "10"}}}) {
        SCOPED_TRACE(c.name);
        QStringList sorted;
        for (const int row : SortedRows(c.texts, true, "%m/%d/%y")) sorted << c.texts[row];
        EXPECT_EQ(sorted, c.sorted);
    }
    EXPECT_EQ(SortedRows({"1", "2", "1"}, false, "%m/%d/%y"), (std::vector<int>{1, 0, 2}))
        << "equal rows keep their order";
    EXPECT_EQ(SortedRows({"01/02/26", "02/01/26"}, true, "%d/%m/%y"), (std::vector<int>{1, 0}))
        << "the site's day order";
}

TEST(ReportList, ColumnSpecification) {
    CReportCtrl list;
    EXPECT_TRUE(list.SetColumnHeader("Job, 180, 1;;,Status;Copies,40,2"));
    EXPECT_EQ(list.GetColumnCount(), 3);
    EXPECT_EQ(list.header()->sectionSize(0), 180);
    EXPECT_EQ(list.header()->sectionSize(1), 100);
    const auto alignment = [&](int column) {
        return list.model()->headerData(column, Qt::Horizontal, Qt::TextAlignmentRole).toInt() &
               Qt::AlignHorizontal_Mask;
    };
    EXPECT_EQ(alignment(0), Qt::AlignHCenter);
    EXPECT_EQ(alignment(1), Qt::AlignLeft);
    EXPECT_EQ(alignment(2), Qt::AlignRight);
    EXPECT_FALSE(list.SetColumnHeader(";"));
}

TEST(ReportList, SortingMovesWholeRows) {
    CReportCtrl list;
    Fill(list, {"30", "4", "100"});
    list.SetItemTextColor(0, 1, Qt::red);
    list.SetItemStates(0, kRowSelected | kRowChecked | kRowFocused);
    const QSignalSpy sorted(&list, &CReportCtrl::Sorted);
    list.SortItems(0, true);
    EXPECT_EQ(Column(list, 0), (QStringList{"4", "30", "100"}));
    EXPECT_EQ(Column(list, 1), (QStringList{"v1", "v0", "v2"}));
    EXPECT_EQ(list.GetItemData(1), 100);
    EXPECT_EQ(list.GetItemStates(1), unsigned(kRowSelected | kRowChecked | kRowFocused));
    EXPECT_EQ(list.GetItemCount(kRowSelected), 1);
    EXPECT_EQ(list.model()->index(1, 1).data(Qt::ForegroundRole).value<QColor>(), QColor(Qt::red));
    EXPECT_FALSE(list.model()->index(0, 1).data(Qt::ForegroundRole).isValid());
    ASSERT_EQ(sorted.count(), 1);
    list.SortItems(7, true);
    EXPECT_EQ(sorted.count(), 1);
}

TEST(ReportList, HeaderClicksTurnTheOrder) {
    CReportCtrl list;
    Fill(list, {"2", "1"});
    list.resize(300, 200);
    list.show();
    const auto click = [&] { QTest::mouseClick(list.header()->viewport(), Qt::LeftButton, {}, {20, 5}); };
    click();
    EXPECT_EQ(Column(list, 0), (QStringList{"1", "2"}));
    click();
    EXPECT_EQ(Column(list, 0), (QStringList{"2", "1"}));
    EXPECT_FALSE(list.IsSortAscending());
    list.SortItems(1, true);
    click();
    EXPECT_TRUE(list.IsSortAscending());
}

TEST(ReportList, Masks) {
    CReportCtrl list;
    Fill(list, {"a", "b", "c", "d", "e"});
    EXPECT_EQ(list.GetItemCount(0), 0);
    list.SetItemStates(1, kRowSelected | kRowChecked);
    list.SetItemStates(3, kRowSelected);
    list.SetItemStates(4, kRowChecked);
    EXPECT_EQ(list.GetItemCount(kRowSelected | kRowChecked), 1);
    EXPECT_EQ(list.GetNextItem(kRowSelected, 1), 3);
    EXPECT_EQ(list.SetAllItemStates(kRowChecked, kRowNotChecked), 2);
    EXPECT_EQ(list.GetNextItem(kRowChecked), -1);
    EXPECT_EQ(list.DeleteAllItems(kRowSelected), 2);
    EXPECT_EQ(Column(list, 0), (QStringList{"a", "c", "e"}));
    EXPECT_EQ(list.DeleteAllItems(), 3);
}

TEST(ReportList, ColoursOfAWholeColumnFollowTheColumns) {
    CReportCtrl list;
    Fill(list, {"a", "b"});
    list.SetItemBkColor(-1, 1, Qt::yellow);
    list.InsertColumn(0, "New");
    for (int row : {0, 1}) {
        EXPECT_TRUE(list.model()->index(row, 2).data(Qt::BackgroundRole).isValid());
        EXPECT_FALSE(list.model()->index(row, 1).data(Qt::BackgroundRole).isValid());
    }
    list.DeleteAllColumns();
    EXPECT_EQ(list.InsertItem(0, "x"), -1);
}

TEST(ReportList, CheckBoxClickSelectsItsRowOnly) {
    CReportCtrl list;
    Fill(list, {"a", "b", "c"});
    list.SetCheckBoxes(true);
    list.resize(300, 200);
    list.show();
    list.SetItemStates(0, kRowSelected);
    const QSignalSpy changed(&list, &CReportCtrl::CheckBoxChanged);
    const QRect row = list.visualRect(list.model()->index(2, 0));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, row.topLeft() + QPoint(12, row.height() / 2));
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(list.GetItemStates(2), unsigned(kRowSelected | kRowChecked | kRowFocused));
    EXPECT_EQ(list.GetItemCount(kRowSelected), 1);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, row.topLeft() + QPoint(60, row.height() / 2));
    QTest::keyClick(&list, Qt::Key_Space);
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(list.GetItemCount(kRowChecked), 1);
}
