/*
 * Checks how CRaveloJobBuilder gets its database connection: without a working one it says so and
 * opens the options dialog, and once the entered settings connect they are stored and the project
 * wizard follows. The steps share the stored settings, so the failing attempts must come before
 * the successful one.
 */
#include "windows/workorders/online_jobs.h"

#include <gmock/gmock.h>

#include <QLineEdit>

#include "core/settings.h"
#include "windows/controls/property_sheet.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/orderbridge/tests/order_server.h"
#include "windows/workorders/order_database_dialog.h"

namespace {

using testing::ElementsAre;

constexpr char kPleaseConfigure[] = "Failed to connect to Zenlis database, Please configure Zenlis database";
constexpr char kNotConnected[] = "Failed to Connect Zenlis Database ";

TEST(OnlineJobs, SettingsAreStoredOnceTheyConnect) {
    const OrderServer server;
    ASSERT_TRUE(server.started);
    const auto right = server.Settings();
    AnsweringOperator answers;
    JobFileList files;
    _tagJobSettings settings;
    // The dialog's fields run database, server, password, user, while the struct is filled as
    // database, user, password, server; the loop does the reordering.
    const auto enter = [](const _tagDVRVLibInitInfo& database) {
        WhenShown<CRaveloOptionsDlg>([=](CRaveloOptionsDlg& dialog) {
            const auto edits = dialog.findChildren<QLineEdit*>();
            int i = 0;
            for (const auto& text : {database.strDatabase, database.strServer, database.strPassword, database.strUser})
                edits[i++]->setText(QString::fromStdString(text));
            Press(Qt::Key_Return);
            // Refused input leaves the dialog open; closing it lets BuildJob return.
            if (dialog.isVisible()) dialog.reject();
        });
    };

    enter({right.strDatabase, "", "", right.strServer});
    EXPECT_FALSE(CRaveloJobBuilder().BuildJob(files, settings));
    EXPECT_THAT(
        answers.asked,
        ElementsAre(kPleaseConfigure, "Invalid database password, Please enter  database password", kNotConnected));

    answers.asked.clear();
    enter({right.strDatabase, right.strUser, "wrong", right.strServer});
    EXPECT_FALSE(CRaveloJobBuilder().BuildJob(files, settings));
    EXPECT_THAT(answers.asked, ElementsAre(kPleaseConfigure, kNotConnected));
    // A failed connection must leave nothing stored.
    EXPECT_EQ(CSettingsManager().GetZenlisDBServer(), "");

    // From now on the wizard comes at once.
    enter(right);
    answers.asked.clear();
    // The first round passes through the options dialog to the wizard, the second finds the stored
    // settings. Hence kPleaseConfigure comes once for both.
    for (const bool stored : {false, true}) {
        SCOPED_TRACE(stored);
        bool shown = false;
        WhenShown<CDVTPropertySheet>([&](CDVTPropertySheet& dialog) {
            shown = dialog.windowTitle() == "Select Ravelo Project";
            dialog.reject();
        });
        // False even with a connection, because the wizard is cancelled.
        EXPECT_FALSE(CRaveloJobBuilder().BuildJob(files, settings));
        EXPECT_TRUE(shown);
    }
    EXPECT_THAT(answers.asked, ElementsAre(kPleaseConfigure));
    EXPECT_EQ(CSettingsManager().GetZenlisDBPassword(), right.strPassword);
}

}  // namespace
