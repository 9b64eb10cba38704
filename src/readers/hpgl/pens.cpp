#include "readers/hpgl/pens.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "drawing/units.h"
#include "readers/hpgl/instructions.h"

// SP, NP, PC, CR, PW, WU, SV, LA, LT and UL.

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;

int Whole(double value) { return static_cast<int>(value); }
bool Within(double value, double low, double high) { return value >= low && value <= high; }

void HpglSelectPen(HpglContext& context, HpglArguments a) { SelectPen(context, a.empty() ? 0 : a[0]); }

void HpglNumberOfPens(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    if (a.empty()) context.penCount = kPensByDefault;
    else if (a[0] != 0)
        context.penCount = static_cast<int>(std::bit_ceil(static_cast<uint32_t>(std::clamp(a[0], 2.0, 256.0))));
}

void HpglColorRange(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    context.colourRange = {0, 255, 0, 255, 0, 255};
    if (a.size() < 6) return;
    std::ranges::copy(a.first(6), context.colourRange.begin());
    for (size_t i = 0; i < 6; i += 2)
        if (context.colourRange[i] > context.colourRange[i + 1])
            std::swap(context.colourRange[i], context.colourRange[i + 1]);
}

uint32_t ColourOf(const HpglContext& context, HpglArguments components) {
    uint32_t colour = 0;
    for (size_t i = 0; i < components.size(); ++i) {
        const double black = context.colourRange[2 * i], white = context.colourRange[2 * i + 1];
        if (white == black) continue;
        const double part = (std::clamp(components[i], black, white) - black) / (white - black);
        colour |= static_cast<uint32_t>(part * 255) << 8 * i;
    }
    return colour;
}

void HpglPenColor(HpglContext& context, HpglArguments a) {
    const int count = context.penCount, pen = a.empty() ? -1 : Whole(std::clamp(a[0], 0.0, count - 1.0));
    if (!context.polygonMode) {
        FlushPen(context);
        const auto set = [&](int number, uint32_t colour) {
            HpglPen& changed = context.pens[static_cast<size_t>(number)];
            changed.colour = colour;
            changed.isGiven = true;
        };
        if (pen < 0) {
            set(0, kWhite);
            for (int i = 1; i < count; ++i) set(i, count < 3 ? 0 : static_cast<uint32_t>(i) * 0x010101);
        } else if (count < 3) {
            set(pen, pen == 0 ? kWhite : 0);
        } else {
            set(pen, a.size() < 4 ? 0 : ColourOf(context, a.subspan(1, 3)));
        }
    }
    if (pen >= 0) context.paletteChanges |= 0x80 | (pen == 0) | (pen == 1) << 1;
}

void HpglPenWidth(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    if (a.empty()) return ResetPenWidths(context);
    // A relative width is a percentage of the diagonal.
    const double width = context.penWidthRelative ? context.GetDiagonal() * a[0] / 100 / kPlotUnitsPerMillimetre : a[0];
    const auto limited = static_cast<float>(std::clamp<double>(width, HpglPen::kMinimumWidth, HpglPen::kMaximumWidth));
    if (a.size() < 2)
        for (HpglPen& pen : context.pens) pen.width = limited;
    else if (Within(a[1], 0, 255)) context.pens[static_cast<size_t>(a[1])].width = limited;
}

void HpglPenWidthUnit(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    context.penWidthRelative = !a.empty() && a[0] == 1;
    if (a.empty() || !Within(a[0], 0, 1)) ResetPenWidths(context);
}

void HpglScreenedVectors(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    struct Screen {
        int type, low, high, otherwise;  // of the first option
    };
    constexpr Screen kScreens[] = {{1, 0, 100, 50}, {2, 1, 8, 1}, {21, 1, 6, 0}, {22, -32768, 32767, 0}};
    const int type = a.empty() ? 0 : Whole(a[0]);
    const auto* const screen = std::ranges::find(kScreens, type, &Screen::type);
    if (screen == std::end(kScreens)) {
        context.screenType = 0;
        return;
    }
    const bool known = context.screenType == type;
    context.screenType = type;
    if (a.size() > 1) context.screenOption1 = Within(a[1], screen->low, screen->high) ? Whole(a[1]) : screen->otherwise;
    else if (!known) context.screenOption1 = type == 21 ? 1 : screen->otherwise;
    if (a.size() > 2) context.screenOption2 = type == 2 && a[2] == 1;
    else if (!known) context.screenOption2 = 0;
}

