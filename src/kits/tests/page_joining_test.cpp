#include "kits/page_joining.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <array>

#include "kits/pdf.h"
#include "kits/pictures.h"
#include "kits/tiff_writer.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

struct PageJoining : testing::Test {
    std::string Path(const std::string& name) const { return JoinPath({folder.path().toStdString(), name}); }
    /// One page of this width in points.
    std::string SavePdf(int width) const {
        const std::string path = Path(std::to_string(width) + ".pdf");
        EXPECT_TRUE(SaveWholeFile(path, Format("%%PDF-1.4\n1 0 obj\n<</Type /Catalog /Pages 2 0 R>>\nendobj\n"
                                               "2 0 obj\n<</Type /Pages /Kids [3 0 R] /Count 1>>\nendobj\n"
                                               "3 0 obj\n<</Type /Page /Parent 2 0 R /MediaBox [0 0 %d 72]>>\nendobj\n"
                                               "trailer <</Size 4 /Root 1 0 R>>\n", width)));
        return path;
    }
    QTemporaryDir folder;
};

}  // namespace

TEST_F(PageJoining, PdfPagesKeepOrderAndGetBookmarks) {
    const std::string joined = Path("joined.pdf");
    const std::string files[] = {SavePdf(72), SavePdf(144), SavePdf(216)};
    std::vector<TitledFile> parts;
    for (int i = 1; i <= 1100; ++i) parts.push_back({files[i % 3], Format("%d. plän", i)});  // more than may be open
    ASSERT_TRUE(JoinPdfFiles(parts, "Harbour", joined));
    const auto pdf = PdfDocument::Open(joined);
    ASSERT_TRUE(pdf);
    ASSERT_EQ(pdf.Value()->PageCount(), 1100);
    for (int page : {0, 1, 2, 1099})
        EXPECT_NEAR(pdf.Value()->Page(page).Value().width, (page + 1) % 3 + 1, 0.01) << page;
    EXPECT_NE(ReadWholeFile(joined).Value().find("(Harbour)"), std::string::npos);

    parts[1].path = Path("missing.pdf");
    const Status failed = JoinPdfFiles(parts, "", Path("other.pdf"));
    EXPECT_FALSE(failed);
    EXPECT_FALSE(FileExists(Path("other.pdf")));
}

TEST_F(PageJoining, TiffPagesStayAsTheyAre) {
    std::vector<std::string> files;
    for (const uint8_t ink : {uint8_t{0x80}, uint8_t{0x40}}) {
        files.push_back(Path(std::to_string(ink) + ".tif"));
        auto tiff = std::move(
            TiffWriter::Create(files.back(), {.width = 8, .height = 2, .compression = 1, .dpi = 600, .rowsPerStrip = 1})
                .Value());
        for (int y = 0; y < 2; ++y) ASSERT_TRUE(tiff->WriteStrip(std::array{ink}));
        ASSERT_TRUE(tiff->Finish());
    }
    ASSERT_TRUE(JoinTiffFiles(files, Path("joined.tif")));
    for (int page = 0; page < 2; ++page) {
        auto opened = PictureReader::Open(Path("joined.tif"), page);
        ASSERT_TRUE(opened);
        EXPECT_EQ(opened.Value()->Info().pages, 2);
        EXPECT_EQ(opened.Value()->Info().xDpi, 600);
        std::array<uint8_t, 1> row{};
        ASSERT_TRUE(opened.Value()->ReadRow(row));
        EXPECT_EQ(row[0], page == 0 ? 0x80 : 0x40);
    }
    ASSERT_TRUE(SaveWholeFile(files[1], "II*"));
    EXPECT_FALSE(JoinTiffFiles(files, Path("other.tif")));
    EXPECT_FALSE(FileExists(Path("other.tif")));
}
