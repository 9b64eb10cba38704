// Raster jobs for DesignJet printers: PJL, then a page of HP-GL/2 with one picture for every sheet.
#include "render/modules/hpdrlgl/hpdrlgl.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>

#include "platform/text.h"
#include "render/writers/rtl_rows.h"
#include "render/writers/rtl_sheet.h"

namespace {

// What the exported functions return; 0 is success.
enum Result { kDone, kBadArgument, kNotTaken };
// Widths and heights in the page's text are in these units: 81600 is 8.5 inches.
constexpr double kUnitsPerInch = 9600;
// Rows are gathered up to 256 KiB before they are handed on, to save calls of the callback.
constexpr size_t kEnough = 1 << 18;

/// Between the start of the first such tag's text and the next "<".
std::string TextOf(const std::string& xml, const std::string& tag) {
    const size_t start = xml.find("<" + tag + ">");
    if (start == std::string::npos) return {};
    // Skips the tag and its two brackets: in "<Copies>2</Copies>" the text starts at 8 and ends
    // before 9. If no "<" follows, the rest of the string is taken.
    const size_t text = start + tag.size() + 2;
    return xml.substr(text, xml.find('<', text) - text);
}

// The state behind the handle, made by JobStart and deleted by JobEnd.
struct Job {
    HPDRLGL_DataProc* proc = nullptr;
    void* userData = nullptr;
    double width = 0, length = 0;  // of the page, inches
    std::string text;              // not yet handed on
    // Set between RasterStart and RasterEnd; rows are refused at other times.
    std::unique_ptr<RtlSheet> sheet;
    int rows = 0;  // of it that have come
    // The coder writes into the string beside it, so a column must stay in place while its coder
    // is in use.
    struct Column {
        std::string coded;
        std::unique_ptr<RtlRowCoder> coder;
    };
    std::vector<Column> columns;
    std::vector<uint8_t> row;

