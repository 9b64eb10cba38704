/*
 * Reads a printer's rolls, state and jobs by walking an agent's tables, on a session that must
 * have been opened before. Rolls are put together from six columns, joined by the end of each
 * value's name, because a column may lack some rows. The state is taken by its position in the
 * table. Jobs are one flat list of texts, where the number in a value's name tells which field of
 * a job it fills.
 */
#include "devices/snmp_printer.h"

#include <array>
#include <cmath>
#include <map>

#include "platform/text.h"

namespace {

const std::string kInputs = ".1.3.6.1.2.1.43.8.2.1.";
constexpr char kDevices[] = ".1.3.6.1.2.1.25.3.2", kPrinters[] = ".1.3.6.1.2.1.25.3.5";
const std::string kXeroxJobs = ".1.3.6.1.4.1.253.8.51.5.1.1.4.101";

constexpr int kContinuousRoll = 6;
constexpr size_t kMostInputs = 32;

/// A column of the inputs' table, by the end of each value's name, which is the same in all columns: one may lack
/// values.
class Column {
public:
    Column(CSnmpManager& agent, int number) {
        const std::string root = kInputs + std::to_string(number);
        told = agent.Walk(root, m_values, kMostInputs);
        for (const OutputOID& value : m_values) {
            // With column 2, the value named 1.3.6.1.2.1.43.8.2.1.2.1.1 gives the row "1.1". The
            // same input has that row in column 13, which is what joins them.
            rows.push_back(value.name.substr(root.size()));  // without the first point, with the next
            m_places[rows.back()] = &value;
        }
    }
    // m_places points into m_values, so a copy would point into the column it was made from.
    Column(const Column&) = delete;
    Column& operator=(const Column&) = delete;

    int Integer(const std::string& row) const { return At(row).integer; }
    const std::string& Text(const std::string& row) const { return At(row).text; }

    Status told;
    std::vector<std::string> rows;

private:
    // A row that this column lacks reads as a default OutputOID, so callers needn't ask first.
    const OutputOID& At(const std::string& row) const {
        static const OutputOID none;
        const auto found = m_places.find(row);
        return found == m_places.end() ? none : *found->second;
    }
    std::vector<OutputOID> m_values;
    std::map<std::string, const OutputOID*> m_places;
};

// 360000 in unit 3 and 914400 in unit 4 both give 36 inches. A size in another unit is returned as
// it is, and a negative one stays negative, to be dropped by ReadInputTable.
double Inches(int size, int unit) {
    constexpr int kTenThousandths = 3, kMicrometres = 4;
    return unit == kTenThousandths ? size / 10000.0 : unit == kMicrometres ? size / 25400.0 : size;
}

std::string MapMediaType(const std::string& type) {
    static constexpr std::pair<const char*, const char*> kNames[] = {
        {"anything", "Any"}, {"ordinary", "Bond"}, {"tracing", "Vellum"}, {"film", "Film"}};
    for (const auto& [told, shown] : kNames)
        if (SameNoCase(type, told)) return shown;
    // Here case counts: "Coated Paper" becomes "Bond", "coated paper" stays as told.
    return type.find("Paper") != type.npos ? "Bond" : type;
}

/// For printers that tell a name instead of the type.
std::string KindFromName(const std::string& name) {
    if (name.empty()) return "Standard";
    const std::string folded = FoldCase(name);
    const auto has = [&](const char* word) { return folded.find(word) != folded.npos; };
    // "Super Heavyweight Coated Matte" gives "Su HW CoatedMatte". A name with none of the words
    // gives an empty kind.
    std::string kind;
    if (has("super")) kind += "Su ";
    if (has("heavy")) kind += "HW ";
    if (has("coated")) kind += "Coated";
    return kind + (has("matte") ? "Matte" : has("glossy") ? "Glossy" : has("film") ? "Film" : "");
}

}  // namespace

