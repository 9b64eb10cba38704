#pragma once

#include <QInputMethodEvent>
#include <QTimer>
#include <functional>
#include <memory>
#include <string>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/workorders/work_order_dialog.h"
#include "workorders/tests/order_fixture.h"

/// An operator before the form of a work order: real clicks and keys on the page.
class FormTest : public OrderTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(database.ConnectDatabase());
        ASSERT_TRUE(database.GetConnection()->Execute("delete from tblUsersInfo"));
        _tagUserInfo user;
        user.UserName = "Anna";
        user.LastName = "O'Brien";
        user.CompanyName = "Bau <b>& Co";
        ASSERT_TRUE(users.AddUser(user));
    }

    /// Shows the form. Gives the result of the dialog.
    int Show(CWorkOrderDlg& dialog, std::function<void()> steps) {
        WhenFilled(std::move(steps));
        return dialog.exec();
    }
    /// The steps begin once the next form is filled; they may leave it open.
    void WhenFilled(std::function<void()> steps) {
        WhenShown<CWorkOrderDlg>([this, steps](CWorkOrderDlg& shown) {
            shown.resize(1000, 1400);  // nothing scrolls away under the mouse
            for (QObject* child : shown.children())
                if (auto* found = dynamic_cast<CHTMLWorkOrder*>(child)) form = found;
            // The last thing that is filled in.
            ASSERT_TRUE(QTest::qWaitFor(
                [this] {
                    return Script(
                               "document.getElementById('fldFileListing') ? fldFileListing.innerHTML : btnCancel.value.trim() == 'Cancel'")
                        .toBool();
                },
                20000));
            steps();
            form = nullptr;
            if (shown.isVisible()) shown.reject();
        });
    }

    QVariant Script(const std::string& script) const { return form->Page().Run(script); }
    std::string Text(const std::string& script) const { return Script(script).toString().toStdString(); }
    QWidget* View() const { return form->focusProxy()->focusProxy(); }
    void Click(const std::string& element) const {
        const QVariantList place = Script(
                                       "(e => { const r = e.getBoundingClientRect();"
                                       "return [r.x + r.width / 2, r.y + r.height / 2]; })(" +
                                       element + ")")
                                       .toList();
        ASSERT_EQ(place.size(), 2) << element;
        QTest::mouseClick(View(), Qt::LeftButton, {}, QPoint(place[0].toInt(), place[1].toInt()));
    }
    /// Into a field, after what it holds, which Tab then leaves.
    void Enter(const std::string& element, const QString& text) const {
        Script("document.activeElement.blur()");  // a late click would take the selection away
        Click(element);
        ASSERT_TRUE(Until("document.activeElement == " + element));
        Script(element + ".select()");
        QInputMethodEvent typed;  // as input methods do, for texts that have no keys
        typed.setCommitString(text);
        QApplication::sendEvent(View(), &typed);
        ASSERT_TRUE(Until(element + ".value == " + ToScript(text)));
        QTest::keyClick(View(), Qt::Key_Tab);
    }
    bool Until(const std::string& condition) const {
        return QTest::qWaitFor([&] { return Script(condition).toBool(); }, 10000);
    }
    bool UntilAsked(size_t questions) const {
        return QTest::qWaitFor([&] { return person.asked.size() >= questions; }, 10000);
    }

    AnsweringOperator person;
    ApplicationDatabase database;
    CUserData users{database};
    CContactsData contacts{database};
    CFtpLocationList ftpLocations{database};
    CSheetSizeManager sheetSizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, ftpLocations, sheetSizes, devices, {},
                                 false,    false,        nullptr,    &users,  &contacts};
    CHTMLWorkOrder* form = nullptr;
};
