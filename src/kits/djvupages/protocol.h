#pragma once

#include <cstdint>

/// What djvupages writes first. The picture of the asked page follows, from the top down and without gaps: three bytes a
/// pixel in colour, else a bit (1 = black) in rows of whole bytes. After a failure, with no pages, its cause follows.
struct DjVuAnswer {
    uint32_t pages, width, height, dpi, colour;
};
