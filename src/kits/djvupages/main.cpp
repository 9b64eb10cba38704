// djvupages FILE [PAGE]   tells how many pages a DjVu document has and draws one of them, counted from 0 (protocol.h).
// Damaged files end this program and not the one that asked.

#include <fcntl.h>
#include <libdjvu/ddjvuapi.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "kits/djvupages/protocol.h"

namespace {

constexpr rlim_t kMemory = rlim_t{4} << 30;
constexpr int kDefaultDpi = 400;
constexpr size_t kBandBytes = 4 << 20;
constexpr uint32_t kMaxBandRows = 512;

bool Write(const void* bytes, size_t size) { return std::fwrite(bytes, 1, size, stdout) == size; }

int Refuse(std::string_view cause) {
    const DjVuAnswer none{};
    const bool told = Write(&none, sizeof none) && Write(cause.data(), std::min(cause.find('\n'), cause.size()));
    return told && std::fflush(stdout) == 0 ? 0 : 1;
}

/// Takes the messages that have come and keeps the first error.
void TakeMessages(ddjvu_context_t* context, bool wait, std::string& error) {
    if (wait) ddjvu_message_wait(context);
    while (const ddjvu_message_t* message = ddjvu_message_peek(context)) {
        if (message->m_any.tag == DDJVU_ERROR && error.empty()) error = message->m_error.message;
        ddjvu_message_pop(context);
    }
}

/// In bands, so that a large sheet never lies in memory whole.
bool WritePicture(ddjvu_page_t* page, const DjVuAnswer& answer) {
    const bool colour = answer.colour != 0;
    const size_t rowBytes = colour ? size_t{answer.width} * 3 : (answer.width + 7) / 8;
    const uint32_t rows = std::clamp(static_cast<uint32_t>(kBandBytes / rowBytes), 1u, kMaxBandRows);
    ddjvu_format_t* const format =
        ddjvu_format_create(colour ? DDJVU_FORMAT_RGB24 : DDJVU_FORMAT_MSBTOLSB, 0, nullptr);
    ddjvu_format_set_row_order(format, 1);
    ddjvu_format_set_y_direction(format, 1);
    const ddjvu_rect_t whole{0, 0, answer.width, answer.height};
    std::vector<char> band(rowBytes * rows);
    for (uint32_t y = 0; y < answer.height; y += rows) {
        const ddjvu_rect_t part{0, static_cast<int>(y), answer.width, std::min(rows, answer.height - y)};
        // A page without any picture is an empty sheet.
        if (!ddjvu_page_render(page, colour ? DDJVU_RENDER_COLOR : DDJVU_RENDER_BLACK, &whole, &part, format, rowBytes,
                               band.data()))
            std::ranges::fill(band, colour ? '\xFF' : '\0');
        if (!Write(band.data(), rowBytes * part.h)) return false;
    }
    ddjvu_format_release(format);
    return std::fflush(stdout) == 0;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2 && argc != 3) return Refuse("djvupages FILE [PAGE]");
    [[maybe_unused]] const rlimit memory{kMemory, kMemory}, none{0, 0};
#ifndef __SANITIZE_ADDRESS__  // which reserves far more than it takes
    setrlimit(RLIMIT_AS, &memory);
#endif
    setrlimit(RLIMIT_CORE, &none);
    dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);  // it may be the same pipe

    // The system takes it all back at the end.
    std::string error;
    ddjvu_context_t* const context = ddjvu_context_create("djvupages");
    ddjvu_document_t* const document = ddjvu_document_create_by_filename_utf8(context, argv[1], false);
    while (document && !ddjvu_document_decoding_done(document)) TakeMessages(context, true, error);
    TakeMessages(context, false, error);
    if (!document || ddjvu_document_decoding_error(document)) return Refuse(error);
    DjVuAnswer answer{};
    answer.pages = static_cast<uint32_t>(std::max(0, ddjvu_document_get_pagenum(document)));
    if (answer.pages == 0) return Refuse("it has no page");
    if (argc == 2) return Write(&answer, sizeof answer) && std::fflush(stdout) == 0 ? 0 : 1;

    ddjvu_page_t* const page = ddjvu_page_create_by_pageno(document, std::atoi(argv[2]));
    while (page && !ddjvu_page_decoding_done(page)) TakeMessages(context, true, error);
    TakeMessages(context, false, error);
    if (!page || ddjvu_page_decoding_error(page) || !error.empty()) return Refuse(error);
    const ddjvu_page_type_t type = ddjvu_page_get_type(page);
    const int dpi = ddjvu_page_get_resolution(page);
    answer.width = static_cast<uint32_t>(std::max(0, ddjvu_page_get_width(page)));
    answer.height = static_cast<uint32_t>(std::max(0, ddjvu_page_get_height(page)));
    answer.dpi = static_cast<uint32_t>(dpi > 0 ? dpi : kDefaultDpi);
    answer.colour = type == DDJVU_PAGETYPE_PHOTO || type == DDJVU_PAGETYPE_COMPOUND;
    if (answer.width == 0 || answer.height == 0) return Refuse("a page has no size");
    if (!Write(&answer, sizeof answer) || !WritePicture(page, answer)) return 1;
    TakeMessages(context, false, error);
    return error.empty() ? 0 : 1;
}
