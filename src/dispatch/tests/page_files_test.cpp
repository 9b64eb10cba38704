#include "dispatch/page_files.h"

#include "dispatch/file_conversion.h"
#include "dispatch/file_preparation.h"
#include "dispatch/tests/job_fixture.h"
#include "drawing/stamps/stamp_file.h"
#include "readers/dwf/tests/packages.h"

namespace {

class PageFiles : public JobFiles {
protected:
    /// A package of another program, with a line on each sheet.
    std::string SaveDwf(const std::string& name, int sheets) const {
        const Sheet sheet{.resources = {{"2d streaming graphics", Stream("L 0,0 1,1 ")}}};
        const std::vector all(static_cast<size_t>(sheets), sheet);
        return Save(name, ReadWholeFile(WritePackage(::Folder(), name, all)).Value());
    }
};

}  // namespace

TEST_F(PageFiles, StampsCountAllSheetsOfADwfFile) {
    const auto item = JobOf(kDispatchToFile, nullptr, {SavePlot("a.plt"), SaveDwf("b.dwf", 2), SavePlot("c.plt")});
    CStampState stamp;
    stamp.m_Lines = {"<Page N of M>"};
    ASSERT_TRUE(CPersistStampState().Write(Path("number.psf"), stamp));
    CJobFileDef& overlay = *item->files[0]->overlays.emplace_back(CreateJobFileDef("1.0"));
    ASSERT_TRUE(InitJobFileFromPath(Path("number.psf"), overlay));
    std::string numbers;
    ASSERT_TRUE(ConvertFiles(
        *item, "", 100,
        [](const CJobFileDef& file, const FileNumbers& n) -> ConvertedFile {
            return {.path = Format("%d of %d, ", n.number, n.count),
                    .pages = file.record->fileType == kFileDwf ? 2 : 1};
        },
        [&](size_t, const ConvertedFile& made) -> Status {
            numbers += made.path;
            return {};
        }));
    EXPECT_EQ(numbers, "1 of 4, 2 of 4, 3 of 4, 4 of 4, ");
}
