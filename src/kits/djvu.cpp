#include "kits/djvu.h"

#include <libdjvu/ddjvuapi.h>
#include <tiffio.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <vector>

#include "platform/files.h"

namespace {

constexpr int kDefaultDpi = 400;
constexpr uint32_t kBandBytes = 4 << 20;
constexpr uint32_t kMaxBandRows = 512;

template <auto release>
struct Release {
    template <class T>
    void operator()(T* object) const { release(object); }
};
void ReleaseDocument(ddjvu_document_t* document) { ddjvu_document_release(document); }
void ReleasePage(ddjvu_page_t* page) { ddjvu_page_release(page); }
using Context = std::unique_ptr<ddjvu_context_t, Release<ddjvu_context_release>>;
using Document = std::unique_ptr<ddjvu_document_t, Release<ReleaseDocument>>;
using Page = std::unique_ptr<ddjvu_page_t, Release<ReleasePage>>;
using PixelFormat = std::unique_ptr<ddjvu_format_t, Release<ddjvu_format_release>>;

/// The library writes into a file that takes its place only when it is whole.
struct TiffTarget {
    std::unique_ptr<ReplacingFile> file;
    uint64_t position = 0;
    std::string error;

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
    static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
        auto& self = *static_cast<TiffTarget*>(handle);
        const uint64_t from = whence == SEEK_SET ? 0 : whence == SEEK_END ? self.file->Size() : self.position;
        return self.position = from + offset;
    }
    static int Close(thandle_t) { return 0; }
    static toff_t Size(thandle_t handle) { return static_cast<TiffTarget*>(handle)->file->Size(); }
    static int KeepError(TIFF*, void* target, const char*, const char* format, va_list arguments) {
        char text[300];
        std::vsnprintf(text, sizeof text, format, arguments);
        std::string& error = static_cast<TiffTarget*>(target)->error;
        if (error.empty()) error = text;  // what follows are its consequences
        return 1;
    }

    TIFF* Open(const std::string& name) {
        const std::unique_ptr<TIFFOpenOptions, Release<TIFFOpenOptionsFree>> options(TIFFOpenOptionsAlloc());
        TIFFOpenOptionsSetErrorHandlerExtR(options.get(), KeepError, this);
        return TIFFClientOpenExt(name.c_str(), "w", this, Read, Write, Seek, Close, Size, nullptr, nullptr,
                                 options.get());
    }
};

}  // namespace

struct DjVuDocument::State {
    std::string path;
    Context context;
    Document document;

    /// Takes the messages that have come and gives the first error among them.
    std::string TakeMessages(bool wait) const {
        std::string error;
        if (wait) ddjvu_message_wait(context.get());
        while (const ddjvu_message_t* message = ddjvu_message_peek(context.get())) {
            if (message->m_any.tag == DDJVU_ERROR && error.empty()) error = message->m_error.message;
            ddjvu_message_pop(context.get());
        }
        return error;
    }
    Error Damaged(const std::string& cause) const {
        return Error{path + ": the DjVu document is damaged" +
                     (cause.empty() ? "." : " (" + cause.substr(0, cause.find('\n')) + ").")};
    }
    Result<Page> Decode(int number, const std::function<bool()>& goOn) const {
        Page page(ddjvu_page_create_by_pageno(document.get(), number));
        std::string error;
        while (page && !ddjvu_page_decoding_done(page.get())) {
            const std::string text = TakeMessages(true);
            if (error.empty()) error = text;
            if (!goOn || goOn()) continue;
            ddjvu_job_stop(ddjvu_page_job(page.get()));
            return Error{"The conversion was stopped."};
        }
        if (const std::string text = TakeMessages(false); error.empty()) error = text;
        if (!page || ddjvu_page_decoding_error(page.get()) || !error.empty()) return Damaged(error);
        return page;
    }
};

DjVuDocument::DjVuDocument(std::unique_ptr<State> state) : m_state(std::move(state)) {}
DjVuDocument::~DjVuDocument() = default;

