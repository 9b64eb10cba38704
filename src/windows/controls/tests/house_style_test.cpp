#include "windows/controls/house_style.h"

#include <gtest/gtest.h>

#include <QHelpEvent>
#include <QIcon>
#include <QLabel>
#include <QListWidget>
#include <QMessageBox>
#include <QStyleFactory>
#include <QToolTip>

#include "windows/controls/tests/dialog_driver.h"

namespace {

const QString kHostile = "a<img src=%2Fdev%2Fzero>.plt";

class HouseStyle : public testing::Test {
protected:
    HouseStyle() { ApplyHouseStyle(*qApp); }
    ~HouseStyle() override {
        QToolTip::hideText();
        qApp->setStyleSheet({});
        qApp->setStyle(QStyleFactory::create("fusion"));
        qApp->setPalette({});
        qApp->setFont(m_font);
    }
    /// The labels that are on the screen with the text; none of them may read it as HTML.
    static int ShownAsText() {
        int shown = 0;
        for (QWidget* widget : QApplication::allWidgets()) {
            const auto* label = qobject_cast<QLabel*>(widget);
            if (!label || !label->isVisible() || !label->text().contains(kHostile)) continue;
            EXPECT_EQ(label->textFormat(), Qt::PlainText) << label->metaObject()->className();
            ++shown;
        }
        return shown;
    }

private:
    const QFont m_font = QApplication::font();
};

/// The toolkit reads them with a plug-in, which some systems have in a package of its own.
TEST_F(HouseStyle, IconsThatStyleSheetsNameShow) { EXPECT_FALSE(QIcon(":/house/icons/close.svg").pixmap(16).isNull()); }

TEST_F(HouseStyle, TextsFromOutsideAreNeverHtml) {
    QLabel label(kHostile);
    BringUp(label);
    EXPECT_EQ(ShownAsText(), 1);
    label.hide();

    QMessageBox box(QMessageBox::Warning, kHostile, kHostile);
    box.setInformativeText(kHostile);
    BringUp(box);
    EXPECT_EQ(ShownAsText(), 2);
    box.hide();

    QListWidget list;
    list.addItem(kHostile);
    list.item(0)->setToolTip(kHostile);
    BringUp(list);
    const QPoint place = list.visualItemRect(list.item(0)).center();
    QHelpEvent help(QEvent::ToolTip, place, list.viewport()->mapToGlobal(place));
    QApplication::sendEvent(list.viewport(), &help);
    EXPECT_EQ(QToolTip::text(), kHostile);
    EXPECT_EQ(ShownAsText(), 1);
}

}  // namespace
