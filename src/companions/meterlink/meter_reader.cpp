/*
 * Builds an XML document of counters from the two databases of the printing system's controller.
 * Names are read first, because they decide what counts: ReadMeterValues drops a number without a
 * name, and FormatMeterXml relies on that when it looks names up. Consumables are read before
 * usage counters, so a usage counter replaces a consumable of the same number. A table that can't
 * be read is logged, and the document is built from the rest.
 */
#include "companions/meterlink/meter_reader.h"

#include <algorithm>
#include <map>

#include "companions/meterlink/mdb_table.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr char kDefaultFolder[] = R"(C:\oce\apps\sds\)";

using Row = std::span<const MdbValue>;
// std::get throws if the value is of another kind, so the sample values in the column lists must
// agree with these calls.
int NumberOf(const MdbValue& value) { return std::get<int>(value); }
const std::string& TextOf(const MdbValue& value) { return std::get<std::string>(value); }

void Report(ServiceLog& log, const Status& status) {
    if (!status) log.LogLine("%s", status.Failure().text.c_str());
}

}  // namespace

SdsMeterReader::SdsMeterReader(ServiceLog& log) : m_log(log) {
    const std::string folder = ToNativePath(ReadIniString(MeterSettingsFile(), "Settings", "SdsPath", kDefaultFolder));
    const std::string settings = FindPathNoCase(JoinPath({folder, "OceSds.ini"}));
    std::string uiFolder = ReadIniString(settings, "Location", "UiSubDir", "");
    std::ranges::replace(uiFolder, '\\', '/');  // "\ui" too lies below the folder
    m_logDatabase = FindPathNoCase(JoinPath({folder, "Sds_Log.mdb"}));
    m_uiDatabase = FindPathNoCase(JoinPath({folder, uiFolder, "Sds_ui.mdb"}));
}

std::string SdsMeterReader::BuildMeterXml() {
    Names names;
    ReadNames("config_info", "param_id", "counter", names);
    ReadNames("UsageCounterInfo", "CounterNumber", "", names);  // these names win
    Values values;
    ReadMeterValues(names, values);
    return FormatMeterXml(names, values);
}

void SdsMeterReader::ReadNames(const char* table, const char* numberColumn, const char* part, Names& names) {
    // Sorted by number, because a new number goes to the front of its group: 16 and 17 share group
    // 1, and 17, set later, comes first. Equal numbers keep the order of their rows, so the last
    // name stays.
    std::multimap<int, std::string> found;
    Report(m_log, ReadMdbTable(m_uiDatabase, table, {{numberColumn, 0}, {"Name", ""}}, [&](Row row) {
        if (FoldCase(TextOf(row[1])).find(part) != std::string::npos) found.emplace(NumberOf(row[0]), TextOf(row[1]));
    }));
    for (const auto& [number, name] : found) names.Set(number, name);
}

void SdsMeterReader::ReadMeterValues(Names& names, Values& values) {
    Report(m_log, ReadMdbTable(m_logDatabase, "Consumables", {{"ConsumableNumber", 0}, {"Value", 0}}, [&](Row row) {
        if (names.Find(NumberOf(row[0]))) values.Set(NumberOf(row[0]), NumberOf(row[1]));
    }));
    struct Reading {
        double date;
        int value;
    };
    std::map<int, Reading> latest;
    Report(m_log, ReadMdbTable(m_logDatabase, "UsageCounters", {{"CounterNumber", 0}, {"DateTime", 0.0}, {"Value", 0}},
                               [&](Row row) {
                                   const Reading reading{std::get<double>(row[1]), NumberOf(row[2])};
                                   const auto [entry, isNew] = latest.try_emplace(NumberOf(row[0]), reading);
                                   // The newest date wins wherever its row lies: after 45000.5, a
                                   // reading of 45000.25 changes nothing. With equal dates the
                                   // later row wins.
                                   if (!isNew && reading.date >= entry->second.date) entry->second = reading;
                               }));
    for (const auto& [number, reading] : latest)
        if (names.Find(number)) values.Set(number, reading.value);
}

std::string SdsMeterReader::FormatMeterXml(Names& names, const Values& values) {
    std::string document = "<meterusage>";
    values.ForEach([&](int number, int value) {
        // Find can't return null here: a value is set just after its name was found, and names are
        // not removed.
        document += Format("\r\n<counter type=\"\" id=\"%d\" name=\"%s\" value=\"%d\" units=\"\" /> ", number,
                           EscapeXml(*names.Find(number)).c_str(), value);
    });
    return document + "</meterusage>";
}