Result<std::unique_ptr<DjVuDocument>> DjVuDocument::Open(const std::string& path) {
    auto state = std::make_unique<State>();
    state->path = path;
    state->context.reset(ddjvu_context_create("dravik"));
    state->document.reset(ddjvu_document_create_by_filename_utf8(state->context.get(), path.c_str(), false));
    std::string error;
    while (state->document && !ddjvu_document_decoding_done(state->document.get()))
        if (const std::string text = state->TakeMessages(true); error.empty()) error = text;
    if (const std::string text = state->TakeMessages(false); error.empty()) error = text;
    if (!state->document || ddjvu_document_decoding_error(state->document.get())) return state->Damaged(error);
    return std::unique_ptr<DjVuDocument>(new DjVuDocument(std::move(state)));
}

int DjVuDocument::PageCount() const { return ddjvu_document_get_pagenum(m_state->document.get()); }

Status DjVuDocument::WriteTiff(int number, const std::string& path, const std::function<bool()>& goOn) const {
    const auto decoded = m_state->Decode(number, goOn);
    if (!decoded) return decoded.Failure();
    ddjvu_page_t* const page = decoded.Value().get();
    const auto width = static_cast<uint32_t>(std::max(0, ddjvu_page_get_width(page)));
    const auto height = static_cast<uint32_t>(std::max(0, ddjvu_page_get_height(page)));
    if (width == 0 || height == 0) return m_state->Damaged("a page has no size");
    const ddjvu_page_type_t type = ddjvu_page_get_type(page);
    const bool colour = type == DDJVU_PAGETYPE_PHOTO || type == DDJVU_PAGETYPE_COMPOUND;
    const int dpi = ddjvu_page_get_resolution(page);

    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();
    TiffTarget target{.file = std::move(file.Value()), .error = {}};
    const std::unique_ptr<TIFF, Release<TIFFCleanup>> tiff(target.Open(path));
    if (!tiff) return Error{path + ": " + target.error};

    const uint32_t rowBytes = colour ? width * 3 : (width + 7) / 8;
    const uint32_t rows = std::clamp(kBandBytes / rowBytes, 1u, std::min(height, kMaxBandRows));
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, colour ? 8 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, colour ? 3 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, colour ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, colour ? COMPRESSION_LZW : COMPRESSION_CCITTFAX4);
    if (colour) TIFFSetField(tiff.get(), TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, rows);
    TIFFSetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    for (const uint32_t tag : {TIFFTAG_XRESOLUTION, TIFFTAG_YRESOLUTION})
        TIFFSetField(tiff.get(), tag, static_cast<double>(dpi > 0 ? dpi : kDefaultDpi));

    const PixelFormat format(ddjvu_format_create(colour ? DDJVU_FORMAT_RGB24 : DDJVU_FORMAT_MSBTOLSB, 0, nullptr));
    ddjvu_format_set_row_order(format.get(), 1);
    ddjvu_format_set_y_direction(format.get(), 1);
    const ddjvu_rect_t whole{0, 0, width, height};
    std::vector<char> band(size_t{rowBytes} * rows);
    for (uint32_t y = 0, strip = 0; y < height; y += rows, ++strip) {
        if (goOn && !goOn()) return Error{"The conversion was stopped."};
        const ddjvu_rect_t part{0, static_cast<int>(y), width, std::min(rows, height - y)};
        // A page without any picture is an empty sheet.
        if (!ddjvu_page_render(page, colour ? DDJVU_RENDER_COLOR : DDJVU_RENDER_BLACK, &whole, &part, format.get(),
                               rowBytes, band.data()))
            std::ranges::fill(band, colour ? '\xFF' : '\0');
        const auto bytes = static_cast<tmsize_t>(size_t{rowBytes} * part.h);
        if (TIFFWriteEncodedStrip(tiff.get(), strip, band.data(), bytes) != bytes)
            return Error{path + ": " + target.error};
    }
    if (const std::string error = m_state->TakeMessages(false); !error.empty()) return m_state->Damaged(error);
    if (!TIFFFlush(tiff.get())) return Error{path + ": " + target.error};
    return target.file->Commit();
}
