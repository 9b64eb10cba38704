/*
 * Sends an error report twice from one open dialog, first to a mail server that can't be reached
 * and then to a test server, and checks the messages and whether mail arrived.
 */
#include "windows/controls/error_report_dialog.h"

#include <gmock/gmock.h>

#include <QListWidget>
#include <QTemporaryDir>

#include "core/settings.h"
#include "kits/tests/servers.h"
#include "platform/files.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST(ErrorReportDialog, StaysOpenUntilTheReportIsSent) {
    const QTemporaryDir folder;
    const std::string arrived = folder.path().toStdString() + "/mail";
    const TestServer mail("mail", folder.path().toStdString());
    const CSettingsManager settings;
    settings.SetSupportAddress("support@maker.example");
    // Nothing is expected to listen on this port, so the first attempt fails to connect.
    settings.SetNotifyEmailServer("127.0.0.1:1");
    AnsweringOperator answers;

    CDVErrorReportDlg dialog;
    dialog.SetAttachments({"/plans/a.plt", "/plans/b.plt"});
    // An empty list must not remove the attachments already set.
    dialog.SetAttachments({});
    EXPECT_EQ(dialog.findChild<QListWidget*>()->count(), 2);
    BringUp(dialog);
    Type("It stops");
    Press(Qt::Key_S, Qt::AltModifier);
    EXPECT_TRUE(dialog.isVisible() && dialog.isEnabled());
    EXPECT_FALSE(FileExists(arrived));

    // The dialog is still open, so the second attempt succeeds only if the address is read again
    // when sending.
    settings.SetNotifyEmailServer(mail.Address());
    Press(Qt::Key_S, Qt::AltModifier);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_TRUE(FileExists(arrived));
    EXPECT_THAT(answers.asked, ElementsAre(StartsWith("Error Report has not been sent."),
                                           "Error Report has been successfully sent. to  Dravik Support."));
    EXPECT_THAT(answers.asked[0], HasSubstr("SMTP connection is not established."));
}

}  // namespace
