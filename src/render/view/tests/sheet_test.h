/*
 * Writes small plot, PDF, stamp and TIFF files into a temporary folder and wraps their paths into
 * job files for the tests. The Save methods return the path they wrote, which MakeFile splits into
 * folder and name. File names are fixed, so saving the same kind twice in one test replaces the
 * earlier file. A failed write is reported as a test failure, but the path is returned all the
 * same.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include <QTemporaryDir>

#include "drawing/stamps/stamp_file.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/view/file_state.h"

/// Drawings and scans that look different after every turn, as files of a job.
class SheetTest : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    /// A frame of 3 x 2 inches with a filled corner and a slanted line.
    std::string SavePlot() const {
        const std::string path = Path("plan.plt");
        // HP-GL/2 has 1016 units to the inch, so 3048 x 2032 is 3 x 2 inches. The pen of 0.5 mm
        // adds half its width on each side, which makes the inked size about 3.02 x 2.02.
        EXPECT_TRUE(SaveWholeFile(path, "\x1B%0BINSP1PW0.5PS2032,3048PU0,0PD3048,0PD3048,2032PD0,2032PD0,0"
                                        "PU100,100RA700,500PU200,1900PD2500,900PUSP0PG;"));
        return path;
    }
    // The page is 216 x 144 points, again 3 x 2 inches. Another content stream can be passed in;
    // the stream's length entry is computed from it.
    std::string SavePdf(
        const std::string& drawing = "0 0 0 RG 0 0 0 rg 4 w 20 20 m 190 60 l S 20 90 60 30 re f") const {
        const std::string path = Path("plan.pdf");
        EXPECT_TRUE(SaveWholeFile(path,
                                  "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                                  "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
                                  "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 216 144]/Contents 4 0 R>>endobj\n"
                                  "4 0 obj<</Length " +
                                      std::to_string(drawing.size()) + ">>stream\n" + drawing +
                                      "\nendstream endobj\ntrailer<</Root 1 0 R>>\n%%EOF\n"));
        return path;
    }
    std::string SaveStamp() const {
        CStampState stamp;
        stamp.m_Lines = {"Checked", "<Barcode:Code39 A1>"};
        stamp.m_nFontSize = 48;
        stamp.m_nCharRotation = 200;
        stamp.m_nPattern = stamp.m_nRotationMode = 1;
        stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
        EXPECT_TRUE(CPersistStampState().Write(Path("checked.psf"), stamp));
        return Path("checked.psf");
    }
    // With the defaults, 453 x 303 pixels at 150 dpi are 3.02 x 2.02 inches, the drawing size that
    // MakeFile records.
    struct Scan {
        int bits = 1;  // per pixel, or 8
        int orientation = 1;
        uint32_t xDpi = 150, yDpi = 150;
        int width = 453, height = 303;
    };
    /// A line at the top, a block at the left, a slope; 8 bits: with shades.
    std::string SaveScan(const Scan& scan) const {
        const int width = scan.width, height = scan.height;
        // Rows are filled up to whole bytes: 453 pixels take 57 bytes at one bit and 453 bytes at
        // eight.
        const size_t rowBytes = static_cast<size_t>(width * scan.bits + 7) / 8;
        std::string pixels;
        for (int y = 0; y < height; ++y) {
            // The background is white in both depths, because tag 262 below declares 0 as white
            // for one bit and as black for eight.
            std::string row(rowBytes, scan.bits == 1 ? '\0' : '\xFF');
            for (int x = 0; x < width; ++x) {
                if (!(y < 5 || (x < 60 && y > height / 2) || std::abs(x - y) < 3)) continue;
                char& byte = row[static_cast<size_t>(x * scan.bits / 8)];
                // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1. Shades run
                // from 0 to 199, so ink never takes the background's 255.
                byte = static_cast<char>(scan.bits == 1 ? byte | 0x80 >> x % 8 : x % 200);
            }
            pixels += row;
        }
        std::string file = "II*";
        // Appends the lowest byte first, as the "II" at the start of the file promises.
        const auto number = [&file](uint32_t value, int bytes) {
            for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
        };
        const uint32_t size = static_cast<uint32_t>(pixels.size());
        // Completes the 16-bit number 42 begun by the asterisk. It is added separately because a
        // string literal would end at the zero.
        file += '\0';
        // The directory follows the pixels. They begin at 24, after 8 bytes of header and two
        // resolutions of 8 bytes each; the tags 273, 282 and 283 repeat these positions and must
        // change with the layout.
        number(24 + size, 4);
        for (const uint32_t dpi : {scan.xDpi, scan.yDpi}) number(dpi, 4), number(1, 4);
        file += pixels;
        struct Tag { uint32_t tag, type, value; };
        // TIFF wants the entries in ascending order of tag. Type 3 is a 16-bit number, 4 a 32-bit
        // one, and 5 a fraction whose value field holds its position in the file. All rows form a
        // single strip.
        const Tag tags[] = {{256, 4, uint32_t(width)},
                            {257, 4, uint32_t(height)},
                            {258, 3, uint32_t(scan.bits)},
                            {259, 3, 1},
                            {262, 3, scan.bits == 1 ? 0u : 1u},
                            {273, 4, 24},
                            {274, 3, uint32_t(scan.orientation)},
                            {277, 3, 1},
                            {278, 4, uint32_t(height)},
                            {279, 4, size},
                            {282, 5, 8},
                            {283, 5, 16},
                            {296, 3, 2}};
        number(std::size(tags), 2);
        for (const Tag& tag : tags) number(tag.tag, 2), number(tag.type, 2), number(1, 4), number(tag.value, 4);
        // No further directory follows, so the file has one page.
        number(0, 4);
        EXPECT_TRUE(SaveWholeFile(Path("scan.tif"), file));
        return Path("scan.tif");
    }
    // The sheet is width x height in inches, such as "11x17". The path needs forward slashes,
    // since the last one separates folder from name.
    std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, int type, const std::string& sheet) const {
        auto file = CreateJobFileDef("1.0");
        const size_t slash = path.rfind('/');
        WriteField(file->record->folder, path.substr(0, slash));
        WriteField(file->record->name, path.substr(slash + 1));
        WriteField(file->record->paperSize, sheet);
        WriteField(file->record->drawingSize, "3.02x2.02");
        file->record->fileType = type;
        return file;
    }
    // Each test gets a new folder, which is deleted with its files when the fixture goes.
    QTemporaryDir m_folder;
};
