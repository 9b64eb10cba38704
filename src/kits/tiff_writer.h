#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/files.h"

// TIFF files whose strips are coded already.

struct TiffPage {
    uint32_t width = 0, height = 0;  // pixels
    uint16_t bitsPerSample = 1, samplesPerPixel = 1;
    uint16_t compression = 4;        // as in the file: 1 none, 4 Group 4
    uint16_t photometric = 0;        // 0: white is zero
    uint32_t dpi = 400;
    uint32_t rowsPerStrip = 16;
    std::string colourProfile = {};  // ICC; empty: none
    int number = 1;                  // pages above 1 are added to the file that is there
};

/// Writes one page. It belongs to the file from Finish on; dropping the object earlier leaves what was there. A further
/// page is written behind the others, which are not copied.
class TiffWriter {
public:
    static Result<std::unique_ptr<TiffWriter>> Create(const std::string& path, const TiffPage& page);
    /// In the order of the page.
    Status WriteStrip(std::span<const uint8_t> coded);
    Status Finish();

private:
    struct Entry {
        uint16_t tag, type;
        uint32_t count, value;
    };
    TiffWriter() = default;
    Status StartNew();
    /// Finds where the next page is announced.
    Status FindLink();
    Status Append(std::span<const uint8_t> bytes);
    /// Puts values of more than 4 bytes into the file.
    Entry Store(uint16_t tag, uint16_t type, uint32_t count, std::span<const uint8_t> bytes);

    std::string m_path;
    TiffPage m_page;
    std::unique_ptr<ReplacingFile> m_file;
    uint32_t m_link = 4;  // where the place of this page's directory belongs
    std::vector<uint32_t> m_offsets, m_counts;
    bool m_adds = false;  // to the pages of an older file
    Status m_failure;
};
