/*
 * Handles what surrounds the plotting language in a file: PJL header lines, CGM metafiles, TIFF
 * images, and the question whether PCL starts unannounced. ParsePjlHeader fills a PjlJobInfo and
 * tells by a number how the job goes on. FindMetafileMarkers has to run before LoadEmbeddedTiff,
 * because it writes the ESC%9A sections and collects the cuts that bound them. Both TIFF loaders
 * only find where the bytes end and leave decoding and placing to AddTiff.
 */
#include "readers/hpgl/pjl.h"

#include <algorithm>

#include "kits/pictures.h"
#include "platform/text.h"
#include "readers/hpgl/rtl_objects.h"
#include "readers/raster/plot_image.h"

namespace {

constexpr char kEscape = 27;
constexpr std::string_view kUniversalExit = "\x1b%-12345";

/// One line in capitals and without blanks, at most 2000 bytes of it; the position ends behind its end.
std::string ReadPjlLine(std::string_view data, size_t& position) {
    constexpr size_t kLongest = 2000;
    const std::string_view rest = data.substr(position, kLongest);
    const size_t length = std::min(rest.find_first_of("\r\n\x1b"), rest.size());
    position += length;
    // The line end is skipped only when it was found within the 2000 bytes; a longer line goes on
    // as the next one. An escape stays, since it belongs to what follows.
    if (position < data.size() && length < rest.size() && data[position] != kEscape) {
        ++position;
        if (position < data.size() && data[position] == '\n') ++position;
    }
    std::string line;
    for (const char byte : rest.substr(0, length))
        if (byte != ' ') line += byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - 32) : byte;
    return line;
}

std::string_view BehindEquals(const std::string& line, size_t from) {
    const size_t sign = line.find('=', from);
    return sign == std::string::npos ? std::string_view{} : std::string_view(line).substr(sign + 1);
}

void AddTiff(std::string bytes, HpglContext& context) {
    const auto picture = PictureReader::OpenBytes(std::move(bytes));
    Status damage;
    const auto image = picture ? ReadPlotImage(*picture.Value(), damage) : nullptr;
    // Damage alone doesn't stop the image: what could be decoded is still placed, and the message
    // tells of the rest.
    if (!damage) context.unread = "its TIFF is damaged: " + damage.Failure().text;
    if (!image) {
        context.unread = "its TIFF can't be read: " + (picture ? "the size is not usable." : picture.Failure().text);
        return;
    }
    const PictureInfo& info = picture.Value()->Info();
    const bool told = info.xDpi > 0 && info.yDpi > 0;
    // Both resolutions must be told, or 400 serves for both: 4000 by 2000 pixels then cover 10 by
    // 5 inches.
    const double xDpi = told ? info.xDpi : 400, yDpi = told ? info.yDpi : 400;
    const PlotPoint end =
        HpglPoint{info.width * kPlotUnitsPerInch / xDpi, info.height * kPlotUnitsPerInch / yDpi}.ToPlot();
    EmitRasterImage(context, {0, 0, end.x, end.y}, image, 252, true);
}

}  // namespace

int ParsePjlHeader(std::string_view data, size_t& position, PjlJobInfo& job) {
    while (position < data.size()) {
        const size_t start = position;
        const std::string line = ReadPjlLine(data, position);
        // Blank lines are passed over. At an escape the line is empty too, but the position hasn't
        // moved, so the header ends there instead of looping forever.
        if (line.empty() && position > start) continue;
        const size_t mark = line.find("@PJL");
        if (mark == std::string::npos) {
            position = start;
            return 0;
        }
        // A value changes only when its name is in the line, so the last line naming it wins.
        // "@PJL SET RESOLUTION = 600" arrives as "@PJLSETRESOLUTION=600" and gives 600.
        const auto read = [&line](std::string_view name, int& value) {
            if (const size_t at = line.find(name); at != std::string::npos) value = ToInt(BehindEquals(line, at));
        };
        read("RESOLUTION", job.resolution);
        read("PAPERLENGTH", job.paperLength);
        read("PAPERWIDTH", job.paperWidth);
        if (line.find("ENTER") != std::string::npos && line.find("LANGUAGE") != std::string::npos) {
            // Speaks looks for a part of the text, so HPGL2 counts as HPGL. After another language
            // the loop goes on with the next line.
            job.language = BehindEquals(line, 0);
            if (job.Speaks("HPGL") || job.Speaks("KIPGL")) return 2;
            if (job.Speaks("TIFF6")) return 7;
        }
        if (line.compare(mark + 4, 3, "EOJ") == 0) return 0;
    }
    return 0;
}

