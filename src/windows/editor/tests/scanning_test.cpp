/*
 * Runs scans from the editor against the scanner plug-ins and follows the files into the rows of
 * the job. The fixture enters the plug-in folder in the registry, fills in the last used scan
 * settings and shows an empty job. A scan fills in the settings dialog and accepts it; files then
 * arrive as messages, so tests wait in the event loop for them. While a scan runs, starting
 * another is disabled, and stopping it, a cancel message or opening another job makes that
 * possible again.
 */
#include "windows/editor/scanning.h"

#include <QLabel>

#include "core/settings.h"
#include "core/window_messages.h"
#include "jobs/job_ticket.h"
#include "platform/registry.h"
#include "windows/controls/command_ids.h"
#include "windows/devices/scan_settings_dialog.h"
#include "windows/editor/tests/job_file_fixture.h"

namespace {

struct Scanning : JobFileTest {
    Scanning() {
        CRegistryKey site;
        site.SetRootKey(RegistryRoot::LocalMachine);
        EXPECT_TRUE(site.SetKey("Software\\Dravik", true));
        site.WriteString("InstallPath", SCANNER_PLUGINS);
        CSettingsManager settings;
        settings.SetLastScanPath(Folder());
        settings.SetLastScannerSource(std::to_string(kScannerRoz));
        settings.SetLastScannerAddress("Front desk");
        settings.SetEnableScanPreview(true);
        Put("sheet.plt", "\x1b%0BIN;PS5080,10160;SP1;PU0,0;PD100,100;SP0;");
        Put("last.plt", "\x1b%0BIN;PS5080,10160;SP1;PU0,0;PD100,100;SP0;");
        Show();
    }
    /// What the scanner gets to scan; nothing for an empty text.
    void Scan(const std::string& sheets, const char* scanner = "Front desk") {
        // Has to be set up before the command runs, because the command is what shows the dialog.
        WhenShown<CScanSettingsDlg>([=](CScanSettingsDlg& dialog) {
            // Finds each field through the label it belongs to, after removing the mark for the
            // keyboard shortcut. The cast gives null for labels of other controls, so the edit is
            // used only under the three known captions.
            for (auto* label : dialog.findChildren<QLabel*>()) {
                auto* edit = qobject_cast<QLineEdit*>(label->buddy());
                if (label->text().remove('&') == "Description") edit->setText(QString::fromStdString(sheets));
                if (label->text().remove('&') == "Scanner Name/IP") edit->setText(scanner);
                // The number of the sheet replaces the "#", giving S1.plt, S2.plt and so on.
                if (label->text().remove('&') == "File Prefix") edit->setText("S#.plt");
            }
            EXPECT_TRUE(QTest::qWaitFor([&] {
                dialog.accept();  // as soon as the folder is known
                return !dialog.isVisible();
            }));
        });
        Run(kCmdScanJob);
    }
    bool IsEnabled(int command) const { return view.GetCommandState(command)->enabled; }
};

}  // namespace

TEST_F(Scanning, ScannedFilesBecomeRowsUntilTheScanIsStopped) {
    EXPECT_FALSE(IsEnabled(kCmdStopScan));
    // The description carries the sheets to the plug-in, with "|" between their paths.
    Scan(PathOf("sheet.plt") + "|" + PathOf("last.plt"));
    EXPECT_FALSE(IsEnabled(kCmdScanJob));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model.FileCount() == 2; }));
    EXPECT_EQ(Names(), "S1.plt S2.plt");
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.findChild<QLabel*>("ScanPreview") != nullptr; }));
    Run(kCmdStopScan);
    EXPECT_TRUE(IsEnabled(kCmdScanJob));

    // The next one ends in a window of the plug-in.
    Run(kCmdScanBackToFront);
    Scan(PathOf("sheet.plt"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model.FileCount() == 3; }));
    // Numbering starts again at 1 for the second scan, whose file lies in the subfolder 00000001.
    EXPECT_TRUE(FileExists(PathOf("00000001/S1.plt")));
    // The message is only queued here, so the command becomes available once the event loop has
    // handled it.
    PostMessage(view.Messages(), {WM_SCAN_CANCELLED, 0, 0, nullptr});
    EXPECT_TRUE(QTest::qWaitFor([&] { return IsEnabled(kCmdScanJob); }));
    EXPECT_TRUE(person.asked.empty());
}

TEST_F(Scanning, AScanEndsWithItsJob) {
    CJobDef next = CreateJobRecords();
    ASSERT_TRUE(CJobTicketArchiveSave(PathOf("next.pjt")).WriteJob(next));
    Scan(PathOf("sheet.plt") + "|" + PathOf("last.plt"));
    EXPECT_FALSE(IsEnabled(kCmdSaveSet));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model.FileCount() == 2; }));
    // Kept from before the job is replaced, to send a late message to the old job further down.
    const WindowHandle scanned = view.JobMessages();
    const auto open = [&] {
        SendMessage(view.Messages(), WindowMessage::With(WM_JOB_ADDFILE, PathOf("next.pjt")));
        return model.Path();
    };
    person.answers = {kAnswerNo};
    EXPECT_EQ(open(), "") << "the scan goes on, and its job stays";
    person.answers = {kAnswerYes, kAnswerNo};  // stop it, don't save the job
    EXPECT_EQ(open(), PathOf("next.pjt"));
    EXPECT_TRUE(IsEnabled(kCmdScanJob));
    // A file that arrives after its scan was stopped is addressed to the job that is gone. It must
    // not become a row of the one just opened.
    PostMessage(scanned, WindowMessage::With(WM_SCAN_FILEREADY, std::pair(std::string("S"), PathOf("sheet.plt"))));
    QApplication::processEvents();
    EXPECT_EQ(model.FileCount(), 0);
}

TEST_F(Scanning, AScannerThatFailsIsToldAndOfAClosedEditorFreed) {
    // This scanner name makes the plug-in fail. The operator is told once, and the command is
    // available again at once.
    Scan("", "on fire");
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_EQ(person.asked[0], "Failed to connect to scanner Error (Exception occured while calling API)");
    EXPECT_TRUE(IsEnabled(kCmdScanJob));

    {
        // A second editor starts the same scanner and is destroyed at the end of the block with
        // the scan still running. The scan after it can start without another message only if that
        // scanner was released.
        CPlotListView other(frame);
        other.Scanner() = "Front desk";
        _tagScanRequest request;
        request.scannerName = "Front desk";
        request.kind = kScannerRoz;
        ASSERT_TRUE(CScanManager::GetInstance().StartScanner(SCANNER_PLUGINS, request));
    }
    Scan("");
    EXPECT_FALSE(IsEnabled(kCmdScanJob));
    EXPECT_EQ(person.asked.size(), 1u);
    // Without sheets the scan goes on until it is stopped, so it is ended here before the fixture
    // goes away.
    Run(kCmdStopScan);
}
