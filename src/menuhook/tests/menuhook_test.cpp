#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "menuhook/desktop_entries.h"
#include "menuhook/shell_list.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"

namespace {

namespace fs = std::filesystem;

/// A folder with a submitter that keeps a copy of each list it is given.
class MenuHook : public testing::Test {
protected:
    void SetUp() override {
        fs::create_directories(folder + "/lists");
        ASSERT_TRUE(KeepDesktopFile(submitter,
                                    "#!/bin/sh\nsleep 0.2\n[ $# = 1 ] && cp \"$1\" \"" + folder +
                                        "/lists/new$$\" && mv \"" + folder + "/lists/new$$\" \"" + folder +
                                        "/lists/list$$\"\n",
                                    true));
    }
    std::vector<std::string> Lists(size_t expected) const {
        std::vector<std::string> lists;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (lists.size() < expected && std::chrono::steady_clock::now() < end) {
            lists.clear();
            for (const auto& file : fs::directory_iterator(folder + "/lists"))
                if (file.path().filename().string().starts_with("list"))
                    lists.push_back(ReadWholeFile(file.path()).Value());
            std::this_thread::yield();
        }
        return lists;
    }
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "test").Value();
    const std::string submitter = folder + "/sub mit";
};

TEST_F(MenuHook, TwoCommandsAtOnceKeepTheirLists) {
    EXPECT_TRUE(SubmitPaths({"/plans/B 1.plt", "/plans/A.plt", "/plans/old"}, submitter));
    EXPECT_THAT(SubmitPaths({"C.plt", "two\nlines.plt"}, submitter).Failure().text,
                testing::HasSubstr("two\nlines.plt"));
    EXPECT_THAT(Lists(2), testing::UnorderedElementsAre("/plans/B 1.plt\r\n/plans/A.plt\r\n/plans/old\r\n",
                                                        fs::current_path().string() + "/C.plt\r\n"));
    EXPECT_FALSE(SubmitPaths({}, submitter));
    for (const char* path : {"/plans/two\nlines.plt", "/plans/A.plt "})
        EXPECT_FALSE(SubmitPaths({path}, submitter)) << path;
    EXPECT_FALSE(SubmitPaths({"/plans/A.plt"}, folder + "/missing"));
}

TEST(DesktopArgument, IsQuotedForTheLineAndForTheFile) {
    EXPECT_EQ(DesktopArgument("/opt/dravik"), "/opt/dravik");
    EXPECT_EQ(DesktopArgument(R"(/a b\c$d%)"), R"("/a b\\\\c\\$d%%")");
}

TEST_F(MenuHook, EntriesComeAndGo) {
    const std::string data = folder + "/da ta", config = folder + "/config";
    ASSERT_TRUE(RegisterMenuEntries(data, config, submitter));
    ASSERT_TRUE(RegisterMenuEntries(data, config, submitter));
    const std::string entry = data + "/applications/dravik-submit.desktop";
    EXPECT_TRUE(RunProcess({"desktop-file-validate", entry}, 0, true));
    EXPECT_THAT(ReadWholeFile(entry).Value(), testing::HasSubstr("\nExec=\"" + submitter + "\" %F\n"));
    EXPECT_TRUE(RunProcess({config + "/caja/scripts/Submit Job to Printer Queue", entry}, 0, true));
    EXPECT_THAT(Lists(1), testing::ElementsAre(ReadWholeFile(entry).Value()));
    RemoveMenuEntries(data, config);
    for (const auto& left : fs::recursive_directory_iterator(folder))
        EXPECT_FALSE(left.is_regular_file() && left.path().filename().string().starts_with("dravik")) << left.path();
}

}  // namespace
