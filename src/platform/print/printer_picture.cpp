/*
 * Asks a print server for its printers and jobs and turns the IPP answers into plain structures.
 * Groups splits an answer into one set of attributes for each printer or job, and ReadPrinter and
 * ReadJob look the values up there by name. For printers a second step follows, in which
 * TakeFromMembers fills the classes from the queues already read. Lengths arrive in hundredths of
 * a millimetre and are kept in tenths.
 */
#include "platform/print/printer_picture.h"

#include <cups/pwg.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <map>
#include <utility>

#include "platform/text.h"

namespace {

using Attributes = std::map<std::string, ipp_attribute_t*, std::less<>>;

// Null for a missing one. The CUPS readers take null and give 0 or no text, so ReadPrinter and
// ReadJob need no check for what the server doesn't tell.
ipp_attribute_t* Find(const Attributes& attributes, std::string_view name) {
    const auto found = attributes.find(name);
    return found == attributes.end() ? nullptr : found->second;
}

/// What the answer tells, one set for each printer or job.
std::vector<Attributes> Groups(ipp_t* answer, ipp_tag_t tag) {
    std::vector<Attributes> groups;
    bool open = false;
    for (ipp_attribute_t* attribute = ippFirstAttribute(answer); attribute; attribute = ippNextAttribute(answer)) {
        // Between two printers stands an attribute without a name: it closes the set, and the next
        // named one opens another.
        const bool inside = ippGetGroupTag(attribute) == tag && ippGetName(attribute);
        if (inside && !open) groups.emplace_back();
        // The sets point into the answer, which must outlive them. Of two attributes with the same
        // name the later counts.
        if (inside) groups.back()[ippGetName(attribute)] = attribute;
        open = inside;
    }
    return groups;
}

/// "iso_a1_594x841mm" is "A1", "na_arch-d_24x36in" is "Arch D", "roll-1" is "Roll 1".
std::string ReadableName(std::string keyword) {
    // Keeps what lies between the first and the last underscore. With one or none nothing is cut:
    // "photo_tray" becomes "Photo Tray".
    if (const size_t last = keyword.rfind('_'), first = keyword.find('_'); first < last && last != std::string::npos)
        keyword = keyword.substr(first + 1, last - first - 1);
    bool start = true;
    for (char& c : keyword) {
        if (c == '-' || c == '_') c = ' ';
        if (start) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
        start = c == ' ';
    }
    return keyword;
}

// Rounds to the nearest: 635 becomes 64, 632 becomes 63.
int TenthsOfMillimetre(int hundredths) { return (hundredths + 5) / 10; }

/// The margins of the paper from the list of all sizes, whose lengths are rounded to points. Papers that differ in
/// their margins alone stand there in the same order: the search goes on behind the last one.
void ReadMargins(PrinterPaper& paper, const pwg_media_t& size, ipp_attribute_t* sizes, int& next) {
    constexpr int kPoint = 36;
    const auto number = [](ipp_t* collection, const char* name) {
        // A range isn't found as an integer and counts as 0, so the entries with ranges for own
        // sizes fit no paper.
        return ippGetInteger(ippFindAttribute(collection, name, IPP_TAG_INTEGER), 0);
    };
    // When nothing fits, the margins and next stay as they were.
    for (int i = 0, count = ippGetCount(sizes); i < count; ++i) {
        // Starts at next, wraps around and looks at each entry at most once. With A4 at places 3
        // and 4, the first A4 paper takes 3 and sets next to 4, where the search for the second
        // begins.
        const int place = (next + i) % count;
        ipp_t* entry = ippGetCollection(sizes, place);
        ipp_t* lengths = ippGetCollection(ippFindAttribute(entry, "media-size", IPP_TAG_BEGIN_COLLECTION), 0);
        if (std::abs(number(lengths, "x-dimension") - size.width) > kPoint ||
            std::abs(number(lengths, "y-dimension") - size.length) > kPoint)
            continue;
        paper.left = TenthsOfMillimetre(number(entry, "media-left-margin"));
        paper.top = TenthsOfMillimetre(number(entry, "media-top-margin"));
        paper.right = TenthsOfMillimetre(number(entry, "media-right-margin"));
        paper.bottom = TenthsOfMillimetre(number(entry, "media-bottom-margin"));
        next = place + 1;
        return;
    }
}

/// The limits of own sizes. In the names of the smallest and the largest one the server miscounts papers above 21 m.
void ReadOwnSizes(PrinterQueue& printer, ipp_attribute_t* sizes) {
    for (int i = 0; i < ippGetCount(sizes); ++i) {
        ipp_t* lengths = ippGetCollection(sizes, i);
        // In media-col-database the size lies one level down; in media-size-supported the entry is
        // the size itself.
        if (ipp_attribute_t* inner = ippFindAttribute(lengths, "media-size", IPP_TAG_BEGIN_COLLECTION))
            lengths = ippGetCollection(inner, 0);
        ipp_attribute_t* const width = ippFindAttribute(lengths, "x-dimension", IPP_TAG_RANGE);
        ipp_attribute_t* const length = ippFindAttribute(lengths, "y-dimension", IPP_TAG_RANGE);
        // Only entries with a range for both sides count, and of several the last one.
        if (!width || !length) continue;
        int mostWidth = 0, mostLength = 0;
        printer.leastWidth = TenthsOfMillimetre(ippGetRange(width, 0, &mostWidth));
        printer.leastLength = TenthsOfMillimetre(ippGetRange(length, 0, &mostLength));
        printer.mostWidth = TenthsOfMillimetre(mostWidth);
        printer.mostLength = TenthsOfMillimetre(mostLength);
    }
}

int DotsPerInch(ipp_attribute_t* resolutions, int index) {
    int y = 0;
    ipp_res_t unit = IPP_RES_PER_INCH;
    const int x = ippGetResolution(resolutions, index, &y, &unit);
    // The horizontal value alone counts. 118 dots per centimetre give 29972 / 100 = 299: the
    // fraction is cut off.
    return unit == IPP_RES_PER_CM ? x * 254 / 100 : x;
}

PrinterQueue ReadPrinter(const Attributes& all) {
    PrinterQueue printer;
    printer.name = TextOf(Find(all, "printer-name"));
    printer.description = TextOf(Find(all, "printer-info"));
    printer.location = TextOf(Find(all, "printer-location"));
    printer.state = TextOf(Find(all, "printer-state-message"));
    printer.accepting = ippGetBoolean(Find(all, "printer-is-accepting-jobs"), 0) != 0;
    printer.stopped = ippGetInteger(Find(all, "printer-state"), 0) == IPP_PSTATE_STOPPED;
    printer.colour = std::ranges::count(TextsOf(Find(all, "print-color-mode-supported")), "color") > 0;
    printer.members = TextsOf(Find(all, "member-names"));
    // Kept across all papers, so that ReadMargins goes on behind its last match.
    int next = 0;
    for (const std::string& keyword : TextsOf(Find(all, "media-supported"))) {
        const pwg_media_t* size = pwgMediaForPWG(keyword.c_str());
        // A keyword from which no size can be read is passed over.
        if (!size) continue;
        if (keyword.starts_with("custom_min_")) {
            printer.leastWidth = TenthsOfMillimetre(size->width);
            printer.leastLength = TenthsOfMillimetre(size->length);
            continue;
        }
        if (keyword.starts_with("custom_max_")) {
            printer.mostWidth = TenthsOfMillimetre(size->width);
            printer.mostLength = TenthsOfMillimetre(size->length);
            continue;
        }
        // Ids count the papers taken, from 1; skipped keywords and the two limits use none up.
        PrinterPaper paper{.id = static_cast<int16_t>(printer.papers.size() + 1), .keyword = keyword,
                           .name = ReadableName(keyword)};
        paper.width = TenthsOfMillimetre(size->width);
        paper.length = TenthsOfMillimetre(size->length);
        ReadMargins(paper, *size, Find(all, "media-col-database"), next);
        printer.papers.push_back(std::move(paper));
    }
    // Done after the keywords, so that ranges replace the limits taken from names;
    // media-size-supported has the last word.
    for (const char* sizes : {"media-col-database", "media-size-supported"}) ReadOwnSizes(printer, Find(all, sizes));
    for (const std::string& keyword : TextsOf(Find(all, "media-source-supported")))
        printer.sources.push_back({static_cast<int16_t>(printer.sources.size() + 1), keyword, ReadableName(keyword)});
    ipp_attribute_t* resolutions = Find(all, "printer-resolution-supported");
    for (int i = 0; i < ippGetCount(resolutions); ++i) printer.resolutions.push_back(DotsPerInch(resolutions, i));
    printer.defaultPaper = TextOf(Find(all, "media-default"));
    if (ipp_attribute_t* resolution = Find(all, "printer-resolution-default"))
        printer.defaultResolution = DotsPerInch(resolution, 0);
    return printer;
}

/// Any printer of a class may get a job of it: it has the papers that all of them have, and is else like the first.
void TakeFromMembers(PrinterQueue& group, const PrinterPicture& picture) {
    bool first = true;
    for (const std::string& name : std::vector(group.members)) {  // the group is replaced
        const PrinterQueue* member = picture.Find(name);
        // A member that isn't in the picture narrows nothing.
        if (!member) continue;
        if (std::exchange(first, false)) {
            PrinterQueue like = *member;
            // The group keeps its own name, state and members; papers, sources, resolutions and
            // defaults come from the first member found.
            like.name = group.name, like.description = group.description, like.location = group.location;
            like.state = group.state, like.accepting = group.accepting, like.stopped = group.stopped;
            like.members = group.members;
            group = std::move(like);
            continue;
        }
        // Compared by keyword, as ids are counted for each printer on its own. A first member with
        // A4 and A3 and a second with A4 and A1 leave A4. The papers left keep the first member's
        // ids, so there can be gaps.
        std::erase_if(group.papers, [&](const PrinterPaper& paper) {
            return std::ranges::count(member->papers, paper.keyword, &PrinterPaper::keyword) == 0;
        });
        std::erase_if(group.sources, [&](const PrinterSource& source) {
            return std::ranges::count(member->sources, source.keyword, &PrinterSource::keyword) == 0;
        });
        group.colour &= member->colour;
        // The limits shrink to what the members have in common: greatest widths of 6100 and 9140
        // give 6100.
        group.leastWidth = std::max(group.leastWidth, member->leastWidth);
        group.leastLength = std::max(group.leastLength, member->leastLength);
        group.mostWidth = std::min(group.mostWidth, member->mostWidth);
        group.mostLength = std::min(group.mostLength, member->mostLength);
    }
}

SpoolJob ReadJob(const Attributes& all) {
    const std::string printer = TextOf(Find(all, "job-printer-uri"));
    char scheme[32], user[256], host[256], path[HTTP_MAX_URI] = {};
    int port = 0;
    httpSeparateURI(HTTP_URI_CODING_ALL, printer.c_str(), scheme, sizeof scheme, user, sizeof user, host, sizeof host,
                    &port, path, sizeof path);
    return {ippGetInteger(Find(all, "job-id"), 0),
            std::string(path).substr(std::string(path).rfind('/') + 1),
            TextOf(Find(all, "job-name")),
            TextOf(Find(all, "job-originating-user-name")),
            SpoolJobState(ippGetInteger(Find(all, "job-state"), 0)),
            TextOf(Find(all, "job-printer-state-message"))};
}

// Whatever ReadJob looks up must stand here: the server is asked for these alone, and a value not
// sent reads as 0 or empty.
const std::vector<const char*> kJobAttributes{
    "job-id", "job-printer-uri", "job-name", "job-originating-user-name", "job-state", "job-printer-state-message"};

}  // namespace

