#pragma once

#include <span>
#include <string_view>

struct HpglContext;

/// The numeric parameters that were given, limited by their kind. Parameters can't be skipped, so what is missing is
/// missing at the end.
using HpglArguments = std::span<const double>;

/// One instruction of the language.
struct HpglInstruction {
    static constexpr int kMaxArguments = 24;

    char name[3];
    /// A letter for each parameter that is read before the handler runs; a '+' behind the last one repeats it.
    ///   c coordinate, limited to -8388608 to 8388607
    ///   a angle or other small number: outside -32768 to 32768 it becomes -8388608 or 8388608, which no range holds
    ///   i whole number of that size
    ///   n whole number, r any number
    const char* parameters;
    /// With fewer the instruction is left out (error 4).
    int required;
    /// Handlers that read more (points, texts) take it from the context's input.
    void (*run)(HpglContext& context, HpglArguments arguments);
};

// The instructions by the file that holds them. A pair of letters in none of them is passed over.
std::span<const HpglInstruction> PenMoveInstructions();
std::span<const HpglInstruction> PolygonInstructions();
std::span<const HpglInstruction> SetupInstructions();
std::span<const HpglInstruction> PenInstructions();
std::span<const HpglInstruction> LabelInstructions();

/// Reads instructions from the context's input until an escape sequence ends the section, or the data ends. The input
/// then stands at that ESC.
void HpglScanInstructions(HpglContext& context);

/// Whether most pairs of letters in a text name no instruction. Nothing is drawn for this.
bool HpglIsOtherText(std::string_view text);
