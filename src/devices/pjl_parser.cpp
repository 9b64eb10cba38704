#include "devices/pjl_parser.h"

#include <algorithm>

#include "devices/wire_text.h"
#include "platform/text.h"

namespace {

std::string Quoted(const char* key, const std::string& text) { return std::string(key) + "=\"" + text + "\""; }

std::string UpperCase(std::string text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    return text;
}

std::string Collation(const XESJobHeaderInfo& job) {
    if (job.copies < 2 || !job.collate) return "OFF";
    return job.printerType == 3 ? "REVERSE" : "FORWARD";
}

/// Empty when nothing is to be said.
std::string MediaSource(const XESJobHeaderInfo& job, const char* kind) {
    if (job.source > 0) return "MEDIASOURCE=" + std::string(kind) + std::to_string(job.source);
    return job.source == 0 || job.source == -1 || job.source == -99 ? "MEDIASOURCE=AUTO" : "";
}

std::string FujiHeader(const XESJobHeaderInfo& job) {
    const auto preset = [](const std::string& argument) {
        return argument.empty() ? "" : CPJLDefaultCommand().BuildCommand(argument);
    };
    return CPJLResetCommand().BuildCommand("") + CPJLJobCommand().BuildCommand(Quoted("NAME", job.jobName)) +
           preset(Quoted("OWNER", job.owner)) + preset("COLLATIONENABLE=" + Collation(job)) +
           preset("COPIES=" + std::to_string(job.copies)) + preset(MediaSource(job, "TRAY")) +
           preset(job.mediaType.empty() ? "" : "MEDIATYPE=" + job.mediaType);
}

std::string WideFormatHeader(const XESJobHeaderInfo& job) {
    const auto set = [](const std::string& argument) {
        return argument.empty() ? "" : CPJLSetCommand().BuildCommand(argument);
    };
    std::string text = CPJLJobCommand().BuildCommand(Quoted("NAME", job.jobName)) + set(Quoted("OWNER", job.owner)) +
                       set("COLLATIONENABLE=" + Collation(job)) + set("COPIES=" + std::to_string(job.copies));
    const std::string mode = job.mediaMode == 2                         ? "SUBSTITUTE"
                             : job.mediaMode == 3 || job.mediaMode == 4 ? "SCALE"
                                                                        : "BLOCK";
    for (const char* media : {"PAPER", "FILM", "VELLUM"}) text += set("MM_MODE_" + std::string(media) + "=" + mode);
    if (!job.paper.empty()) text += set("PAPER=" + job.paper);
    if (!job.mediaType.empty()) {
        const std::string media = UpperCase(job.mediaType);
        text += set("MEDIATYPE=" + job.mediaType) + "@PJL COMMENT " + Quoted("XESMEDIASET NAME", media) + "\r\n" +
                set("MEDIANAME=" + media);
    }
    return text + set(MediaSource(job, "ROLL")) + set(job.rotation == -10 ? "PAGEROTATE=AUTO" : "PAGEROTATE=0") +
           set("PAGESCALING=" + std::to_string(job.scaling > 0 ? job.scaling : 100));
}

int ReadyStateOf(const std::string& state) {
    static constexpr struct {
        const char* state;
        int ready;
    } kStates[] = {{"IDLE", 1}, {"PROCESSING", 1}, {"PRINTING", 1}, {"PAUSED", 0}, {"INIT", 0}};
    const auto* found =
        std::ranges::find_if(kStates, [&](const auto& entry) { return SameNoCase(state, entry.state); });
    return found == std::end(kStates) ? -1 : found->ready;
}

constexpr char kSystemStatusEnd[] = "XES_SYS_STAT END", kRollsEnd[] = "ROLL COMMAND END";
constexpr char kEmptyLine[] = "@PJL \n";
constexpr const char* kRollVariables[] = {"SIZE", "TYPE", "STAT"};

std::string Begin() { return CUELCommand().BuildCommand("") + " "; }
std::string RollVariable(int roll, const char* name) { return "INROLL" + std::to_string(roll) + name; }

/// The line that ends a section, with its closing blank.
std::string EchoMarker(const char* words) {
    std::string line = CPJLEchoCommand().BuildCommand(words);
    line.pop_back();
    return line;
}

}  // namespace