Result<PrinterPicture> AskForPrinters(PrintServer& server) {
    auto answer = server.Ask(PrintServer::Request(
        IPP_OP_CUPS_GET_PRINTERS, {},
        {"printer-name", "printer-info", "printer-location", "printer-state", "printer-state-message",
         "printer-is-accepting-jobs", "print-color-mode-supported", "media-supported", "media-default",
         "media-col-database", "media-size-supported", "media-source-supported", "printer-resolution-supported",
         "printer-resolution-default", "member-names"}));
    PrinterPicture picture;
    if (!answer) {
        // Still the error of Ask, as no other call to the server came in between.
        if (cupsLastError() == IPP_STATUS_ERROR_NOT_FOUND) return picture;  // there are no printers
        return answer.Failure();
    }
    for (const Attributes& printer : Groups(answer.Value().get(), IPP_TAG_PRINTER))
        picture.printers.push_back(ReadPrinter(printer));
    // A second pass, since a class may stand before its members in the answer. Queues are replaced
    // in place and the list doesn't grow, so pointers into it stay good.
    for (PrinterQueue& printer : picture.printers) TakeFromMembers(printer, picture);
    if (const char* name = cupsGetDefault2(server.Http())) picture.defaultPrinter = name;
    return picture;
}

Result<std::vector<SpoolJob>> AskForJobs(PrintServer& server, const std::string& printer) {
    auto answer = server.Ask(PrintServer::Request(IPP_OP_GET_JOBS, printer, kJobAttributes));
    if (!answer) return answer.Failure();
    std::vector<SpoolJob> jobs;
    for (const Attributes& job : Groups(answer.Value().get(), IPP_TAG_JOB)) jobs.push_back(ReadJob(job));
    return jobs;
}

Result<SpoolJob> AskForJob(PrintServer& server, int id) {
    ipp_t* request = PrintServer::Request(IPP_OP_GET_JOB_ATTRIBUTES, {}, kJobAttributes);
    // The number alone names the job, so the request goes to the server itself and not to a
    // printer.
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", id);
    auto answer = server.Ask(request);
    if (!answer) return answer.Failure();
    const auto groups = Groups(answer.Value().get(), IPP_TAG_JOB);
    if (groups.empty()) return Error{"There is no such print job."};
    return ReadJob(groups.front());
}
