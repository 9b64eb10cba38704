#include "devices/pjl_parser.h"

#include "platform/text.h"

namespace {

std::string Command(const std::string& word, const std::string& argument) { return "@PJL " + word + " " + argument + "\n"; }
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
    // DEFAULT is followed by two blanks.
    const auto preset = [](const std::string& argument) { return argument.empty() ? "" : Command("DEFAULT ", argument); };
    return "@PJL RESET\n" + Command("JOB", Quoted("NAME", job.jobName)) + preset(Quoted("OWNER", job.owner)) +
           preset("COLLATIONENABLE=" + Collation(job)) + preset("COPIES=" + std::to_string(job.copies)) +
           preset(MediaSource(job, "TRAY")) + preset(job.mediaType.empty() ? "" : "MEDIATYPE=" + job.mediaType);
}

std::string WideFormatHeader(const XESJobHeaderInfo& job) {
    const auto set = [](const std::string& argument) { return argument.empty() ? "" : Command("SET", argument); };
    std::string text = Command("JOB", Quoted("NAME", job.jobName)) + set(Quoted("OWNER", job.owner)) +
                       set("COLLATIONENABLE=" + Collation(job)) + set("COPIES=" + std::to_string(job.copies));
    const std::string mode = job.mediaMode == 2 ? "SUBSTITUTE" : job.mediaMode == 3 || job.mediaMode == 4 ? "SCALE" : "BLOCK";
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

}  // namespace

std::string CPJLParser::WriteXESJobHeader(const XESJobHeaderInfo& job) {
    const bool fuji = job.printerType == 8;
    std::string text = kUel + std::string("@PJL \n");
    text += fuji ? FujiHeader(job) : WideFormatHeader(job);
    text += Command("SET", "PSDEFAULTDMS=ON") + Command("SET", Quoted("FILENAME", "pg1"));
    return text + Command("ENTER", fuji ? "LANGUAGE=TIFF6" : "LANGUAGE=AUTO");
}

std::string CPJLParser::BuildNameArgument(const XESJobHeaderInfo& job) {
    return Command("EOJ", Quoted("NAME", job.jobName)) + kUel;
}
