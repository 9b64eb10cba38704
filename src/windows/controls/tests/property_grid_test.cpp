#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QSignalSpy>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolButton>

#include "platform/log_file.h"
#include "windows/controls/property_items.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {
class PropertyGridTest : public testing::Test {
protected:
    PropertyGridTest() : category(grid.AddCategory("File Settings")) {
        grid.resize(400, 300);
        BringUp(grid);
        QObject::connect(&grid, &PropertyGrid::ValueChanged,
                         [this](PropertyItem* item) { changes << item->Caption() + "=" + item->Value(); });
        QObject::connect(&grid, &PropertyGrid::EnterPressed,
                         [this](PropertyItem* item) { changes << "enter " + item->Value(); });
    }
    template <class Item, class... Arguments>
    Item* Add(Arguments&&... arguments) {
        return grid.AddItem(category, std::make_unique<Item>(std::forward<Arguments>(arguments)...));
    }
    QWidget* Editor() { return Keyboard(); }
    void Key(int key) {
        Press(Qt::Key(key));
        QApplication::processEvents();
    }

    PropertyGrid grid;
    int category;
    QStringList changes;
};
}  // namespace

TEST_F(PropertyGridTest, EditingByKeyboard) {
    auto* name = Add<PropertyItem>("Name", "old");
    Add<PropertyItem>("Path", "/x")->SetReadOnly(true);
    auto* type = Add<PropertyItemList>("Type", QStringList{"Large BW", "Small BW"}, "Medium");
    grid.View()->setFocus();
    grid.SelectItem(name);
    QTest::keyClicks(grid.View(), "n");  // typing replaces the value
    QTest::keyClicks(Editor(), "ew");
    Key(Qt::Key_Return);
    EXPECT_EQ(changes, QStringList{"Name=new"});

    Key(Qt::Key_Return);
    QTest::keyClicks(Editor(), "dropped");
    Key(Qt::Key_Escape);
    Key(Qt::Key_Return);
    Key(Qt::Key_Return);
    EXPECT_EQ(name->Value(), "new");

    Key(Qt::Key_Down);
    Key(Qt::Key_Return);
    EXPECT_EQ(Editor(), grid.View()) << "a read-only row has no editor";
    Key(Qt::Key_Down);
    EXPECT_EQ(grid.SelectedItem(), type);
    Key(Qt::Key_Return);
    ASSERT_TRUE(qobject_cast<QComboBox*>(Editor()));
    Key(Qt::Key_Return);
    EXPECT_EQ(type->Value(), "Medium") << "a value outside the list stays until another is chosen";
    EXPECT_EQ(changes.size(), 1);
    Key(Qt::Key_Return);
    Key(Qt::Key_Down);
    Key(Qt::Key_Return);
    EXPECT_EQ(changes.back(), "Type=Large BW");
}

TEST_F(PropertyGridTest, ClickOpensTheEditorAndLeavingTakesTheValue) {
    auto* name = Add<PropertyItem>("Name", "old");
    auto* other = Add<PropertyItem>("Other", "");
    const auto click = [&](int row) {
        const QModelIndex parent = grid.View()->model()->index(0, 0);
        const QRect cell = grid.View()->visualRect(grid.View()->model()->index(row, 1, parent));
        QTest::mouseClick(grid.View()->viewport(), Qt::LeftButton, {}, cell.center());
    };
    click(0);
    ASSERT_TRUE(qobject_cast<QLineEdit*>(Editor()));
    QTest::keyClicks(Editor(), "typed");
    click(1);
    EXPECT_EQ(changes, QStringList{"Name=typed"});
    EXPECT_EQ(name->Value(), "typed");
    EXPECT_EQ(grid.SelectedItem(), other);
}

TEST_F(PropertyGridTest, DateIsWrittenInTheSiteFormatAndOnlyWhenChanged) {
    CLogFile log;
    log.SetDateFormat("%d/%m/%y");
    SetApplicationLog(&log);
    auto* due = Add<CCustomItemDateTime>("Due Date", "03/11/26 05:30 PM");
    auto* empty = Add<CCustomItemDateTime>("Other Date", "");
    for (auto* item : {due, empty}) {
        grid.EditItem(item);
        Key(Qt::Key_Return);
    }
    EXPECT_TRUE(changes.isEmpty()) << changes.join(';').toStdString();
    EXPECT_EQ(empty->Value(), "");

    grid.EditItem(due);
    auto* edit = dynamic_cast<CInplaceDateTime*>(Editor());
    ASSERT_TRUE(edit);
    EXPECT_EQ(edit->text(), "03/11/26 05:30 PM");
    edit->setCurrentSection(QDateTimeEdit::DaySection);
    Key(Qt::Key_Up);
    EXPECT_EQ(due->Value(), "04/11/26 05:30 PM") << "holds before the row is left";
    Key(Qt::Key_Down);
    EXPECT_EQ(due->Value(), "03/11/26 05:30 PM");
    Key(Qt::Key_Return);
    EXPECT_EQ(changes.size(), 2);
    SetApplicationLog(nullptr);
}