    // The text is dropped even when the callback refuses it, so nothing is sent twice. Empty text
    // counts as taken without a call.
    int Flush() {
        const bool taken = text.empty() || proc(text.data(), static_cast<int>(text.size()), userData) == 1;
        text.clear();
        return taken ? kDone : kNotTaken;
    }
};

/// What PJL can take between quotes.
std::string Quotable(std::string text) {
    // A quote would end the PJL string early. Each byte of a letter outside ASCII becomes an
    // underscore of its own.
    for (char& c : text)
        if (static_cast<unsigned char>(c) < 32 || static_cast<unsigned char>(c) > 126 || c == '"') c = '_';
    return text;
}

// The ampersand comes last, so that "&amp;lt;" ends as "&lt;" and not as "<". Double quotes become
// single ones, which Quotable lets through.
std::string Unescaped(std::string text) {
    for (const auto& [code, letter] :
         {std::pair{"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "'"}, {"&apos;", "'"}, {"&amp;", "&"}})
        for (size_t at = 0; (at = text.find(code, at)) != std::string::npos; ++at)
            text.replace(at, std::strlen(code), letter);
    return text;
}

}  // namespace

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED int HPDRLGL_QueryPrinterInfo(const char* model, HPDRLGL_PrinterInfo* info, int) {
    // The caller fills in the size beforehand; another value means its structure has a different
    // layout.
    if (!model || !info || info->size != sizeof *info) return kBadArgument;
    *info = {};
    info->flags = HPDRLGL_PrinterInfo::kCopies | HPDRLGL_PrinterInfo::kMediaType;
    info->sourceCount = 2;
    std::strcpy(info->sources[0], "Roll1");
    std::strcpy(info->sources[1], "Roll2");
    return kDone;
}

// The text carries the callback and its user data as printed pointers, and both must be readable.
// The handle is set on success only, and the caller then owes a JobEnd.
EXPORTED int HPDRLGL_JobStart(void** handle, const char* text) {
    if (!handle || !text) return kBadArgument;
    const std::string xml = text;
    auto job = std::make_unique<Job>();
    void* proc = nullptr;
    const size_t callback = xml.find("<PrinterDataProcCallback ");
    if (callback == std::string::npos ||
        std::sscanf(xml.c_str() + callback, "<PrinterDataProcCallback address=\"%p\" userData=\"%p\"", &proc,
                    &job->userData) != 2 ||
        !proc)
        return kBadArgument;
    job->proc = reinterpret_cast<HPDRLGL_DataProc*>(proc);
    const std::string quality = TextOf(xml, "Quality");
    // Waits in the job until the first flush. Copies are at least 1, and a quality other than Best
    // or Normal prints as draft.
    job->text = Format("\x1B%%-12345X@PJL JOB NAME=\"%s\"\r\n@PJL SET COPIES=%d\r\n@PJL SET RENDERMODE=COLOR\r\n"
                       "@PJL SET PRINTQUALITY=%s\r\n@PJL ENTER LANGUAGE=HPGL2\r\n",
                       Quotable(Unescaped(TextOf(xml, "JobTitle"))).c_str(), std::max(1, ToInt(TextOf(xml, "Copies"))),
                       quality.starts_with("Best") ? "HIGH" : quality.starts_with("Normal") ? "NORMAL" : "DRAFT");
    *handle = job.release();
    return kDone;
}

// Has to come before RasterStart, which lays out the sheet from this size.
EXPORTED int HPDRLGL_PageStart(void* handle, const char* text) {
    if (!handle || !text) return kBadArgument;
    Job& job = *static_cast<Job*>(handle);
    job.width = ToNumber(TextOf(text, "Width")) / kUnitsPerInch;
    job.length = ToNumber(TextOf(text, "Height")) / kUnitsPerInch;
    return job.width > 0 && job.length > 0 ? kDone : kBadArgument;
}

/// The picture fills its page, whatever resolution the text tells: the sheet keeps its scale.
EXPORTED int HPDRLGL_RasterStart(void* handle, const char*, int, int x, int y, int width, int height, int rowWidth,
                                 int rows) {
    // Takes a single picture in full rows from the corner on, not tiles.
    if (!handle || x != 0 || y != 0 || width < 1 || height < 1 || rowWidth != width || rows != height)
        return kBadArgument;
    Job& job = *static_cast<Job*>(handle);
    job.row.resize(3 * static_cast<size_t>(width));
    job.sheet = std::make_unique<RtlSheet>(IntSize{width, height}, job.width, job.length);
    job.rows = 0;
    // The cuts include both outer edges, so there is one column fewer: 0, 500 and 1000 bound two.
    job.columns = std::vector<Job::Column>(job.sheet->Columns().size() - 1);
    return kDone;
}

EXPORTED int HPDRLGL_RasterRow(void* handle, const uint8_t* row) {
    if (!handle || !row || !static_cast<Job*>(handle)->sheet) return kBadArgument;
    Job& job = *static_cast<Job*>(handle);
    std::copy_n(row, job.row.size(), job.row.begin());
    const std::vector<int>& cuts = job.sheet->Columns();
    // True for the first row and for each row after the end of a raster, where every column needs
    // a fresh coder.
    const bool isFirst = job.rows == 0 || job.sheet->EndOfRaster(job.rows - 1) == job.rows;
    for (size_t i = 0; i < job.columns.size(); ++i) {
        auto& [coded, coder] = job.columns[i];
        if (isFirst) coder = std::make_unique<RtlRowCoder>(coded, 1, true, false);
        const auto left = static_cast<size_t>(cuts[i]), right = static_cast<size_t>(cuts[i + 1]);
        // Three bytes per pixel: the column from 0 to 500 takes the first 1500 bytes of the row.
        coder->Add(std::span(job.row).subspan(3 * left, 3 * (right - left)));
        job.text += job.sheet->Add(i, coded, 1);
        // Emptied for the next row, as its content has just been added to the sheet.
        coded.clear();
    }
    ++job.rows;
    return job.text.size() < kEnough ? int{kDone} : job.Flush();
}

// Hands on what is left of the page; without the sheet, further rows are refused.
EXPORTED int HPDRLGL_RasterEnd(void* handle) {
    if (!handle || !static_cast<Job*>(handle)->sheet) return kBadArgument;
    Job& job = *static_cast<Job*>(handle);
    job.sheet.reset();
    job.text += RtlSheet::End();
    return job.Flush();
}

EXPORTED int HPDRLGL_PageEnd(void* handle) { return handle ? kDone : kBadArgument; }

// Frees the job whatever the result, so the handle is void afterwards.
EXPORTED int HPDRLGL_JobEnd(void* handle) {
    if (!handle) return kBadArgument;
    const std::unique_ptr<Job> job(static_cast<Job*>(handle));
    job->text += "\x1B%-12345X@PJL EOJ\r\n\x1B%-12345X";
    const int flushed = job->Flush();
    // A call without data tells the callback that the job is over; it is left out if the last text
    // was refused.
    return flushed != kDone ? flushed : job->proc(nullptr, 0, job->userData) == 1 ? kDone : kNotTaken;
}