std::string CPJLParser::WriteXESJobHeader(const XESJobHeaderInfo& job) {
    const bool fuji = job.printerType == 8;
    const CPJLSetCommand set;
    return kUel + std::string(kEmptyLine) + (fuji ? FujiHeader(job) : WideFormatHeader(job)) +
           set.BuildCommand("PSDEFAULTDMS=ON") + set.BuildCommand(Quoted("FILENAME", "pg1")) +
           CPJLEnterCommand().BuildLine(fuji ? "LANGUAGE=TIFF6" : "LANGUAGE=AUTO");
}

std::string CPJLParser::BuildNameArgument(const XESJobHeaderInfo& job) {
    return CPJLEojCommand().BuildCommand(Quoted("NAME", job.jobName));
}

std::string CPJLParser::BuildCancelRequest(const std::string& jobName) {
    return Begin() + CPJLCommentCommand().BuildCommand("XESCANCEL " + Quoted("NAME", WireText(jobName))) + kUel;
}

std::string CPJLParser::BuildVariablesRequest() {
    return Begin() + CPJLInfoCommand().BuildCommand("VARIABLES") + CPJLEchoCommand().BuildCommand(kVariablesEnd) + kUel;
}

void CPJLParser::ParseVariablesReply(const std::string& reply) {
    static constexpr int kUsual = 4, kMost = 64;  // more than any printer has
    if (!m_variables.ParseReply(reply)) return;
    const int rolls = ToInt(m_variables.GetCommandLine().GetArgument("TOTAL_ROLLS"));
    m_rolls = rolls > 0 && rolls <= kMost ? rolls : kUsual;
}

std::string CPJLParser::BuildRollInquiries(bool withUel) const {
    std::string text;
    for (int roll = 1; roll <= m_rolls; ++roll)
        for (const char* variable : kRollVariables)
            text += CPJLInquireCommand().BuildCommand(RollVariable(roll, variable));
    return withUel ? Begin() + text + kUel : text;
}

std::string CPJLParser::BuildStatusRequest() const {
    const std::string next = std::string(kEmptyLine) + kUel + Begin();
    const CPJLInfoCommand info;
    const CPJLEchoCommand echo;
    return Begin() + info.BuildCommand("XES_SYS_STAT") + echo.BuildCommand(kSystemStatusEnd) + next + kEmptyLine +
           BuildRollInquiries(false) + echo.BuildCommand(kRollsEnd) + next + info.BuildCommand("XESQUEUE") +
           kEmptyLine + echo.BuildCommand(kStatusEnd) + kUel;
}

bool CPJLParser::ParseStatusReply(const std::string& reply, XESStatusSnapshot& snapshot) {
    m_queue.jobs.clear();
    const std::string statusEnd = EchoMarker(kSystemStatusEnd), rollsEnd = EchoMarker(kRollsEnd);
    const size_t first = reply.find(statusEnd);
    if (first == reply.npos) return false;
    if (m_systemStatus.ParseReply(reply.substr(0, first))) {
        snapshot.systemStatus = m_systemStatus.systemStatus;
        m_state = m_systemStatus.systemStatus.STATE;
    }
    const size_t rolls = first + statusEnd.size(), second = reply.find(rollsEnd, rolls);
    if (second == reply.npos) return false;
    const auto read = ReadRolls(reply.substr(rolls, second - rolls));
    if (!read) return false;
    snapshot.rolls = *read;
    const size_t queue = second + rollsEnd.size();
    if (m_queue.ParseReply(reply.substr(queue, reply.find(EchoMarker(kStatusEnd), queue) - queue))) {
        std::erase(m_queue.jobs, XeroxJob{});
        snapshot.jobs = std::move(m_queue.jobs);
    }
    return true;
}

std::optional<XESRollStatus> CPJLParser::ReadRolls(const std::string& section) {
    m_roll.GetCommandLine().ClearArguments();
    std::vector<std::string> lines;
    SplitString(section, "\n", lines);
    const auto isEcho = [](const std::string& line) { return line.find("INQUIRE") != line.npos; };
    size_t answers = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (!isEcho(lines[i])) continue;
        const bool hasValue = i + 1 < lines.size() && !isEcho(lines[i + 1]);
        if (m_roll.ParseReply(lines[i] + "\n" + (hasValue ? lines[i + 1] : ""))) ++answers;
    }
    if (answers < static_cast<size_t>(m_rolls) * std::size(kRollVariables)) return std::nullopt;
    XESRollStatus status{{}, ReadyStateOf(m_state), m_state};
    for (int roll = 1; roll <= m_rolls; ++roll) {
        const auto value = [&](const char* name) { return m_roll.GetArgument(RollVariable(roll, name)); };
        status.rolls.push_back({roll, value("SIZE"), value("STAT"), value("TYPE")});
    }
    return status;
}
