/*
 * Checks path handling on two levels: tables of plain strings for splitting, joining and mapping,
 * and a temporary folder with real links and files where the answer depends on the disk. Both
 * separators and drive letters are understood although the program runs on a system with "/"
 * paths, because stored paths keep their old form. The path map and the environment are shared by
 * the whole process, so a test that changes them puts them back.
 */
#include "platform/paths.h"

#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

class PathsOnDisk : public testing::Test {
protected:
    PathsOnDisk() { folder = MakeTempFolder(PrivateTempFolder(), "paths").Value(); }
    ~PathsOnDisk() override { DeleteFolder(folder); }
    std::string folder;
};

// Empties the map when the test ends, also when it leaves early, since the map would otherwise
// apply to later tests in the same process.
struct PathMapFor {
    explicit PathMapFor(PathMap map) { SetPathMap(std::move(map)); }
    ~PathMapFor() { SetPathMap({}); }
};

}  // namespace

TEST(Paths, FileParts) {
    // The parts stand in the order of the FilePart values 0 to 4, because the loop casts its index
    // to that type. The last dot starts the extension, so "a.b.c" splits into "a.b" and "c", while
    // the dot in the folder of "C:\a.b/c\name" does not count.
    struct Case { const char* path; const char* parts[5]; };
    for (const Case& c : {
             Case{"/jobs/report.plt", {"report.plt", "report", "plt", "/jobs/", "/jobs/report"}},
             {"C:\\jobs\\report.plt", {"report.plt", "report", "plt", "C:\\jobs\\", "C:\\jobs\\report"}},
             {"C:\\a.b/c\\name", {"name", "name", "", "C:\\a.b/c\\", "C:\\a.b/c\\name"}},
             {"C:a.tif", {"a.tif", "a", "tif", "C:", "C:a"}},
             {"name", {"name", "name", "", "", "name"}},
             {"a.b.c", {"a.b.c", "a.b", "c", "", "a.b"}},
             {"/jobs/", {"", "", "", "/jobs/", "/jobs/"}},
             {"", {"", "", "", "", ""}},
         }) {
        for (int part = 0; part < 5; ++part)
            EXPECT_EQ(GetFilePart(c.path, static_cast<FilePart>(part)), c.parts[part]) << c.path << part;
    }
}

TEST(Paths, JoinsHaveOneSeparator) {
    EXPECT_EQ(JoinPath({"/a", "b"}), "/a/b");
    // Doubled separators shrink to one, the empty piece adds none, and the one at the very end is
    // kept.
    EXPECT_EQ(JoinPath({"/a/", "/b", "", "c/"}), "/a/b/c/");
    EXPECT_EQ(JoinPath({"", "a.plt"}), "a.plt");
    EXPECT_EQ(JoinPath({"/", "/b"}), "/b");
    EXPECT_EQ(JoinPath({"C:\\a\\", "\\b"}), "C:\\a\\b");
    EXPECT_EQ(JoinPath({"C:\\a/", "b"}), "C:\\a/b");
    EXPECT_EQ(JoinPath({}), "");
}

TEST(Paths, OnlyABareFolderNameCountsFromTheCurrentFolder) {
    const std::string here = fs::current_path().native();
    EXPECT_EQ(MakeAbsolutePath("", "a.plt"), "a.plt");
    EXPECT_EQ(MakeAbsolutePath("C:\\jobs\\", "a.plt"), "C:\\jobs\\a.plt");
    EXPECT_EQ(MakeAbsolutePath("C:", "a.plt"), "C:\\a.plt");
    EXPECT_EQ(MakeAbsolutePath("/jobs", "a.plt"), "/jobs/a.plt");
    EXPECT_EQ(MakeAbsolutePath("jobs", "a.plt"), here + "/jobs/a.plt");
    // A folder name with a separator in it is no longer bare, so the result stays relative.
    EXPECT_EQ(MakeAbsolutePath("jobs/2024", "a.plt"), "jobs/2024/a.plt");
    EXPECT_EQ(MakeAbsolutePath("", ""), "");
}

TEST(Paths, StoredPathsGoThroughTheMap) {
    // Prefixes are compared without regard to case, and the longest fitting one wins:
    // "X:\plots\a\b.plt" goes to /srv/plots/ although "X:\" fits too. A prefix must end where a
    // component ends, so "x:/plotsold" falls back to "X:\" and "\\server\shared" fits nothing. The
    // way back uses the spelling given here, hence the small "x:".
    const PathMapFor map({{"X:\\", "/srv/x"}, {"x:\\plots", "/srv/plots/"}, {"\\\\Server\\Share", "/mnt/share"}});
    struct Case { const char* stored; const char* native; const char* back; };
    for (const Case& c : {
             Case{"X:\\plots\\a\\b.plt", "/srv/plots/a/b.plt", "x:\\plots\\a\\b.plt"},
             {"x:/plotsold/b.plt", "/srv/x/plotsold/b.plt", "X:\\plotsold\\b.plt"},
             {"\\\\SERVER\\share\\Ö.plt", "/mnt/share/Ö.plt", "\\\\Server\\Share\\Ö.plt"},
             {"\\\\server\\shared\\a", "\\\\server\\shared\\a", "\\\\server\\shared\\a"},
             {"Y:\\a/b", "Y:\\a/b", "Y:\\a/b"},
             {"sub\\a.plt", "sub/a.plt", "sub\\a.plt"},
             {"/jobs/a\\b", "/jobs/a\\b", "/jobs/a\\b"},
             {"\\etc\\passwd", "\\etc\\passwd", "\\etc\\passwd"},
             {"", "", ""},
         }) {
        SCOPED_TRACE(c.stored);
        EXPECT_EQ(ToNativePath(c.stored), c.native);
        // Not always the reverse of the line above: case and separators of the first stored form
        // are lost on the way.
        EXPECT_EQ(ToStoredPath(c.native), c.back);
    }
}

