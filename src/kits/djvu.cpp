/*
 * Runs djvupages as a separate process and turns its answer into a page count or a TIFF file. Ask
 * collects the fixed-size DjVuAnswer from the output and passes the picture bytes behind it to a
 * callback as they arrive. For a page, the callback starts a PageFile with the facts and then
 * feeds it; PageFile cuts the bytes into strips, and libtiff writes them through TiffTarget into a
 * ReplacingFile. The target is replaced only by the commit at the end, after the process has
 * succeeded and the page is complete.
 */
#include "kits/djvu.h"

#include <tiffio.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <functional>
#include <vector>

#include "kits/djvupages/protocol.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"

namespace {

constexpr std::chrono::minutes kLongestPage{5};
constexpr uint32_t kLargestSide = 65535;  // of the format
constexpr size_t kStripBytes = 4 << 20;

// Makes a deleter for unique_ptr out of a C function; as it is part of the type, no pointer has to
// be stored.
template <auto release>
struct Release {
    template <class T>
    void operator()(T* object) const { release(object); }
};

/// The library writes into a file that takes its place only when it is whole.
struct TiffTarget {
    std::unique_ptr<ReplacingFile> file;
    uint64_t position = 0;
    std::string error;

    // The file is only written, so there is nothing to give back.
    static tmsize_t Read(thandle_t, void*, tmsize_t) { return 0; }
    static tmsize_t Write(thandle_t handle, void* bytes, tmsize_t size) {
        auto& self = *static_cast<TiffTarget*>(handle);
        const std::span part(static_cast<const uint8_t*>(bytes), static_cast<size_t>(size));
        if (const Status written = self.file->WriteAt(self.position, part); !written) {
            self.error = written.Failure().text;
            return -1;
        }
        self.position += part.size();
        return size;
    }
    // The offset is unsigned, so a step backwards arrives as a huge number; the sum wraps round to
    // the right position.
    static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
        auto& self = *static_cast<TiffTarget*>(handle);
        const uint64_t from = whence == SEEK_SET ? 0 : whence == SEEK_END ? self.file->Size() : self.position;
        return self.position = from + offset;
    }
    // Closing does nothing because the ReplacingFile stays with this object and PageFile decides
    // about the commit.
    static int Close(thandle_t) { return 0; }
    static toff_t Size(thandle_t handle) { return static_cast<TiffTarget*>(handle)->file->Size(); }
    static int KeepError(TIFF*, void* target, const char*, const char* format, va_list arguments) {
        char text[300];
        std::vsnprintf(text, sizeof text, format, arguments);
        std::string& error = static_cast<TiffTarget*>(target)->error;
        if (error.empty()) error = text;  // what follows are its consequences
        // A result other than zero tells the library that the message is dealt with, so no other
        // handler gets it.
        return 1;
    }

    // The library keeps the address of this object, which therefore must not move while the TIFF
    // is open. The options are needed only during the call.
    TIFF* Open(const std::string& name) {
        const std::unique_ptr<TIFFOpenOptions, Release<TIFFOpenOptionsFree>> options(TIFFOpenOptionsAlloc());
        TIFFOpenOptionsSetErrorHandlerExtR(options.get(), KeepError, this);
        return TIFFClientOpenExt(name.c_str(), "w", this, Read, Write, Seek, Close, Size, nullptr, nullptr,
                                 options.get());
    }
};

/// A page that comes in pieces.
class PageFile {
public:
    explicit PageFile(std::string path) : m_path(std::move(path)) {}

    // Width and height must be above zero, which WriteDjVuPage checks: otherwise the division and
    // the clamp below would have no valid result.
    Status Start(const DjVuAnswer& page) {
        auto file = ReplacingFile::Create(m_path);
        if (!file) return file.Failure();
        m_target.file = std::move(file.Value());
        m_tiff.reset(m_target.Open(m_path));
        if (!m_tiff) return Broken();
        const bool colour = page.colour != 0;
        // A row of 2481 pixels takes 7443 bytes in colour and (2481 + 7) / 8 = 311 bytes in black
        // and white.
        const size_t rowBytes = colour ? size_t{page.width} * 3 : (page.width + 7) / 8;
        // As many whole rows as fit into 4 MiB, but at least one and no more than the page has:
        // 4194304 / 7443 gives 563 rows.
        const auto rows = static_cast<uint32_t>(std::clamp<size_t>(kStripBytes / rowBytes, 1, page.height));
        m_stripBytes = rowBytes * rows;
        m_left = rowBytes * page.height;
        TIFF* const tiff = m_tiff.get();
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, page.height);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, colour ? 8 : 1);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, colour ? 3 : 1);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        // In the answer a set bit is black, so zero has to mean white.
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, colour ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, colour ? COMPRESSION_LZW : COMPRESSION_CCITTFAX4);
        // LZW then codes the differences between neighbouring pixels, which usually repeat more
        // than the colours themselves.
        if (colour) TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, rows);
        TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        for (const uint32_t tag : {TIFFTAG_XRESOLUTION, TIFFTAG_YRESOLUTION})
            TIFFSetField(tiff, tag, static_cast<double>(page.dpi));
        return {};
    }

    // Pieces may end anywhere, even within a pixel. They gather in m_strip until a strip is full
    // or the page ends; the last strip may be shorter.
    Status Add(std::string_view bytes) {
        while (!bytes.empty()) {
            const size_t wanted = std::min<uint64_t>(m_stripBytes, m_left) - m_strip.size();
            // Full strips are emptied at once, so nothing is wanted only when the whole page has
            // been written and bytes still come.
            if (wanted == 0) return Error{m_path + ": the page is longer than announced."};
            m_strip += bytes.substr(0, wanted);
            if (bytes.size() < wanted) return {};
            bytes.remove_prefix(wanted);
            const auto size = static_cast<tmsize_t>(m_strip.size());
            if (TIFFWriteEncodedStrip(m_tiff.get(), m_strips++, m_strip.data(), size) != size) return Broken();
            m_left -= m_strip.size();
            m_strip.clear();
        }
        return {};
    }

    bool IsWhole() const { return m_tiff && m_left == 0; }
    Status Finish() {
        // The flush writes the last data and the directory of the TIFF, so it has to come before
        // the commit.
        if (!TIFFFlush(m_tiff.get())) return Broken();
        return m_target.file->Commit();
    }