Result<std::vector<_tagMediaInfo>> CGenericSnmpPrinterManager::ReadInputTable() {
    const Column kinds(*this, 2);
    // An agent that fails at the first column is given up here, before five more walks are tried.
    if (!kinds.told) return kinds.told.Failure();
    const Column units(*this, 3), widths(*this, 5), mediaNames(*this, 12), types(*this, 21), names(*this, 13);
    // Rows come from the names, so this column counts too, but rows read before a failure are
    // still used. In the other columns a failure only means missing values.
    if (!names.told && names.rows.empty()) return names.told.Failure();
    std::vector<_tagMediaInfo> media;
    for (const std::string& row : names.rows) {
        const double told = Inches(widths.Integer(row), units.Integer(row));
        if (SameNoCase(types.Text(row), "undefined") || told < 1 || kinds.Integer(row) != kContinuousRoll) continue;
        const std::string type = MapMediaType(types.Text(row));
        _tagMediaInfo& roll = media.emplace_back();
        roll.description = names.Text(row) + " " + type;
        // Only exact halves are kept: 35.5 shows as "35.50 in", while 841 mm, which is 33.11
        // inches, becomes "33 in".
        const bool isHalf = std::ceil(told) - told == 0.5;
        roll.width = static_cast<float>(isHalf ? told : std::round(told));
        roll.size = Format(isHalf ? "%.2f in" : "%.0f in", static_cast<double>(roll.width));
        roll.state = "Online";
        roll.feedKind = "Normal";
        roll.mediaKind = type.empty() ? KindFromName(mediaNames.Text(row)) : type;
    }
    return media;
}

Result<int> CGenericSnmpPrinterManager::ReadPrinterStatus() {
    // Shorter tables are those of agents that don't know their printer.
    constexpr size_t kDeviceValues = 6, kPrinterValues = 2;
    std::vector<OutputOID> values;
    // The order matters: the devices' table is only checked for its length, and the printers'
    // table is walked last because values[0] is taken from what the last walk left.
    for (const auto& [table, count] : {std::pair(kDevices, kDeviceValues), std::pair(kPrinters, kPrinterValues)}) {
        const Status told = Walk(table, values, count);
        if (values.size() < count) return told ? Error{"The agent doesn't know its printer's state."} : told.Failure();
    }
    return values[0].integer;
}

std::optional<std::vector<_tagJobInfo>> CGenericSnmpPrinterManager::ReadJobTable() {
    std::vector<OutputOID> values;
    // The outcome doesn't count: texts that came before a failure are used, and only a walk
    // without values means that there is no such table.
    static_cast<void>(Walk(kXeroxJobs, values));
    if (values.empty()) return std::nullopt;
    std::vector<_tagJobInfo> jobs;
    // The names come first, then the further texts of all jobs, block by block.
    static constexpr std::string _tagJobInfo::*kBlocks[] = {&_tagJobInfo::text4, &_tagJobInfo::text6,
                                                            &_tagJobInfo::sender};
    // For each block, the index of the job that gets its next text: texts are matched to jobs by
    // their order, not by their numbers.
    std::array<size_t, std::size(kBlocks)> next{};
    for (const OutputOID& value : values) {
        std::vector<std::string> parts;
        SplitString(value.name.substr(std::min(value.name.size(), kXeroxJobs.size())), ".", parts);
        if (parts.size() < 2 || parts[1] != "3") continue;
        // Number 205 lies in block 2 and fills text6; 1 to 100 are names, 101 to 200 text4, 301 to
        // 400 sender. Zero would also fall into block 0 by integer division, so it is tested for
        // itself.
        const int number = ToInt(parts[0]), block = (number - 1) / 100;
        if (number < 1 || block > static_cast<int>(std::size(kBlocks))) continue;
        if (block == 0) {
            jobs.emplace_back().jobName = value.text;
            jobs.back().jobNumber = number;
        } else if (size_t& at = next[static_cast<size_t>(block) - 1]; at < jobs.size()) {
            jobs[at++].*kBlocks[block - 1] = value.text;
        }
    }
    return jobs;
}
