#include <algorithm>
#include <array>
#include <cmath>

#include "readers/hpgl/context.h"
#include "readers/hpgl/instructions.h"

namespace {

constexpr int kEscape = 27;

/// The instructions by their two letters.
class InstructionTable {
public:
    InstructionTable() {
        for (const auto instructions : {PenMoveInstructions(), PolygonInstructions(), SetupInstructions(),
                                        PenInstructions(), LabelInstructions()})
            for (const HpglInstruction& instruction : instructions)
                m_entries[Index(instruction.name[0], instruction.name[1])] = &instruction;
    }
    const HpglInstruction* Find(int first, int second) const { return m_entries[Index(first, second)]; }

private:
    static size_t Index(int first, int second) { return static_cast<size_t>((first - 'A') * 26 + second - 'A'); }
    std::array<const HpglInstruction*, 26 * 26> m_entries{};
};

double Limited(char kind, double value) {
    constexpr double kLowest = -8388608, kHighest = 8388607, kBeyond = 8388608;
    switch (kind) {
        case 'c': return std::clamp(value, kLowest, kHighest);
        case 'a': return value < -32768 ? kLowest : value > 32768 ? kBeyond : value;
        case 'i': value = std::trunc(value); return value < -32768 ? kLowest : value > 32767 ? kHighest : value;
        case 'n': return std::trunc(std::clamp(value, -2147483648.0, 2147483647.0));
        default: return value;
    }
}

void Dispatch(HpglContext& context, const HpglInstruction& instruction) {
    std::array<double, HpglInstruction::kMaxArguments> values;
    size_t count = 0;
    double value;
    for (const char* kind = instruction.parameters; *kind && count < values.size(); ++count) {
        if (!context.input.ReadNumber(value)) break;
        values[count] = Limited(*kind, value);
        if (kind[1] != '+') ++kind;
    }
    context.error = count < static_cast<size_t>(instruction.required) ? 4 : 0;
    if (!context.error) instruction.run(context, {values.data(), count});
}

/// An escape sequence that isn't for this language; its letters must not be taken for instructions.
void SkipEscape(HpglCursor& input) {
    const auto digits = [&] {
        int number = 0;
        while ((input.Peek() >= '0' && input.Peek() <= '9') || input.Peek() == '-' || input.Peek() == '+') {
            const int byte = input.Next();
            if (byte >= '0' && byte <= '9') number = std::min(number * 10 + byte - '0', 100'000'000);
        }
        return number;
    };
    switch (input.Peek()) {
        case 'E': input.Next(); return;  // reset
        case '.': {                      // plotter control: ESC . letter, or with parameters to a colon
            input.Next();
            input.Next();
            const size_t behind = input.Position();
            do digits();
            while (input.Peek() == ';' && input.Next());
            if (input.Peek() == ':') input.Next();
            else input.MoveTo(behind);
            return;
        }
        case '&':
        case '*':
        case '(':
        case ')': {                      // a printer's setting: ends with a capital letter; W is followed by data
            input.Next();
            if (input.Peek() >= 'a' && input.Peek() <= 'z') input.Next();
            int number = digits();
            while (input.Peek() >= 'a' && input.Peek() <= 'z') input.Next(), number = digits();
            if (input.Peek() < '@' || input.Peek() > 'Z') return;
            if (input.Next() == 'W') input.MoveTo(input.Position() + static_cast<size_t>(number));
            return;
        }
        default: return;
    }
}

}  // namespace

void HpglScanInstructions(HpglContext& context) {
    static const InstructionTable table;
    HpglCursor& input = context.input;
    int first = 0;  // of the pair of letters that names an instruction; 0 = none yet
    while (!input.AtEnd()) {
        const int byte = input.Next();
        const int letter = byte & 0xDF;
        if (letter >= 'A' && letter <= 'Z') {
            if (!first) {
                first = letter;
                continue;
            }
            const HpglInstruction* const instruction = table.Find(first, letter);
            first = 0;
            ++(instruction ? context.known : context.unknown);
            if (instruction) Dispatch(context, *instruction);
            if (!context.Report(input.Position())) return;
        } else if (byte == kEscape) {
            if (input.IsSectionEscape()) {
                input.MoveTo(input.Position() - 1);
                return;
            }
            SkipEscape(input);
        } else if (byte == '"') {  // the text of an instruction that is passed over
            input.MoveTo(input.Position() - 1);
            (void)input.ReadQuotedString();
            first = 0;
        } else if (byte != ' ' && byte != ',' && byte != '\r' && byte != '\n') {
            first = 0;
        }
    }
}
