#pragma once

#include <cstddef>
#include <cstdint>

// What the program "pdfpages" and PdfDocument say to each other: messages over a socket that keeps their borders,
// pixels through shared memory. The first message holds the sizes below and then "password\0path\0".

struct PdfPagesStart {
    uint64_t memory;   // bytes that the program may take, beside the shared ones
    uint32_t threads;
};

enum class PdfPixels : uint32_t {
    Failed,
    White,
    Dots,     // only black and white, 1 = black, rows of whole bytes
    Greys,    // a byte a pixel
    Colours,  // four bytes a pixel
};

/// A part of a page, for one slot of the shared memory.
struct PdfPagesOrder {
    uint32_t slot;
    int32_t page;  // from 0
    double dpi;
    int32_t x, y, width, height;
    PdfPixels wanted;
    uint8_t smooth, smoothLines;  // letters, and all else
    uint32_t usualWork;           // microseconds; where it takes far more, a row of it is drawn again for the time
};

/// Greys may come as dots. Where dots are wanted and don't suffice the answer is Greys, and nothing was drawn.
struct PdfPagesAnswer {
    uint32_t slot;
    PdfPixels pixels;
    uint32_t work;          // microseconds, without what is done only once for a page
    uint32_t reading;       // what of it goes to the page's commands, whatever is drawn; 0: not found out
    char damage[100];       // why something may be missing, ended by a zero; else empty
};

inline size_t PdfRowBytes(PdfPixels pixels, int width) {
    const size_t count = static_cast<size_t>(width);
    return pixels == PdfPixels::Dots ? (count + 7) / 8 : pixels == PdfPixels::Greys ? count : 4 * count;
}

constexpr size_t kPdfSlotBytes = size_t{48} << 20;
constexpr uint32_t kPdfSlots = 16;
constexpr size_t kPdfLongestMessage = 64 << 10;
