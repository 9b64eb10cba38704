/*
 * Writes small database files, an ini file and settings to disk, has the reader turn them into XML
 * and compares the whole text. MakeDatabases lays out the files, ReadCounters runs the reader in
 * this process, and the first test then expects the same text from a separate program. The second
 * test runs with empty settings and looks at the log as well.
 */
#include "companions/meterlink/meter_reader.h"

#include <gmock/gmock.h>

#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "companions/meterlink/tests/mdb_file.h"
#include "platform/files.h"
#include "platform/process.h"

using Maker = MdbFileMaker;

namespace {

// The log object ends with this call, so a test that reads the log file afterwards finds it
// closed.
std::string ReadCounters() {
    ServiceLog log(MeterLogFile());
    return SdsMeterReader(log).BuildMeterXml();
}

// A failed ASSERT_TRUE returns from here only; the calling test still goes on.
void MakeDatabases(const std::string& folder) {
    Maker names;
    names.AddTable("config_info", {{"name", Maker::kText}, {"param_id", Maker::kInteger}},
                   {{"Old COUNTER", 5},
                    {"A4 & \"A3\" counter", 7},
                    {"Language", 8},
                    {"counter of nothing", 9},
                    {"Black counter", 300}});
    // Counter 5 has a name in both tables and this one wins; 7 has none here and falls back to
    // config_info.
    names.AddTable("UsageCounterInfo", {{"CounterNumber", Maker::kInteger}, {"Name", Maker::kText}},
                   {{5, "Scanned m²"}, {7, DbValue()}, {6, "Copies"}});
    Maker readings;
    // Counter 7 has a value here and in UsageCounters, where 70 wins over 1. Counter 300 has its
    // value from here alone.
    readings.AddTable("Consumables", {{"ConsumableNumber", Maker::kInteger}, {"Value", Maker::kInteger}},
                      {{7, 1}, {300, -4}, {8, 2}});
    // The latest date counts, not the last row: 5 gives 31, though 99 stands below it. Of two rows
    // with the same date the later one counts, so 6 gives 61, and its row without a date loses. 77
    // has no name and is left out.
    readings.AddTable("UsageCounters",
                      {{"CounterNumber", Maker::kInteger}, {"DateTime", Maker::kDate}, {"Value", Maker::kInteger}},
                      {{5, 40000.5, 30},
                       {5, 40001.25, 31},
                       {5, 39999.0, 99},
                       {7, 40000.0, 70},
                       {6, 40000.0, 60},
                       {6, 40000.0, 61},
                       {6, DbValue(), 62},
                       {77, 40000.0, 1}});
    ASSERT_TRUE(MakeFolder(folder + "/ui"));
    ASSERT_TRUE(SaveWholeFile(folder + "/sds_log.MDB", readings.Bytes()));
    ASSERT_TRUE(SaveWholeFile(folder + "/ui/Sds_ui.mdb", names.Bytes()));
    ASSERT_TRUE(SaveWholeFile(folder + "/OceSds.ini", "[Location]\r\nUiSubDir=\\ui\r\n"));
    ASSERT_TRUE(SaveWholeFile(MeterSettingsFile(), "[Settings]\nSdsPath=" + folder + "\n"));
}

}  // namespace

TEST(MeterReader, LatestReadingsOfNamedCounters) {
    MakeDatabases(JoinPath({SiteFolder(), "sds"}));
    const std::string expected =
        "<meterusage>\r\n<counter type=\"\" id=\"6\" name=\"Copies\" value=\"61\" units=\"\" /> "
        "\r\n<counter type=\"\" id=\"5\" name=\"Scanned m²\" value=\"31\" units=\"\" /> "
        "\r\n<counter type=\"\" id=\"7\" name=\"A4 &amp; &quot;A3&quot; counter\" value=\"70\" units=\"\" /> "
        "\r\n<counter type=\"\" id=\"300\" name=\"Black counter\" value=\"-4\" units=\"\" /> </meterusage>";
    EXPECT_EQ(ReadCounters(), expected);

    std::string printed;
    ProcessRequest request;
    request.arguments = {METERCOUNTS};
    request.onOutput = [&](std::string_view piece) { printed += piece; };
    EXPECT_EQ(RunToEnd(request).Value(), 0);
    EXPECT_EQ(printed, expected);
}

TEST(MeterReader, WithoutDatabasesNothingIsCounted) {
    ASSERT_TRUE(SaveWholeFile(MeterSettingsFile(), ""));
    EXPECT_EQ(ReadCounters(), "<meterusage></meterusage>");
    EXPECT_THAT(ReadWholeFile(MeterLogFile()).Value(), testing::HasSubstr("Sds_ui.mdb: the database can't be opened"));
}