std::vector<size_t> FindMetafileMarkers(std::string& data) {
    std::vector<size_t> cuts;
    // What stays of the data moves to the front once; `kept` counts it.
    size_t kept = 0, from = 0;
    // In abBEGMFxxENDMFcd, begin is 2, end 9 and behind 14; the data becomes abcd and the cuts 2
    // and 4.
    for (size_t search = 0;;) {
        const size_t begin = data.find("BEG", search);
        if (begin == std::string::npos) break;
        if (data.compare(begin + 3, 2, "MF") != 0 && data.compare(begin + 3, 4, "INMF") != 0) {
            search = begin + 3;
            continue;
        }
        const size_t end = data.find("ENDMF", begin + 5);
        if (end == std::string::npos) break;
        size_t behind = end + 5;
        constexpr size_t kFarthest = 30;
        const size_t tiff = std::string_view(data).substr(end, kFarthest + 3).find("II*");
        if (tiff != std::string_view::npos && tiff >= 5) {
            // Four bytes replace four, the one before the TIFF and its II*, so no offset shifts.
            // LoadEmbeddedTiff puts the II* back.
            data.replace(end + tiff - 1, 4, "\x1b%9A");
            behind = end + tiff - 1;
        }
        std::copy(data.begin() + static_cast<ptrdiff_t>(from), data.begin() + static_cast<ptrdiff_t>(begin),
                  data.begin() + static_cast<ptrdiff_t>(kept));
        kept += begin - from;
        cuts.push_back(kept);
        from = search = behind;
    }
    if (from > 0) data.erase(kept, from - kept);
    cuts.push_back(data.size());
    return cuts;
}

// Walks over whole escape sequences, each up to its capital letter, and counts those with ESC*.
// Two are enough; a single one is too if the data ends or ESC% comes next.
bool StartsPcl(std::string_view data, size_t position) {
    // One raster command before the text of a drawing may be a printer's setting.
    constexpr int kEnough = 2;
    int rasterCommands = 0;
    while (rasterCommands < kEnough) {
        if (position + 1 >= data.size()) return rasterCommands > 0;
        if (data[position] != kEscape) return false;
        const char next = data[position + 1];
        if (next == '%') return rasterCommands > 0;
        if (next != 'E' && next != '&' && next != '(' && next != ')' && next != '*') return false;
        rasterCommands += next == '*';
        position += 2;
        while (next != 'E' && position < data.size() && !(data[position] >= 'A' && data[position] <= 'Z')) ++position;
        position += next != 'E';
    }
    return true;
}

void LoadTiffToUel(std::string_view data, size_t& position, HpglContext& context) {
    const size_t end = std::min(data.find(kUniversalExit, position), data.size());
    AddTiff(std::string(data.substr(position, end - position)), context);
    position = end;
}

void LoadEmbeddedTiff(std::string_view data, size_t& position, const std::vector<size_t>& cuts, HpglContext& context) {
    // The cut at the section's own ESC lies before the position, so the first one beyond it is the
    // end.
    const auto cut = std::ranges::find_if(cuts, [position](size_t at) { return at > position; });
    const size_t end = cut == cuts.end() ? data.size() : std::min(*cut, data.size());
    AddTiff("II*" + std::string(data.substr(position, end - position)), context);
    position = end;
}