TEST(Paths, NamesFromOutsideBecomeOneComponent) {
    struct Case { const char* name; const char* safe; };
    for (const Case& c : {Case{"plan 1.pdf", "plan 1.pdf"}, {"../../etc/passwd", ".._.._etc_passwd"},
                          {"C:\\x\ny", "C__x_y"}, {"..", "__"}, {".", "_"}, {"", "_"}, {"größe.plt", "größe.plt"}})
        EXPECT_EQ(SafeComponent(c.name), c.safe);
    // Each "ö" takes two bytes in UTF-8, so the name has 400 bytes before its extension. The cut
    // to 255 must fall between characters and spare the ".plt".
    std::string longName;
    for (int i = 0; i < 200; ++i) longName += "ö";
    const std::string safe = SafeComponent(longName + ".plt");
    EXPECT_LE(safe.size(), 255u);
    EXPECT_TRUE(IsValidUtf8(safe));
    EXPECT_TRUE(safe.ends_with("ö.plt"));
}

TEST_F(PathsOnDisk, NothingLeavesAFolderThroughLinksOrDots) {
    const std::string inside = folder + "in/";
    fs::create_directories(inside + "sub");
    fs::create_symlink("/etc", inside + "etc");
    // Its target does not exist and would lie outside, so the link has to be followed even when
    // there is nothing at its end; writing through it would create the file out there.
    fs::create_symlink("../new-file", inside + "dangling");
    // Points to itself and can never be resolved, so what lies behind it counts as outside.
    fs::create_symlink("loop", inside + "loop");
    fs::create_symlink("sub", inside + "here");
    struct Case { const char* path; bool below; };
    // Files and folders that do not exist yet may still count as below. The folder itself, written
    // as "" or ".", does not, and backslashes are taken as separators in "..\..\a".
    for (const Case& c : {Case{"a.plt", true},
                          {"sub/new/a.plt", true},
                          {"here/a.plt", true},
                          {"sub/../a", true},
                          {"../a", false},
                          {"sub/../../in2/a", false},
                          {"etc/passwd", false},
                          {"dangling", false},
                          {"loop/a", false},
                          {"..\\..\\a", false},
                          {"", false},
                          {".", false},
                          {"missing/../../x", false}})
        EXPECT_EQ(IsBelowFolder(inside, inside + c.path), c.below) << c.path;
    // Begins with the same letters as the folder "in", so comparing bare text without the
    // separator would accept it.
    EXPECT_FALSE(IsBelowFolder(inside, folder + "in-other/a"));
}

TEST_F(PathsOnDisk, OldNamesAreFoundWhateverTheirCase) {
    fs::create_directories(folder + "Plots");
    fs::create_directories(folder + "plots");
    std::ofstream(folder + "Plots/RollInfo.Dat") << "x";
    // The folder "plots" fits exactly but is empty, so the search must also try "Plots". When
    // nothing is found, as in the next check, the path comes back unchanged.
    EXPECT_EQ(FindPathNoCase(folder + "plots/ROLLINFO.dat"), folder + "Plots/RollInfo.Dat");
    EXPECT_EQ(FindPathNoCase(folder + "PLOTS/none"), folder + "PLOTS/none");
    EXPECT_EQ(FindPathNoCase(""), "");
}

TEST_F(PathsOnDisk, PrivateFoldersAreMadePrivate) {
    // Copied into a string because setenv may invalidate the pointer. The variable must be set
    // before this test runs, as a string cannot be built from null.
    const std::string before = std::getenv("DRAVIK_HOME");
    setenv("DRAVIK_HOME", (folder + "home").c_str(), 1);
    // Made in advance with the permissions the umask leaves, usually wider than 0700, so that the
    // check does not rest on new folders alone.
    fs::create_directories(folder + "home/temp");
    for (const std::string& place : {PrivateTempFolder(), RuntimeFolder()}) {
        struct stat status {};
        EXPECT_EQ(stat(place.c_str(), &status), 0);
        // The mask drops the file type bits, so that only the permissions are compared.
        EXPECT_EQ(status.st_mode & 0777, 0700u) << place;
    }
    EXPECT_EQ(SiteFolder(), folder + "home/site/");
    EXPECT_TRUE(IsDirectory(SiteFolder()));
    setenv("DRAVIK_HOME", before.c_str(), 1);
}
