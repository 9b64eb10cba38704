#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <fstream>

#include "core/window_messages.h"
#include "platform/files.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/devices/scanning.h"

namespace {

struct Scanning : testing::Test {
    _tagScanRequest Request(const std::string& scanner, int kind = kScannerRoz) const {
        _tagScanRequest request;
        request.scannerName = scanner;
        request.kind = kind;
        request.folder = folder.path().toStdString();
        request.filePattern = "SCAN##.tif";
        request.startIndex = 7;
        request.editor = editor.Handle();
        return request;
    }
    std::string Start(const _tagScanRequest& request, const std::string& plugins = SCANNER_PLUGINS) {
        return manager.StartScanner(plugins, request) ? "started" : manager.GetErrorText();
    }

    QTemporaryDir folder;
    CScanManager manager;
    std::vector<std::pair<std::string, std::string>> scanned;
    MessageReceiver editor{[this](WindowMessage& message) {
        if (message.number == WM_SCAN_FILEREADY)
            scanned.push_back(*message.Value<std::pair<std::string, std::string>>());
        return intptr_t{0};
    }};
};

}  // namespace

TEST_F(Scanning, FilesReachTheEditor) {
    const std::string sheet = folder.filePath("sheet").toStdString();
    std::ofstream(sheet) << "ink";
    _tagScanRequest request = Request("Front desk");
    request.description = sheet + "|" + sheet;
    ASSERT_EQ(Start(request), "started");
    ASSERT_TRUE(QTest::qWaitFor([&] { return scanned.size() == 2; }));
    EXPECT_EQ(scanned[0].first, "Front desk");
    EXPECT_EQ(scanned[1].second, folder.filePath("SCAN08.tif").toStdString());

    EXPECT_EQ(Start(Request("Another")), "Dravik is currently Monitoring Scanner");
    EXPECT_TRUE(manager.StopScanner("Front desk"));
    EXPECT_FALSE(manager.StopScanner("Front desk"));
    ASSERT_EQ(Start(Request("Another", kScannerFtp)), "started");  // the same plug-in, free again
    EXPECT_FALSE(manager.StopScanner("Front desk"));              // ends it all the same
    EXPECT_EQ(Start(Request("Another")), "started");
    EXPECT_TRUE(manager.StopScanner("Another"));
}

TEST_F(Scanning, TroubleIsToldAndLeavesNothingBehind) {
    std::ofstream(folder.filePath("DVRoweScanDll.so").toStdString()) << "no library";
    const std::string missing = "This specified feature is not available", here = folder.path().toStdString();
    EXPECT_EQ(Start(Request("x", kScannerOce)), missing);
    EXPECT_EQ(Start(Request("x", 9)), missing);
    EXPECT_EQ(Start(Request("x", kScannerTwain)), "Invalid or corrupted library");
    EXPECT_EQ(Start(Request("x", kScannerRowe), here).rfind("Failed to load library (" + here, 0), 0u);
    EXPECT_EQ(Start(Request("nobody")), "Failed to Monitor Scanner (no ROZ scanner at nobody)");
    EXPECT_EQ(Start(Request("on fire")), "Exception occured while calling API");
    EXPECT_EQ(Start(Request("x")), "started");
    EXPECT_TRUE(manager.StopScanner("x"));
}
