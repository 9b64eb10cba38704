#include "windows/controls/house_style.h"

#include <gtest/gtest.h>

#include <QHelpEvent>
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
