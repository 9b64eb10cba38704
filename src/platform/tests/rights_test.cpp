/*
 * Loosens the permissions of a file or a folder above it, one at a time, and checks that
 * IsSafeToRun and Module::Load agree, by the path itself and through a link.
 */
#include "platform/rights.h"

#include <unistd.h>

#include <filesystem>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/module.h"
#include "platform/paths.h"

TEST(Rights, CodeIsRunOnlyWhereNobodyElseCanWrite) {
    namespace fs = std::filesystem;
    const std::string folder = MakeTempFolder("/tmp", "rights").Value(), inner = folder + "tools/",
                      program = inner + "engine.so", link = folder + "link.so";
    fs::create_directory(inner);
    ASSERT_TRUE(SaveWholeFile(program, "no library"));
    fs::create_symlink(program, link);
    struct Case {
        const char* name;
        std::string place;
        unsigned mode;
        bool safe;
    };
    // The last case has the sticky bit: everybody may write in the folder, but only an owner may
    // replace his entry.
    for (const Case& c : {Case{"own", inner, 0755, true},
                          {"in his group is nobody else", inner, 0775, true},
                          {"the file is everybody's", program, 0666, false},
                          {"the folder is everybody's", inner, 0777, false},
                          {"the one above is", folder, 0777, false},
                          {"nobody replaces there what isn't his", folder, 01777, true}}) {
        SCOPED_TRACE(c.name);
        fs::permissions(c.place, fs::perms(c.mode));
        for (const std::string& path : {program, link}) {
            EXPECT_EQ(bool(IsSafeToRun(path)), c.safe);
            // The file is no library, so loading fails in each case; only the reason given
            // differs.
            EXPECT_EQ(Module::Load(path).Failure().text.find("others than this login") != std::string::npos, !c.safe);
        }
        // Each case must start from tight rights, or the one before would decide it.
        fs::permissions(c.place, fs::perms(fs::is_directory(c.place) ? 0755 : 0644));
    }
    EXPECT_FALSE(IsSafeToRun(folder + "missing"));
    DeleteFolder(folder);
}
