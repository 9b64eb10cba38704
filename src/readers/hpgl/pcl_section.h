#pragma once

#include <string_view>

#include "readers/hpgl/rtl_raster.h"

/// A value of an escape sequence with the letter behind it.
struct PclValue {
    double number = 0;
    int whole = 0;          // without the fraction; saturates
    bool relative = false;  // it has a sign
    char letter = 0;        // lower case
    bool last = false;      // the letter was a capital one
    size_t start = 0;       // of the value in the data
};

/// A section of RTL or PCL while it is read.
struct PclSection {
    PclSection(HpglContext& fileContext, std::string_view fileData, size_t position);

    /// Reads escape sequences up to the ESC of an "ESC%" or to the end.
    void PclParse();
    /// As ESC E.
    void ResetRtlState();

    bool AtEnd() const { return at >= data.size(); }
    /// Nothing at the end of the data; the position is then there too.
    std::optional<PclValue> ReadValue();
    /// The next bytes, which are passed over; fewer when the data ends.
    std::string_view Take(int count);

    void NewPage();
    /// Moves one coordinate of the cursor to a value in dots, or by it.
    static void Move(double& coordinate, double dots, bool relative) {
        coordinate = relative ? coordinate + dots : dots;
    }
    double DotsOfDecipoints(double value) const { return value / 720 * state.resolution; }
    /// The last or the only part of a raster; true when its transfers are read again from here.
    bool EndRaster();

    HpglContext& context;
    RtlRasterState& state;
    const std::string_view data;
    size_t at;
    const int pclMode;            // 1 PCL, 2 PCL3GUI, 0 RTL
    RtlRasterGraphics raster;
    int resetResolution = 0;

    RasterColour component;       // to be assigned to an index
    std::optional<RasterColour> foreground;
    RasterColour patternColour;   // of the fill pattern in force
    HpglPoint rectangle{1, 1};    // dots

    int downloadFont = 0, downloadCode = 0;
    enum class Download { None, Font, Character } download = Download::None;

private:
    void RunGroup(std::string_view group);
    /// True when the byte was a control character that groups pass over.
    bool SkipControl(char byte);
    size_t m_readTwice = 0;       // the end of what was gone through again for a raster's size
};

/// An escape sequence: ESC, the group, a value, the letter. Several values of a group may follow one another.
struct PclCommand {
    enum Rule : uint8_t { Always, UnlessLocked, UnlessScaled };
    static constexpr char kAnyLetter = '?';  // of all that stand behind
    char group[3];
    char letter;                  // lower case
    Rule rule;
    /// False ends the group.
    bool (*run)(PclSection& section, const PclValue& value);
};
std::span<const PclCommand> PclRasterCommands();
std::span<const PclCommand> PclColourCommands();
std::span<const PclCommand> PclPageCommands();

/// Behind ESC( or ESC).
void PclParseFont(PclSection& section);
/// Prints the bytes up to the next ESC at the cursor.
void PclDrawText(PclSection& section);
