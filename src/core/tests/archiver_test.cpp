/*
 * Exercises packing, listing and unpacking of ZIP archives with real files in a temporary folder
 * that each test gets anew. The tests pack with ZipFiles and judge the result by the names that
 * GetFilesInZip lists or by what UnZipArchive leaves behind. They pin how entries are named, which
 * input makes a call fail, and that a cancelled run keeps the former archive.
 */
#include "core/archiver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <filesystem>

#include "core/operator.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class Archiver : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    std::string File(const std::string& name) const {
        std::filesystem::create_directories(GetFilePart(Path(name), FilePart::Folder));
        EXPECT_TRUE(SaveWholeFile(Path(name), "text of " + name));
        return Path(name);
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        EXPECT_TRUE(CArchiver::GetFilesInZip(Path("t.zip"), names));
        return names;
    }
    QTemporaryDir m_folder;
};

TEST_F(Archiver, TellsWhetherEverythingIsIn) {
    const std::string x = File("a/x.plt"), y = File("b/y.pdf"), otherX = File("b/X.plt"), pen = File("p/default.ppn");
    EXPECT_TRUE(ZipFiles(Path("t.zip"), {x, pen, y, pen}));
    EXPECT_THAT(Names(), ElementsAre("x.plt", "default.ppn", "y.pdf"));
    // The two names differ only in case and would be one file where case is ignored, so the second
    // moves into the folder _1.
    EXPECT_TRUE(ZipFiles(Path("t.zip"), {x, otherX}));
    EXPECT_THAT(Names(), ElementsAre("x.plt", "_1/X.plt"));

    // A missing file moves no names and is told.
    const std::vector<std::string> names{"1", "2", "Destinations\\3"};
    // Names belong to files by position: y keeps the third name although the second file is
    // missing, and the backslash in that name is stored as a slash.
    EXPECT_FALSE(ZipFiles(Path("t.zip"), {x, Path("missing"), y}, &names));
    EXPECT_THAT(Names(), ElementsAre("1", "Destinations/3"));
    const std::vector<std::string> same{"1", "1"};
    EXPECT_FALSE(ZipFiles(Path("t.zip"), {x, y}, &same));
    EXPECT_FALSE(ZipFiles(Path("no/folder/t.zip"), {x}));
    EXPECT_FALSE(ZipFiles("X:\\t.zip", {x}));
    EXPECT_FALSE(FileExists("X:\\t.zip"));
    EXPECT_TRUE(ZipFiles(Path("t.zip"), {}));
    EXPECT_THAT(Names(), ElementsAre());
}

TEST_F(Archiver, UnpacksAndNamesTheFiles) {
    const std::vector<std::string> names{"one", "sub/two"};
    ASSERT_TRUE(ZipFiles(Path("t.zip"), {File("1"), File("2")}, &names));
    std::vector<std::string> found;
    EXPECT_TRUE(UnZipArchive(Path("t.zip"), Path("out"), "", found, false));
    EXPECT_THAT(found, ElementsAre("one", "sub/two"));
    found.clear();
    // With true as the last argument the list holds full paths in the target folder, with false
    // the names within the archive.
    EXPECT_TRUE(UnZipArchive(Path("t.zip"), Path("out"), "", found, true));
    EXPECT_THAT(found, ElementsAre(Path("out/one"), Path("out/sub/two")));
    EXPECT_EQ(ReadWholeFile(Path("out/sub/two")).Value(), "text of 2");
    EXPECT_FALSE(UnZipArchive(File("nozip"), Path("out"), "", found, true));
}

TEST_F(Archiver, OneBadEntryRefusesTheArchive) {
    // The second name would climb out of the target folder. The good entry stands first, and yet
    // neither its file nor its name in found may remain.
    const std::vector<std::string> names{"good", "../evil"};
    ASSERT_TRUE(ZipFiles(Path("t.zip"), {File("1"), File("2")}, &names));
    std::vector<std::string> found;
    EXPECT_FALSE(UnZipArchive(Path("t.zip"), Path("out"), "", found, false));
    EXPECT_TRUE(found.empty());
    EXPECT_FALSE(FileExists(Path("out/good")));
    EXPECT_FALSE(FileExists(Path("evil")));
}

TEST_F(Archiver, StopsWhileItPacks) {
    // Plays the operator's windows and the progress in one: BeginProgress hands out another
    // Impatient, whose Cancelled answers true from the start. SetPosition fails the test if
    // packing still gets to 100.
    struct Impatient : OperatorWindows, Progress {
        ~Impatient() override { InstallOperatorWindows(nullptr); }
        int ShowMessageBox(const std::string&, const std::string&, unsigned, int, int, bool*) override { return 0; }
        std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return {}; }
        std::unique_ptr<Progress> BeginProgress(const std::string&, int) override {
            return std::make_unique<Impatient>();
        }
        void SetText(const std::string&) override {}
        void SetPosition(int position) override { EXPECT_LT(position, 100); }
        void Step() override {}
        bool Cancelled() const override { return true; }
    };
    ASSERT_TRUE(SaveWholeFile(Path("t.zip"), "old"));
    std::string noise(64 << 20, '\0');
    uint32_t value = 1;
    // A linear congruential generator, of whose values the top byte is taken. Such bytes hardly
    // compress, so the 67,108,864 of them give the packing real work during which to notice the
    // cancellation.
    for (char& c : noise) c = static_cast<char>((value = value * 1664525 + 1013904223) >> 24);
    ASSERT_TRUE(SaveWholeFile(Path("large"), noise));
    Impatient windows;
    InstallOperatorWindows(&windows);
    EXPECT_FALSE(ZipFiles(Path("t.zip"), {Path("large")}));
    EXPECT_EQ(ReadWholeFile(Path("t.zip")).Value(), "old");
}

}  // namespace
