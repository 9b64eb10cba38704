/*
 * Holds the table of printer models and hands it out as an array of fixed-layout records. The
 * short table kModels is what one edits; kEntries is worked out from it during compilation, with
 * the traits spread over the records' flags and the texts copied into their fields. GetDeviceList,
 * the module's one entry, only returns the finished array, so no order of calls is needed and
 * threads may share the result.
 */
#include "devices/stocklist/stocklist.h"

#include <array>
#include <string_view>

namespace {

// Bits, joined with | in the table. They have no meaning outside this file: the records carry a
// field of its own for each property.
enum Trait : unsigned {
    kSmall = 1, kColor = 2, kScans = 4,
    kController = 8,  // the program connects to it
    kSnmp = 16, kLpr = 32, kDriver = 64, kTwain = 128,
    // Takes the place of kScans for a device that can't print: it clears isPrinter and sets
    // isScanner.
    kScansOnly = 256
};

/// Width in inches, resolution in dots per inch. The last number is the printer type, which selects the family.
struct Model {
    int id;
    std::string_view maker, name;
    float width;
    int rolls, trays, resolution;
    unsigned traits;
    // One maker may have several types: the HP models use 4, 10 and 13.
    int type;
};

// The maker is also the first part of deviceName, and kRoz, kXerox and kHp choose jobSubmitHeaders
// below. Another spelling here therefore changes the names by which models are found.
constexpr std::string_view kOce = "OCE", kRoz = "ROZ", kXerox = "Xerox", kHp = "HP", kGeneric = "Generic",
                           kRicoh = "Ricoh", kFuji = "XeroxFuji", kCanon = "Canon", kSeiko = "Seiko", kCadg = "CADG";

// Devices don't keep the ids, so a model may go; what is in use finds its model by the name.
constexpr Model kModels[] = {
    {101, kOce, "TDS100", 36, 1, 0, 600, kController | kLpr, 1},
    {102, kOce, "TDS300", 36, 2, 0, 600, kController | kLpr | kScans, 1},
    {103, kOce, "TDS400", 36, 2, 0, 600, kController | kLpr | kScans, 1},
    {104, kOce, "TDS450", 36, 4, 0, 600, kController | kLpr | kScans, 1},
    {105, kOce, "TDS600", 36, 5, 0, 400, kController | kLpr | kScans, 1},
    {106, kOce, "TDS700", 36, 6, 0, 600, kController | kLpr | kScans, 1},
    {107, kOce, "TDS800", 36, 6, 0, 400, kController | kLpr | kScans, 1},
    {108, kOce, "TDS860", 36, 6, 0, 400, kController | kLpr | kScans, 1},
    {109, kOce, "TCS300", 42, 1, 0, 600, kController | kLpr | kScans | kColor, 1},
    {110, kOce, "TCS400", 42, 3, 0, 600, kController | kLpr | kScans | kColor, 1},
    {111, kOce, "TCS500", 42, 3, 0, 600, kController | kLpr | kScans | kColor, 1},
    {112, kOce, "PlotWave 300", 36, 2, 0, 600, kController | kLpr | kScans, 1},
    {113, kOce, "PlotWave 900", 36, 6, 0, 600, kController | kLpr | kScans, 1},
    {114, kOce, "ColorWave 300", 36, 2, 0, 600, kController | kLpr | kScans | kColor, 1},
    {115, kOce, "ColorWave 600", 42, 6, 0, 600, kController | kLpr | kColor, 1},

    {201, kRoz, "Printer", 36, 2, 1, 600, kController | kScans, 2},
    {202, kRoz, "KC80", 36, 4, 1, 600, kController | kScans | kColor, 2},

    {301, kXerox, "510", 36, 2, 0, 400, kController | kScans, 3},
    {302, kXerox, "721P", 36, 4, 0, 400, kController, 3},
    {303, kXerox, "6030", 36, 2, 0, 600, kController | kScans, 3},
    {304, kXerox, "6050", 36, 4, 0, 600, kController | kScans, 3},
    {305, kXerox, "6204", 36, 2, 1, 600, kController | kScans, 3},
    {306, kXerox, "6279", 36, 4, 1, 600, kController | kScans, 3},

    {401, kHp, "HP-GL/2 plotter", 36, 1, 0, 600, kColor, 4},
    {402, kHp, "DesignJet T1100", 44, 1, 0, 600, kController | kSnmp | kColor, 10},
    {403, kHp, "DesignJet T1200", 44, 2, 0, 600, kController | kSnmp | kColor, 10},
    {404, kHp, "DesignJet T7100", 42, 3, 0, 600, kController | kSnmp | kColor, 10},
    {405, kHp, "DesignJet 4500", 42, 2, 0, 600, kController | kSnmp | kColor, 10},
    {406, kHp, "PageWide XL 4000", 40, 2, 0, 600, kController | kScans | kColor, 13},
    {407, kHp, "PageWide XL 5000", 40, 4, 0, 600, kController | kScans | kColor, 13},
    {408, kHp, "PageWide XL 8000", 40, 6, 0, 600, kController | kColor, 13},

    {501, kGeneric, "Plotter", 36, 1, 0, 600, kColor, 0},
    {502, kGeneric, "LPR printer", 36, 1, 0, 600, kLpr, 0},
    {503, kGeneric, "System printer", 36, 1, 1, 600, kDriver | kColor, 0},
    {504, kGeneric, "Office printer", 11, 0, 2, 600, kDriver | kSmall | kColor, 0},
    {505, kGeneric, "Twain scanner", 36, 0, 0, 600, kScansOnly | kTwain | kColor, 5},

    {601, kRicoh, "Aficio MP W2400", 36, 2, 1, 600, kController | kSnmp | kScans, 7},
    {602, kRicoh, "Aficio MP W3600", 36, 2, 1, 600, kController | kSnmp | kScans, 7},
    {603, kRicoh, "Aficio MP W5100", 36, 2, 1, 600, kController | kSnmp | kScans, 7},

    {701, kFuji, "DocuWide 3035", 36, 2, 1, 600, kController | kSnmp | kScans, 8},
    {702, kFuji, "DocuWide 6035", 36, 4, 1, 600, kController | kSnmp | kScans, 8},

    {801, kCanon, "iPF700", 36, 1, 0, 600, kColor, 9},
    {802, kCanon, "iPF750", 36, 1, 0, 600, kColor, 9},
    {803, kCanon, "iPF820", 44, 2, 0, 600, kColor, 9},

    {901, kSeiko, "LP-1020", 36, 2, 0, 600, kController | kSnmp | kScans, 11},
    {902, kSeiko, "LP-1030", 36, 2, 0, 600, kController | kSnmp | kScans, 11},
    {903, kSeiko, "LP-2050", 36, 4, 0, 600, kController | kSnmp | kScans, 11},

    {1001, kCadg, "AGC", 36, 1, 0, 600, kColor, 12},
    {1002, kCadg, "BYHX", 36, 1, 0, 600, kColor, 12},
};

// Joins the parts and ends them with a zero: "OCE", " " and "TDS100" give "OCE TDS100" with the
// zero at index 10. A field of 32 thus takes 31 characters at most. The size is deduced from the
// field, so a changed record needs no change here.
template <size_t size>
constexpr void Write(char (&field)[size], std::initializer_list<std::string_view> parts) {
    size_t at = 0;
    for (const std::string_view part : parts)
        for (const char c : part) field[at++] = c;  // too long: it doesn't compile
    field[at] = 0;
}

// Being constexpr, this runs in the compiler, which is what turns a text that is too long into an
// error there; nothing is left to do when the module is loaded.
constexpr auto kEntries = [] {
    // The braces zero the whole array. Fields that the loop doesn't set, such as passThruSubmit,
    // frontToBack and the reserved bytes, stay 0.
    std::array<_tagDeviceListEntry, std::size(kModels)> entries{};
    for (size_t i = 0; i < entries.size(); ++i) {
        const Model& model = kModels[i];
        _tagDeviceListEntry& entry = entries[i];
        // Given several bits, this is 1 when at least one of them is set; isScanner relies on
        // that.
        const auto has = [&](unsigned trait) { return static_cast<uint8_t>((model.traits & trait) != 0); };
        entry.id = model.id;
        Write(entry.deviceName, {model.maker, " ", model.name});
        Write(entry.manufacturer, {model.maker});
        Write(entry.model, {model.name});
        Write(entry.displayName, {model.name});
        entry.enabled = 1;
        entry.isPrinter = !has(kScansOnly);
        entry.isScanner = has(kScans | kScansOnly);
        entry.isSmallFormat = has(kSmall);
        entry.isLargeFormat = !has(kSmall);
        entry.isColor = has(kColor);
        entry.isController = has(kController);
        entry.useSnmp = has(kSnmp);
        entry.useLpr = has(kLpr);
        entry.useDriver = has(kDriver);
        entry.useTwain = has(kTwain);
        entry.maxPrintWidth = model.width;
        entry.rolls = static_cast<int16_t>(model.rolls);
        entry.trays = static_cast<int16_t>(model.trays);
        // Chosen by the maker's whole key, not by the type: "XeroxFuji" isn't "Xerox" and gets 1,
        // and all HP models get 5 though their types differ.
        entry.jobSubmitHeaders = model.maker == kRoz ? 3 : model.maker == kXerox ? 4 : model.maker == kHp ? 5 : 1;
        entry.maxResolution = static_cast<float>(model.resolution);
        entry.printerType = static_cast<int16_t>(model.type);
        // The table has models of 400 and 600 only. One with another resolution would also get the
        // list up to 600, so it needs a case here.
        Write(entry.resolutions, {model.resolution == 400 ? "200,300,400" : "200,300,400,600"});
    }
    return entries;
}();

}  // namespace

// C linkage keeps the plain name, and the visibility exports it even when the module is built with
// hidden symbols. The count is written without a test, so it must not be null. The entries are
// static and last as long as the module is loaded.
extern "C" [[gnu::visibility("default")]] const _tagDeviceListEntry* GetDeviceList(int* count) {
    *count = static_cast<int>(kEntries.size());
    return kEntries.data();
}
