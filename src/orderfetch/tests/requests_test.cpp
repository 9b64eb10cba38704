#include "orderfetch/requests.h"

#include <gmock/gmock.h>

#include "core/file_size.h"
#include "core/settings.h"
#include "orderfetch/command_line.h"
#include "orderfetch/destination.h"
#include "orderfetch/pause_time.h"
#include "orderfetch/preferences.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

using testing::HasSubstr;

TEST(OrderRequests, CipherAndToken) {
    EXPECT_EQ(Rc4Transform("Plaintext", "Key"), "\xBB\xF3\x16\xE8\xD9\x40\xAF\x0A\xD3") << "published vector";
    EXPECT_EQ(Rc4Transform("text", ""), "text");
    std::tm day{};
    day.tm_year = 126, day.tm_mon = 2, day.tm_mday = 7;
    const std::string token = MakeDownloadToken("id", day);
    EXPECT_EQ(token.size(), 16u);
    EXPECT_EQ(DecipherDownloadId(token), "030726id");
    EXPECT_EQ(DecipherDownloadId(token + "F"), "030726id");
    EXPECT_EQ(DecipherDownloadId("no digits"), "");
    EXPECT_EQ(DecipherDownloadId(""), "");
    CSettingsManager().SetOrderDownloadKey("another key of ours");
    EXPECT_NE(MakeDownloadToken("id", day), token);
    CSettingsManager().SetOrderDownloadKey("");
}

TEST(OrderRequests, AddressesAndReport) {
    DocumentList documents;
    for (int i = 0; i < 3; ++i) documents.push_back(std::make_unique<CDnldDoc>());
    CDnldDoc& first = *documents[0];
    first.urlBase = "http://h/x";
    first.sessionId = "a b&c";
    first.projectKey = "k-1";
    first.sheetId = "7";
    first.projectName = "A&B<C";
    first.packageId = "p\"1";
    EXPECT_THAT(first.GetDownloadUrl(OrderSource::OrderingHub),
                testing::StartsWith("http://h/x?sessionid=a+b%26c&downloadid="));
    EXPECT_THAT(first.GetDownloadUrl(OrderSource::OrderingHub), testing::EndsWith("&projectid=k%2D1&sheetid=7"));
    const std::string url = first.GetDownloadUrl(OrderSource::OrderService);
    EXPECT_THAT(url, testing::StartsWith("http://h/x?svc=15&param=%3Cravelo+packageid%3D%2212345%22+downloadid%3D%22"));
    EXPECT_THAT(url, HasSubstr(UrlFormEncode(
                         "<project name=\"A&amp;B&lt;C\" projectkey=\"k-1\" expiration=\"24\" /><sheet id=\"1\"")));

    first.state = documents[1]->state = kDocumentComplete;
    EXPECT_EQ(OutcomeOf(documents), kReportPartly);
    EXPECT_EQ(
        MakeStatusReport(documents, kReportPartly),
        "<ravelo packageid=\"p&quot;1\" downloadid=\"\" sessionid=\"a b&amp;c\" service=\"15\" status=\"3\" "
        "errmessage=\"Partially Successfull\"><project /><sheet sheetid=\"7\" status=\"1\" errormessage=\"\" />"
        "<sheet sheetid=\"\" status=\"1\" errormessage=\"\" /><sheet sheetid=\"\" status=\"2\" errormessage=\"\" /></ravelo>");
    EXPECT_TRUE(IsWebAddress("HTTPS://h/"));
    EXPECT_FALSE(IsWebAddress("file:///etc"));
    EXPECT_FALSE(IsWebAddress("https:"));
}

TEST(OrderCommandLine, OptionsStopAtThePackage) {
    const auto line = DownloadCommandLine::Parse({"-s", "-abc", "-x", "-C", "-", "-f", "-dir", "order.vjt", "-p"});
    EXPECT_TRUE(line.keepPackage && line.automatic);
    EXPECT_FALSE(line.subfolders || line.orderService);
    EXPECT_EQ(line.destination, "-dir");
    EXPECT_EQ(line.package, "order.vjt");
    EXPECT_EQ(DownloadCommandLine::Parse({"-f"}).destination, "");
}