TEST_F(PropertyGridTest, EnterIsAnOrderInTheRenameRow) {
    auto* rename = Add<CCustomItemUpperCase>("Rename File as", "a.plt");
    Add<PropertyItem>("Name", "a.plt");
    grid.EditItem(rename);
    QTest::keyClicks(Editor(), "b.plt");
    Key(Qt::Key_Return);
    EXPECT_EQ(changes, QStringList{"enter b.plt"});
    changes.clear();
    grid.EditItem(rename);
    QTest::keyClicks(Editor(), "c.plt");
    grid.SelectItem(grid.FindItem("Name"));
    EXPECT_EQ(changes, QStringList{"Rename File as=c.plt"});
}

TEST_F(PropertyGridTest, OwnerMayRebuildTheGridWhenTold) {
    const auto rebuild = [this] {
        grid.Clear();
        category = grid.AddCategory("File Settings");
        Add<CCustomItemUpperCase>("Rename File as", "a.plt");
        Add<CCustomItemDateTime>("Due Date", "06/15/26 05:30 PM");
        Add<PropertyItemBool>("Mirror", false);
    };
    rebuild();
    QObject::connect(&grid, &PropertyGrid::ValueChanged, rebuild);
    QObject::connect(&grid, &PropertyGrid::EnterPressed, rebuild);
    grid.EditItem(grid.FindItem("Rename File as"));
    Type("b.plt");
    Key(Qt::Key_Return);
    grid.EditItem(grid.FindItem("Due Date"));
    Key(Qt::Key_Up);
    grid.EditItem(grid.FindItem("Mirror"));
    Type("T");
    QTest::qWait(0);  // ends the editors of the rows that are gone
    EXPECT_EQ(Editor(), grid.View()) << "the keyboard stays in the grid";
    ASSERT_EQ(changes.size(), 3);
    EXPECT_EQ(changes[0], "enter b.plt");
    EXPECT_EQ(changes[1], "Due Date=07/15/26 05:30 PM");
    EXPECT_EQ(changes[2], "Mirror=True");
    EXPECT_EQ(grid.Items().size(), 3u);
}

TEST_F(PropertyGridTest, FolderRowTakesTheChosenFolder) {
    const QTemporaryDir folder;
    auto* path = Add<CCustomItemFileBox>("ServerShare");
    path->SetValue(folder.path());
    const auto browse = [&](bool select) {
        grid.EditItem(path);
        auto* button = Editor()->parentWidget()->findChild<QToolButton*>();
        ASSERT_TRUE(button);
        QTimer::singleShot(0, [select] {
            auto* dialog = dynamic_cast<CFolderDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            EXPECT_EQ(dialog->windowTitle(), "Choose folder");
            dialog->setDirectory(dialog->directory().absoluteFilePath(".."));
            select ? QMetaObject::invokeMethod(dialog, "accept") : QMetaObject::invokeMethod(dialog, "reject");
        });
        button->click();
    };
    browse(false);
    EXPECT_TRUE(changes.isEmpty());
    browse(true);
    EXPECT_EQ(path->Value(), QFileInfo(folder.path()).absolutePath());
    EXPECT_EQ(changes.size(), 1);
    grid.EditItem(path);
    Type("/typed");
    grid.View()->setFocus();
    EXPECT_EQ(path->Value(), "/typed") << "the keyboard left without Enter";
}

TEST_F(PropertyGridTest, AlphabeticalOrderKeepsSelectionAndFolding) {
    Add<PropertyItem>("Zoom", "1");
    auto* name = Add<PropertyItem>("copies", "2");
    const int folded = grid.AddCategory("Input Strip", false);
    grid.AddItem(folded, std::make_unique<PropertyItem>("Edge", "3"));
    grid.SelectItem(name);
    grid.SetSortOrder(PropertyGrid::SortOrder::Alphabetical);
    const auto* model = grid.View()->model();
    QStringList captions;
    for (int row = 0; row < model->rowCount(); ++row) captions << model->index(row, 0).data().toString();
    EXPECT_EQ(captions, (QStringList{"copies", "Edge", "Zoom"}));
    EXPECT_EQ(grid.SelectedItem(), name);
    grid.SetSortOrder(PropertyGrid::SortOrder::Categorized);
    EXPECT_EQ(grid.SelectedItem(), name);
    EXPECT_TRUE(grid.View()->isExpanded(model->index(0, 0)));
    EXPECT_FALSE(grid.View()->isExpanded(model->index(1, 0)));
}

TEST(PropertyGridInATab, SharesItsWidthWhenItIsFirstSeen) {
    QTabWidget tabs;
    auto* grid = new PropertyGrid;
    grid->SetDivider(40);
    tabs.addTab(new QWidget, "first");
    tabs.addTab(grid, "second");
    tabs.resize(500, 300);
    BringUp(tabs);
    tabs.setCurrentIndex(1);
    QApplication::processEvents();
    EXPECT_NEAR(grid->View()->columnWidth(0), grid->View()->viewport()->width() * 40 / 100, 2);
}