void HpglLineAttributes(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    if (a.size() < 2) {
        context.lineCap = 0x200, context.lineJoin = 0x2000, context.miterLimit = 5;
        return;
    }
    // By the instruction's values; the first entry stands for all others.
    constexpr int kEnds[] = {0x200, 0x200, 0x100, 0x300, 0};
    constexpr int kJoins[] = {0x2000, 0x2000, 0x3000, 0x4000, 0, 0x1000, 0x5000};
    for (size_t i = 0; i + 1 < a.size(); i += 2) {
        const double value = a[i + 1];
        if (a[i] == 1) context.lineCap = kEnds[Within(value, 0, 4) ? Whole(value) : 0];
        else if (a[i] == 2) context.lineJoin = kJoins[Within(value, 0, 6) ? Whole(value) : 0];
        else if (a[i] == 3) context.miterLimit = static_cast<float>(value);
    }
}

void HpglLineType(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    HpglLinePattern& now = context.lineType;
    HpglLinePattern& saved = context.savedLineType;
    if (a.empty()) {
        saved = now;
        now.present = 0;
        return;
    }
    if (a[0] == 99) {
        if (!now.present) now = saved;
    } else if (Within(a[0], -8, 8)) {
        now.present = 1;
        now.number = Whole(a[0]);
        now.unit = a.size() > 2 && Within(a[2], 0, 1) ? Whole(a[2]) : saved.unit;
        if (a.size() > 1 && a[1] > 0)
            now.patternLength = static_cast<float>(now.unit ? a[1] : context.GetDiagonal() / 100 * a[1]);
        else if (saved.patternLength > 0 && saved.unit == now.unit)
            now.patternLength = saved.patternLength;
        else
            now.patternLength =
                static_cast<float>(0.04 * context.GetDiagonal() / (now.unit ? kPlotUnitsPerMillimetre : 1));
    }
    saved.patternLength = now.patternLength;
    saved.unit = now.unit;
}

/// The same pattern, beginning and ending with half of its first dash.
LineTypeDefinition AdaptiveTwin(const LineTypeDefinition& fixed) {
    LineTypeDefinition twin = fixed;
    twin.lineType = -fixed.lineType;
    const auto count = static_cast<size_t>(fixed.count);
    if (count % 2 == 0) {
        twin.segments[0] /= 2;
        const size_t last = std::min(count, twin.segments.size() - 1);
        twin.segments[last] = twin.segments[0];
        twin.count = static_cast<int32_t>(last + 1);
    } else {
        twin.segments[0] = twin.segments[count - 1] = (fixed.segments[0] + fixed.segments[count - 1]) / 2;
    }
    return twin;
}

void HpglUserLineType(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    FlushNodeBuffer(context);
    _tagPlotPage& page = context.Page();
    if (a.empty()) {
        SetDefaultLineTypes(context);
        for (const auto* types : {&context.fixedLineTypes, &context.adaptiveLineTypes})
            for (const LineTypeDefinition& type : *types) page.AddLineType(type);
        return;
    }
    const int index = Whole(a[0]);
    if (index == 0 || !Within(index, -8, 8)) return;
    const auto at = static_cast<size_t>(std::abs(index) - 1);
    LineTypeDefinition& type = (index > 0 ? context.fixedLineTypes : context.adaptiveLineTypes)[at];
    type = *DefaultLineType(index);
    if (a.size() > 1) {
        type.segments = {};
        type.count = static_cast<int32_t>(std::min(a.size() - 1, type.segments.size()));
        for (size_t i = 0; i < static_cast<size_t>(type.count); ++i) type.segments[i] = static_cast<float>(a[i + 1]);
    }
    page.AddLineType(type);
    if (index > 0 && a.size() > 1) page.AddLineType(context.adaptiveLineTypes[at] = AdaptiveTwin(type));
}

constexpr HpglInstruction kInstructions[] = {
    {"SP", "c", 0, HpglSelectPen},
    {"NP", "i", 0, HpglNumberOfPens},
    {"PC", "caaa", 0, HpglPenColor},
    {"CR", "rrrrrr", 0, HpglColorRange},
    {"PW", "ac", 0, HpglPenWidth},
    {"WU", "i", 0, HpglPenWidthUnit},
    {"SV", "iii", 0, HpglScreenedVectors},
    {"LA", "ninina", 0, HpglLineAttributes},
    {"LT", "iai", 0, HpglLineType},
    {"UL", "iaaaaaaaaaaaaaaaaaaaa", 0, HpglUserLineType},
};

}  // namespace

void SelectPen(HpglContext& context, double pen) {
    if (context.polygonMode) return;
    FlushPen(context);
    context.penChosen = true;
    const int number = Whole(std::clamp(pen, 0.0, 8388607.0));
    context.selectedPen = number > context.penCount ? (number - 1) % (context.penCount - 1) + 1 : number;
}

void ResetPenWidths(HpglContext& context) {
    const double relative = context.GetDiagonal() * 0.001 / kPlotUnitsPerMillimetre;
    for (HpglPen& pen : context.pens)
        pen.width = context.penWidthRelative ? static_cast<float>(relative) : HpglPen::kDefaultWidth;
}

std::span<const HpglInstruction> PenInstructions() { return kInstructions; }
