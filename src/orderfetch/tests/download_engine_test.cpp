#include "orderfetch/download_engine.h"

#include <gmock/gmock.h>

#include <QElapsedTimer>
#include <QGuiApplication>

#include "orderfetch/package.h"
#include "orderfetch/tests/order_files.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

using testing::HasSubstr;

/// Takes one document after the other, as the window does.
class Watcher : public DownloadWatcher {
public:
    void ShowDocument(const CDnldDoc*) override {}
    void ShowStatus(const std::string& text) override { statuses.push_back(text); }
    void ShowProgress(double, int64_t bytes) override { received = std::max(received, bytes); }
    void TakeNextDocument() override { ++free; }
    std::vector<std::string> statuses;
    int64_t received = 0;
    int free = 0;
};

class DownloadEngine : public testing::Test {
protected:
    ~DownloadEngine() override { DeleteFolder(served), DeleteFolder(destination); }
    CDnldDoc& Add(const TestSheet& sheet, const std::string& bytes = "drawing") {
        EXPECT_TRUE(SaveWholeFile(served + "/" + sheet.id, bytes));
        EXPECT_TRUE(SaveWholeFile(served + "/order", OrderText(server, {sheet})));
        EXPECT_TRUE(package.Load(served + "/order"));
        return *package.Documents().back();
    }
    static void Wait(const std::function<bool()>& done) {
        QElapsedTimer time;
        time.start();
        while (!done() && time.elapsed() < 20000) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
        EXPECT_TRUE(done());
    }
    void Download(CDnldDoc& document) {
        const int before = watcher.free;
        EXPECT_TRUE(engine.StartDownload(document));
        Wait([&] { return watcher.free > before; });
        EXPECT_FALSE(engine.IsBusy());
    }
    const std::string served = MakeTempFolder(PrivateTempFolder(), "served").Value();
    const std::string destination = MakeTempFolder(PrivateTempFolder(), "got").Value();
    TestServer server{"orders", served};
    CFolderPackage package{[this](CFolderPackage& self, const DocumentList&) {
        self.destination = destination;
        return true;
    }};
    Watcher watcher;
    CDnldFile engine{watcher, package.source};
};

TEST_F(DownloadEngine, BringsWholeDocumentsToTheirPlace) {
    const std::string bytes(5000000, 'x');
    for (const OrderSource source : {OrderSource::OrderingHub, OrderSource::OrderService}) {
        package.source = source;
        CDnldDoc& document = Add({"sheet 1", "Grundriß & Co.plt", "A", "Plans", 5000000}, bytes);
        Download(document);
        EXPECT_EQ(document.state, kDocumentComplete) << document.errorText;
        const std::string path = destination + "A/Plans/Grundriß & Co.plt";
        ASSERT_TRUE(ReadWholeFile(path));
        EXPECT_TRUE(ReadWholeFile(path).Value() == bytes);
        EXPECT_TRUE(SaveWholeFile(path, "an older one"));
    }
    EXPECT_THAT(watcher.statuses,
                testing::IsSupersetOf({"Opening", "Connecting", "Sending Request", "Downloading Data", ""}));
}

TEST_F(DownloadEngine, WhatIsNotWholeIsToldAndStaysAway) {
    struct Case {
        TestSheet sheet;
        const char* text;
    };
    const std::string plans = destination + "Plans";
    ASSERT_TRUE(SaveWholeFile(plans, "a file"));
    for (const Case& c : {Case{{"cut 1", "c"}, "Download Failure while Downloading Data ("},
                          {{"endless 1", "e", "A", "P", 7}, "Downloaded file is the wrong size ("},
                          {{"sheet 1", "w", "A", "P", 1000}, "Downloaded file is the wrong size (7, should be 1000)"},
                          {{"long 1", "l", "A", "P", 7}, "Downloaded file is the wrong size (8, should be 7)"},
                          {{"lost 1", "f"}, "File not Found"},
                          {{"404 1", "n"}, "Object Not Found while Sending Request ("},
                          {{"500 1", "s"}, "Download Failure while Sending Request ("},
                          {{"loop 1", "r"}, "Redirect Failed while Redirecting ("},
                          {{"sheet 2", "", "A", "P"}, "the document has no name"},
                          {{"sheet 3", "p", "Plans", "P"}, "exists but isn't a folder"}}) {
        SCOPED_TRACE(c.sheet.id);
        CDnldDoc& document = Add(c.sheet);
        Download(document);
        EXPECT_EQ(document.state, kDocumentFailed);
        EXPECT_THAT(document.errorText, HasSubstr(c.text));
        EXPECT_FALSE(FileExists(document.GetLocalPath()));
    }
    CDnldDoc& empty = Add({"sheet 9", "0"}, "");
    Download(empty);
    EXPECT_THAT(empty.errorText, HasSubstr("(0 bytes) downloaded"));

    CDnldDoc& local = Add({"sheet 9", "0"});
    local.urlBase = "file:///etc/hostname";
    Download(local);
    EXPECT_THAT(local.errorText, testing::StartsWith("Unknown Protocol"));
    server.Stop();
    local.urlBase = "http://" + server.Address();
    Download(local);
    EXPECT_THAT(local.errorText, testing::StartsWith("Cannot Connect while Connecting ("));

    local.state = kDocumentReused;
    Download(local);
    EXPECT_EQ(local.state, kDocumentComplete);
    EXPECT_EQ(local.errorText, "");
}

TEST_F(DownloadEngine, APauseKeepsTheDocumentForLater) {
    CDnldDoc& slow = Add({"slow 1", "s.plt"}, std::string(2 << 20, 's'));
    ASSERT_TRUE(engine.StartDownload(slow));
    Wait([&] { return watcher.received > 0; });
    engine.Abort(true);
    EXPECT_EQ(slow.state, kDocumentQueued);
    EXPECT_EQ(slow.errorText, "");
    EXPECT_FALSE(engine.IsBusy());
    Wait([&] { return watcher.free == 1; });
    ASSERT_TRUE(engine.StartDownload(slow));
    engine.Abort(false);
    EXPECT_EQ(slow.state, kDocumentFailed);
    Download(Add({"sheet 2", "t.plt"}));
    EXPECT_EQ(package.Documents().back()->state, kDocumentComplete);
    EXPECT_FALSE(FileExists(slow.GetLocalPath()));
}

}  // namespace
