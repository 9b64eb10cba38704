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

/// The next two letters that can name an instruction; false at the ESC that ends the section, and at the end.
bool FindPair(HpglCursor& input, int& first, int& second) {
    first = 0;
    while (!input.AtEnd()) {
        const int byte = input.Next();
        const int letter = byte & 0xDF;
        if (letter >= 'A' && letter <= 'Z') {
            second = letter;
            if (first) return true;
            first = letter;
        } else if (byte == kEscape) {
            if (input.IsSectionEscape()) {
                input.MoveTo(input.Position() - 1);
                return false;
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
    return false;
}

/// Passes over the text that some instructions bring, since its letters name nothing. False when the two letters tell
/// nothing about the file: other texts have words with them.
bool SkipText(HpglCursor& input, std::string_view name, uint8_t& terminator) {
    const auto skipTo = [&](const char* ends) {
        input.MoveTo(input.Position() + std::min(input.Rest().find_first_of(ends), input.Rest().size()));
    };
    if (name == "PE") {
        skipTo("; ");
        return input.Peek() != ' ';  // encoded lines have no blanks
    }
    if (name == "DT") {
        const int byte = input.Next();
        terminator = byte == ';' ? uint8_t{3} : static_cast<uint8_t>(byte);
    }
    if (name == "LB" || name == "BL") (void)input.ReadLabelText(terminator, false);
    else if (name != "CO") return true;
    else if (!input.ReadQuotedString()) skipTo(";\n");
    return false;
}

const InstructionTable& Instructions() {
    static const InstructionTable table;
    return table;
}

}  // namespace

void HpglScanInstructions(HpglContext& context) {
    const InstructionTable& table = Instructions();
    HpglCursor& input = context.input;
    for (int first, second; FindPair(input, first, second);) {
        const HpglInstruction* const instruction = table.Find(first, second);
        ++(instruction ? context.known : context.unknown);
        if (instruction) Dispatch(context, *instruction);
        if (!context.Report(input.Position())) return;
    }
}

bool HpglIsOtherText(std::string_view text) {
    constexpr int kEnough = 100;  // so many known pairs more than unknown ones show a plot before its end
    HpglCursor input(text);
    uint8_t terminator = 3;
    int known = 0, unknown = 0;
    for (int first, second; known < unknown + kEnough && FindPair(input, first, second);) {
        const HpglInstruction* const instruction = Instructions().Find(first, second);
        const std::string_view rest = input.Rest();
        if (instruction) {
            // One long line may be all that was read.
            const size_t numbers = std::min(rest.find_first_not_of("0123456789+-.,"), rest.size());
            if (SkipText(input, instruction->name, terminator)) known += 1 + static_cast<int>(numbers / 64);
        } else if (rest.substr(0, 1).find_first_of("0123456789+-;") != 0) {
            ++unknown;  // a word; an instruction of an old plotter has a number or its end here
        }
    }
    return known <= unknown && input.AtEnd();
}
