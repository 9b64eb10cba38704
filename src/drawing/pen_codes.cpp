/*
 * Translates the numeric codes of a pen entry into the words shown to the user and back, using
 * small constant tables. Lookups never fail: an unknown code or name falls back to a fixed entry,
 * so a caller can't tell a miss from a real match on that entry.
 */
#include "drawing/pen_codes.h"

#include "drawing/pen_set.h"
#include "drawing/units.h"

namespace {

// The position is the grey index, so the order must stay. The steps are uneven: index 12 is 35%,
// index 13 is 20%.
constexpr GreyLevel kGreyLevels[17] = {
    {"100% Black", "100%"},   {"90% Black", "  90%  "}, {"85% Black", "  85%  "}, {"80% Black", "  80%  "},
    {"75% Black", "  75%  "}, {"70% Black", "  70%  "}, {"65% Black", "  65%  "}, {"60% Black", "  60%  "},
    {"55% Black", "  55%  "}, {"50% Black", "  50%  "}, {"45% Black", "  45%  "}, {"40% Black", "  40%  "},
    {"35% Black", "  35%  "}, {"20% Black", "  20%  "}, {"15% Black", "  15%  "}, {"10% Black", "  10%  "},
    {"0% Black", "  0%  "},
};

struct CodeName {
    int code;
    const char* name;
};

// The first entry of each stands for everything unknown.
constexpr CodeName kLineStyles[] = {{0, "Solid"}, {1, "Dash"}, {2, "Dot"}, {3, "DashDot"}, {4, "DashDotDot"}};
// The values are those of MarkerLineEnd and, for the joins below, of MarkerLineJoin.
constexpr CodeName kEndCaps[] = {{0, "Round"}, {256, "Square"}, {512, "Flat"}};
constexpr CodeName kEffects[] = {{kEffectTransparent, "Transparent"}, {kEffectOpaque, "Opaque"}, {kEffectXor, "XOR"}};
constexpr CodeName kJoins[] = {{0, "Round"}, {4096, "Bevel"}, {8192, "Miter"}};

std::string NameOf(std::span<const CodeName> names, int code) {
    for (const auto& entry : names)
        if (entry.code == code) return entry.name;
    return names[0].name;
}

int CodeOf(std::span<const CodeName> names, const std::string& name) {
    for (const auto& entry : names)
        if (name == entry.name) return entry.code;
    return names[0].code;
}

// FindWidthUnit uses the unit code as the position, so the rows must keep the order of the codes.
// The steps are 1/400 inch, such as 25.4 / 400 = 0.0635 mm.
constexpr WidthUnit kWidthUnits[] = {
    {kUnitInch, "Inches", "Width (Inches)", "in.", 0.0025},
    {kUnitMillimetre, "Metric", "Width (mm)", "mm.", 0.0635},
    {kUnitTenthMillimetre, nullptr, "Width (0.1 mm)", "0.1 mm", 0.635},
    {kUnitPixel, "Pixels", "Width (px)", "px.", 1},
};

}  // namespace

std::span<const GreyLevel, 17> GreyLevels() { return kGreyLevels; }

// The text is empty for an index outside the table, unlike the other names, which fall back to a
// first entry.
std::string GreyLevelName(int index) { return index >= 0 && index < 17 ? kGreyLevels[index].name : ""; }

int GreyIndexFromName(const std::string& name) {
    for (int i = 0; i < 17; ++i)
        if (name == kGreyLevels[i].name) return i;
    // The same result as for "100% Black".
    return 0;
}

std::string LineStyleName(int code) { return NameOf(kLineStyles, code); }
std::string EndCapName(int code) { return NameOf(kEndCaps, code); }
std::string EffectName(int code) { return NameOf(kEffects, code); }
std::string JoinName(int code) { return NameOf(kJoins, code); }
int LineStyleFromName(const std::string& name) { return CodeOf(kLineStyles, name); }
int EndCapFromName(const std::string& name) { return CodeOf(kEndCaps, name); }
int EffectFromName(const std::string& name) { return CodeOf(kEffects, name); }
int JoinFromName(const std::string& name) { return CodeOf(kJoins, name); }

const WidthUnit& FindWidthUnit(int unit) { return kWidthUnits[unit >= 0 && unit < 4 ? unit : kUnitMillimetre]; }

std::span<const WidthUnit> WidthUnits() { return kWidthUnits; }
