#pragma once

#include <cstddef>
#include <cstdint>

// What the program "pdfpages" and PdfDocument say to each other: messages over a socket that keeps their borders, pixels
// through shared memory. The first message holds the sizes below and then "password\0path\0".

struct PdfPagesStart {
    uint64_t memory;   // bytes that the program may take, beside the shared ones
    uint32_t threads;
};

/// A part of a page, for one slot of the shared memory.
struct PdfPagesOrder {
    uint32_t slot;
    int32_t page;  // from 0
    double dpi;
    int32_t x, y, width, height;
    uint8_t colours;              // 4 bytes a pixel in place of greys
    uint8_t smooth, smoothLines;  // letters, and all else
};

enum class PdfPixels : uint32_t { Failed, White, Dots, Greys, Colours };

struct PdfPagesAnswer {
    uint32_t slot;
    PdfPixels pixels;      // Dots: only black and white, 1 = black, rows of whole bytes
    uint32_t microseconds;  // that the drawing took
};

constexpr size_t kPdfSlotBytes = size_t{48} << 20;
constexpr uint32_t kPdfSlots = 16;
constexpr size_t kPdfLongestMessage = 64 << 10;