private:
    Error Broken() const { return Error{m_path + ": " + m_target.error}; }

    const std::string m_path;
    TiffTarget m_target{.file = nullptr, .error = {}};
    // Declared after m_target and so released before it: the cleanup may still write through the
    // target.
    std::unique_ptr<TIFF, Release<TIFFCleanup>> m_tiff;
    std::string m_strip;
    size_t m_stripBytes = 0;
    uint64_t m_left = 0;
    uint32_t m_strips = 0;
};

/// Asks the program and gives the answer; what follows it goes to `take` in pieces.
Result<DjVuAnswer> Ask(const std::string& document, const std::string& page, const std::shared_ptr<WaitEvent>& cancel,
                       const std::function<void(const DjVuAnswer&, std::string_view)>& take) {
    DjVuAnswer answer{};
    size_t known = 0;
    std::string cause;
    ProcessRequest request;
    // An absolute path can't be taken for something else.
    request.arguments = {ExecutableFolder() + "djvupages", std::filesystem::absolute(document).string()};
    if (!page.empty()) request.arguments.push_back(page);
    request.onOutput = [&](std::string_view piece) {
        // The answer itself may come split. If 12 of its 20 bytes arrive first, the next piece
        // gives 8 and the rest of that piece is picture. Later pieces give none.
        const size_t part = std::min(piece.size(), sizeof answer - known);
        std::memcpy(reinterpret_cast<char*>(&answer) + known, piece.data(), part);
        known += part;
        piece.remove_prefix(part);
        if (known < sizeof answer || piece.empty()) return;
        // Without pages the rest is the cause of the failure, of which fewer than 400 characters
        // are kept.
        if (answer.pages > 0) take(answer, piece);
        else if (cause.size() < 200) cause += piece.substr(0, 200);
    };
    request.cancel = cancel;
    request.timeLimit = kLongestPage;
    request.endsWithCaller = true;
    const auto ended = RunToEnd(request);
    // Tested first, because a stopped program would otherwise be reported as a failure of the
    // document.
    if (cancel && cancel->Test()) return Error{"The conversion was stopped."};
    if (!ended) return Error{document + ": " + ended.Failure().text};
    // The upper limit lets CountDjVuPages turn the number into an int.
    const bool good = ended.Value() == 0 && known == sizeof answer && answer.pages > 0 && answer.pages <= INT32_MAX;
    if (!good) return Error{document + ": the DjVu document is damaged" + (cause.empty() ? "." : " (" + cause + ").")};
    return answer;
}

}  // namespace

Result<int> CountDjVuPages(const std::string& document) {
    const auto answer = Ask(document, {}, {}, [](const DjVuAnswer&, std::string_view) {});
    if (!answer) return answer.Failure();
    return static_cast<int>(answer.Value().pages);
}

Status WriteDjVuPage(const std::string& document, int page, const std::string& tiff,
                     const std::shared_ptr<WaitEvent>& cancel) {
    PageFile file(tiff);
    Status written;
    bool started = false;
    const auto answer =
        Ask(document, std::to_string(page), cancel, [&](const DjVuAnswer& facts, std::string_view piece) {
            const auto usable = [](uint32_t side) { return side > 0 && side <= kLargestSide; };
            if (!started && usable(facts.width) && usable(facts.height)) written = file.Start(facts);
            else if (!started) written = Error{document + ": the page has no usable size."};
            // Set after a failed start too, so that it isn't tried again; the pieces that follow
            // are dropped and the first error stays.
            started = true;
            if (written) written = file.Add(piece);
        });
    if (!answer) return answer.Failure();
    if (!written) return written;
    // This also catches a page of which no picture byte came, when the file was never started.
    if (!file.IsWhole()) return Error{document + ": the page is not complete."};
    return file.Finish();
}
