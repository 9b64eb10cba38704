#include "kits/djvu.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

constexpr const char* kSheets = SAMPLES_FOLDER "/three-sheets.djvu";

class DjVu : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    QTemporaryDir m_folder;
};

TEST_F(DjVu, PagesBecomeTiffFilesOfTheirResolution) {
    const auto pages = CountDjVuPages(kSheets);
    ASSERT_TRUE(pages) << pages.Failure().text;
    ASSERT_EQ(pages.Value(), 3);
    struct Case {
        uint32_t width, height;
        double dpi;
        bool (*black)(uint32_t x, uint32_t y);
    };
    const Case cases[] = {{203, 101, 100, [](uint32_t x, uint32_t y) { return x < 10 || y < 3 || x == y; }},
                          {120, 160, 200, [](uint32_t x, uint32_t y) { return 20 < x && x < 60 && 30 < y && y < 90; }},
                          {64, 64, 300, [](uint32_t x, uint32_t y) { return (x / 8 + y / 8) % 2 != 0; }}};
    for (int page = 0; page < 3; ++page) {
        SCOPED_TRACE(page);
        const auto& [width, height, dpi, black] = cases[page];
        const Status written = WriteDjVuPage(kSheets, page, Path("page.tif"));
        ASSERT_TRUE(written) << written.Failure().text;
        const auto picture = PictureReader::Open(Path("page.tif"));
        ASSERT_TRUE(picture) << picture.Failure().text;
        const PictureInfo& info = picture.Value()->Info();
        EXPECT_EQ(info.storedBitsPerPixel, 1);
        EXPECT_EQ(info.xDpi, dpi);
        EXPECT_EQ(info.yDpi, dpi);
        ASSERT_EQ(info.width, width);
        ASSERT_EQ(info.height, height);
        int wrong = 0;
        std::vector<uint8_t> row(picture.Value()->RowBytes());
        for (uint32_t y = 0; y < height; ++y) {
            ASSERT_TRUE(picture.Value()->ReadRow(row));
            for (uint32_t x = 0; x < width; ++x) wrong += black(x, y) != (row[x / 8] >> (7 - x % 8) & 1);
        }
        EXPECT_EQ(wrong, 0);
    }
}

TEST_F(DjVu, PhotosKeepTheirColours) {
    const Status written = WriteDjVuPage(SAMPLES_FOLDER "/colour-photo.djvu", 0, Path("photo.tif"));
    ASSERT_TRUE(written) << written.Failure().text;
    const auto picture = PictureReader::Open(Path("photo.tif"));
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture.Value()->Info().bitsPerPixel, 24);
    std::vector<uint8_t> row(picture.Value()->RowBytes());
    ASSERT_TRUE(picture.Value()->ReadRow(row));
    EXPECT_GT(row[0], 200) << "red at the top";
    EXPECT_LT(row[2], 60);
}

TEST_F(DjVu, DamagedAndStoppedOnesLeaveNothing) {
    const std::string good = ReadWholeFile(kSheets).Value();
    const auto convert = [&](const std::string& bytes) {
        EXPECT_TRUE(SaveWholeFile(Path("bad.djvu"), bytes));
        return WriteDjVuPage(Path("bad.djvu"), 2, Path("bad.tif"));
    };
    for (size_t length = 0; length < good.size() - 1; length += 23) {
        EXPECT_FALSE(convert(good.substr(0, length))) << length;
        EXPECT_FALSE(FileExists(Path("bad.tif"))) << length;
    }
    for (size_t i = 0; i < good.size(); i += 17) {
        std::string bad = good;
        bad[i] ^= 0x15;
        (void)convert(bad);
    }
    EXPECT_FALSE(CountDjVuPages(Path("missing.djvu")));
    EXPECT_FALSE(WriteDjVuPage(kSheets, 3, Path("none.tif")));

    const auto stopped = std::make_shared<WaitEvent>(true);
    stopped->Set();
    EXPECT_FALSE(WriteDjVuPage(kSheets, 0, Path("stopped.tif"), stopped));
    EXPECT_FALSE(FileExists(Path("stopped.tif")));
}

TEST_F(DjVu, NamesInADocumentCantEndTheProgram) {
    for (const std::string name : {"%0!s%s%s!!", "%0!s%n%n!!", "%0!99999d!"}) {
        SCOPED_TRACE(name);
        std::string bytes = ReadWholeFile(kSheets).Value();
        const size_t info = bytes.find("INFO");
        ASSERT_NE(info, std::string::npos);
        bytes.replace(info, 18, "INCL" + std::string("\0\0\0\n", 4) + name);
        ASSERT_TRUE(SaveWholeFile(Path("bad.djvu"), bytes));
        const Status written = WriteDjVuPage(Path("bad.djvu"), 0, Path("bad.tif"));
        ASSERT_FALSE(written);
        EXPECT_NE(written.Failure().text.find("the DjVu document is damaged"), std::string::npos);
    }
}

}  // namespace
