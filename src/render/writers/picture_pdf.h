#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/files.h"

/// Writes PDF files whose pages are one picture each. Dropping the object before Finish leaves what was there.
class PicturePdf {
public:
    struct Page {
        int width = 0, height = 0;  // pixels
        double xDpi = 400, yDpi = 400;
        int bitsPerPixel = 1;       // 1 (coded by Group 4), 8 greys or 24 red, green, blue (both deflated)
    };
    static Result<std::unique_ptr<PicturePdf>> Create(const std::string& path);

    // In this order for every page. The picture's bytes may come in any pieces.
    Status StartPage(const Page& page);
    Status AddBytes(std::span<const uint8_t> coded);
    Status EndPage();
    Status Finish();

private:
    PicturePdf() = default;
    /// Starts the object with the next number and gives that.
    int StartObject(std::string& text);

    std::unique_ptr<ReplacingFile> m_file;
    std::vector<uint64_t> m_places{0, 0, 0};  // of objects by their number; 1 is the catalogue, 2 the list of pages
    std::vector<int> m_pages;
    Page m_page;
    uint64_t m_start = 0;                     // of the picture's bytes
    int m_picture = 0;
};
