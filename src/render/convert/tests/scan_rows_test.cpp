#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "kits/tiff_writer.h"
#include "platform/parallel.h"
#include "render/convert/sheet_picture.h"

namespace {

/// Light paper with shades and thin dark lines, in strips of an odd height.
std::string SaveScan(const std::string& path, uint32_t width, uint32_t height, uint16_t colours) {
    constexpr uint32_t kRows = 37;
    auto tiff = TiffWriter::Create(path, {.width = width,
                                          .height = height,
                                          .bitsPerSample = 8,
                                          .samplesPerPixel = colours,
                                          .compression = 1,
                                          .photometric = static_cast<uint16_t>(colours == 3 ? 2 : 1),
                                          .dpi = 600,
                                          .rowsPerStrip = kRows});
    if (!tiff) return {};
    for (uint32_t top = 0; top < height; top += kRows) {
        std::vector<uint8_t> strip;
        for (uint32_t y = top; y < std::min(top + kRows, height); ++y)
            for (uint32_t x = 0; x < width; ++x)
                for (uint32_t c = 0; c < colours; ++c)
                    strip.push_back(static_cast<uint8_t>(x % 301 < 4 || y % 211 < 4 ? 30 * c : 255 - (x + y) / 100 - c));
        if (!tiff.Value()->WriteStrip(strip)) return {};
    }
    return tiff.Value()->Finish() ? path : std::string();
}

TEST(ScanRows, LargeScansLookTheSameFromMemoryAlsoWhenTheirFileIsGone) {
    QTemporaryDir folder;
    for (const uint16_t colours : {uint16_t{1}, uint16_t{3}}) {
        SCOPED_TRACE(colours);
        const uint32_t width = 9001, height = colours == 3 ? 2503 : 7503;
        const std::string path = SaveScan(folder.filePath("scan.tif").toStdString(), width, height, colours);
        ASSERT_FALSE(path.empty());
        const auto fromFile = LoadRasterImage(path, 0, {});
        // All processors are busy at first, and free when more of the scan is wanted.
        auto kept = LoadRasterImage(path, 0, {});
        const unsigned processors = std::thread::hardware_concurrency();
        std::atomic<unsigned> busy = 0;
        std::atomic<bool> loaded = false;
        RunOnThreads(static_cast<int>(processors), [&] {
            if (++busy < processors) return loaded.wait(false);
            kept = LoadRasterImage(path, 0, {.keepInMemory = true});
            loaded = true;
            loaded.notify_all();
        });
        ASSERT_TRUE(fromFile && kept);
        struct View {
            IntSize whole;
            IntRect part;
            int most;  // by which a colour may differ: half a stored pixel of the thin lines
        };
        const int w = static_cast<int>(width), h = static_cast<int>(height);
        std::vector<std::pair<PictureOrder, BitmapPtr>> wanted;
        const View views[] = {{{w / 11, h / 11}, {0, 0, w / 11, h / 11}, 24},
                              {{w / 3, h / 3}, {500, h / 9, 1400, h / 5}, 0},
                              {{w, h}, {w - 700, h - 300, w, h}, 0},
                              {{2 * w, 2 * h}, {40, 2 * h / 3, 600, 2 * h / 3 + 200}, 0}};
        for (const View& view : views) {
            const PictureOrder order{.whole = view.whole, .part = view.part, .bitsPerPixel = 24};
            auto drawn = fromFile.Value()->Draw(order);
            ASSERT_TRUE(drawn);
            wanted.emplace_back(order, drawn.Value().bitmap);
        }
        std::remove(path.c_str());
        for (size_t i = 0; i < wanted.size(); ++i) {
            SCOPED_TRACE(i);
            const auto drawn = kept.Value()->Draw(wanted[i].first);
            ASSERT_TRUE(drawn);
            const DeviceBitmap &now = *drawn.Value().bitmap, &then = *wanted[i].second;
            int most = 0;
            for (int y = 0; y < then.Height(); ++y)
                for (int x = 0; x < 3 * then.Width(); ++x) most = std::max(most, std::abs(now.Row(y)[x] - then.Row(y)[x]));
            EXPECT_LE(most, views[i].most);
        }
    }
}

}  // namespace