TEST(OrderDestination, ComesFromTheDefaults) {
    CDnldDoc sheet;
    sheet.projectFolder = "Plans/Tower/";
    CRegPrefs::Write("RootLast", "/orders/P1/");
    EXPECT_EQ(ProposeDestination(&sheet), "/orders/Tower");
    CRegPrefs::WriteFlag("WebProjAll", true);
    EXPECT_EQ(ProposeDestination(&sheet), "/orders/Plans/Tower");
    sheet.projectFolder = "..\\..\\etc";
    EXPECT_EQ(ProposeDestination(&sheet), "/orders/etc");
    CRegPrefs::WriteFlag("WebProjAll", false);
    CRegPrefs::Write("RootFolder", "/");
    sheet.projectFolder = "";
    sheet.projectName = "Tower";
    EXPECT_EQ(ProposeDestination(&sheet), "/Tower");
    sheet.projectName = "..";
    EXPECT_EQ(ProposeDestination(&sheet), "/");
    CRegPrefs::Write("RootFolder", "/orders/");
    EXPECT_EQ(ProposeDestination(nullptr), "/orders");

    const std::string folder = MakeTempFolder(PrivateTempFolder(), "part").Value();
    EXPECT_EQ(ExistingPartOf(folder + "new/sub/"), folder);
    EXPECT_EQ(ExistingPartOf("new/sub"), "");
    DeleteFolder(folder);
}

TEST(OrderPreferences, FlagsAreReadAsNumbers) {
    struct Case {
        const char* text;
        bool value;
    };
    for (const Case& c :
         {Case{"1", true}, {"0", false}, {"-1", true}, {"00;1", false}, {"x1", false}, {"", false}, {"01", true}}) {
        CRegPrefs::Write("Flag", c.text);
        EXPECT_EQ(CRegPrefs::ReadFlag("Flag", !c.value), c.value) << c.text;
    }
    EXPECT_TRUE(CRegPrefs::ReadFlag("Missing", true));
    CRegPrefs::Write("Long", std::string(260, 'x'));
    EXPECT_FALSE(CRegPrefs::Read("Long"));
}

TEST(OrderTexts, TimesAndByteCounts) {
    struct Case {
        const char* text;
        bool afternoon;
        int minutes;  // of the day; -1: refused
    };
    std::tm noon{};
    noon.tm_year = 126, noon.tm_mon = 11, noon.tm_mday = 31, noon.tm_hour = 12, noon.tm_isdst = -1;
    const std::time_t now = std::mktime(&noon);
    for (const Case& c : {Case{"9:30", true, 1290},
                          {"12:15", false, 15},
                          {" 7: ", false, 420},
                          {":05", true, 725},
                          {"13:00", true, -1},
                          {"7.05", false, -1},
                          {"7:60", false, -1},
                          {"", false, -1},
                          {"7:1x", false, -1}}) {
        SCOPED_TRACE(c.text);
        const auto time = RestartTime::Read(c.text, c.afternoon);
        ASSERT_EQ(bool(time), c.minutes >= 0);
        EXPECT_EQ(time ? time->On(now, false) - now : 0, time ? (c.minutes - 720) * 60 : 0);
    }
    const RestartTime evening{9, 30, true};
    EXPECT_EQ(PauseText(evening.On(now, true), now), "Paused until 09:30 PM tomorrow");
    EXPECT_EQ(PauseText(evening.On(now, true), now + 86400), "Paused until 09:30 PM today");
    EXPECT_EQ(PauseText(RestartTime{0, 5, false}.On(now, false), now), "Paused until 12:05 AM today");

    for (const auto& [bytes, text] : {std::pair<uint64_t, const char*>{2048, "2 KB"},
                                      {1500, "1.46 KB"},
                                      {2097152, "2 MB"},
                                      {1048577, "1.00 MB"},
                                      {1022976, "999 KB"},
                                      {5000000001, "4768.37 MB"}})
        EXPECT_EQ(FormatFileSize(bytes), text);
}

}  // namespace
