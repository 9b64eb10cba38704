#include "devices/pjl_commands.h"

#include <algorithm>

#include "platform/text.h"

namespace {

/// "LPARM" and "IPARM" select a language or an interface; they stand before a colon.
bool IsParm(const std::string& key) { return SameNoCase(key, "LPARM") || SameNoCase(key, "IPARM"); }

std::string BlankBefore(const std::string& text) { return text.empty() ? "" : " " + text; }
std::string BlankAfter(const std::string& text) { return text.empty() ? "" : text + " "; }

}  // namespace

std::string PJLCommandLine::GetArgument(std::string_view key) const {
    const auto found =
        std::ranges::find_if(arguments, [&](const KeyValuePair& pair) { return SameNoCase(pair.key, key); });
    return found == arguments.end() ? "" : found->value;
}

std::string CDVCommand::Arguments(Show show, std::string_view end) const {
    std::string text;
    for (const auto& [key, value] : m_line.arguments) {
        text += key;
        if (show == Show::Pairs || (show == Show::KeysAndParms && IsParm(key)))
            text += (IsParm(key) ? " : " : " = ") + value;
        text += end;
    }
    return text;
}

std::string CDVCommand::Words(Show show, const std::string& argument) const {
    return Arguments(show) + BlankAfter(m_line.text) + BlankAfter(argument);
}

std::string CDVCommand::Line(const std::string& rest) const {
    return TrimBlanks(m_line.prefix + " " + m_line.keyword + " " + rest) + "\n";
}

std::string CUELCommand::BuildCommand(const std::string& argument) const {
    return m_line.prefix + BlankBefore(argument);
}
std::string CPJLCommentCommand::BuildCommand(const std::string& argument) const {
    return Line(m_line.text + BlankBefore(argument));
}
std::string CPJLEnterCommand::BuildCommand(const std::string& argument) const {
    return kUel + BuildLine(argument) + kUel;
}
std::string CPJLEnterCommand::BuildLine(const std::string& argument) const {
    return Line(Arguments(Show::Pairs) + m_line.text + argument);
}
std::string CPJLJobCommand::BuildCommand(const std::string& argument) const {
    return Line(Words(Show::Pairs, argument));
}
std::string CPJLEojCommand::BuildCommand(const std::string& argument) const {
    return CPJLJobCommand::BuildCommand(argument) + kUel;
}
std::string CPJLSetCommand::BuildCommand(const std::string& argument) const {
    return Line(Words(Show::Pairs, argument));
}
std::string CPJLDefaultCommand::BuildCommand(const std::string& argument) const {
    return Line(Arguments(Show::Pairs, "") + BlankBefore(m_line.text) + BlankBefore(argument));
}
std::string CPJLResetCommand::BuildCommand(const std::string&) const { return Line(""); }
std::string CPJLInquireCommand::BuildCommand(const std::string& argument) const {
    return Line(Words(Show::KeysAndParms, argument));
}
std::string CPJLEchoCommand::BuildCommand(const std::string& argument) const {
    return m_line.prefix + " " + m_line.keyword + " " + BlankAfter(m_line.text) + BlankAfter(argument) + "\n";
}
std::string CPJLInfoCommand::BuildCommand(const std::string& argument) const {
    return Line(Words(Show::Keys, argument));
}
