/*
 * Loads shared libraries through Module and checks where they are looked for, how entries are
 * found in them and what a failure reports. A library stays in the process after its Module has
 * gone.
 */
#include "platform/module.h"

#include <dlfcn.h>

#include <cstdlib>
#include <fstream>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

TEST(Modules, AreFoundBesideTheProgramByTheirOldName) {
    auto module = Module::Load("Platform.dll");
    ASSERT_TRUE(module) << module.Failure().text;
    EXPECT_EQ(module.Value()->Path(), ExecutableFolder() + "libplatform.so");
    // The mangled name spells SetStoredCodePage(int): 17 is the length of the name and the closing
    // "i" stands for int.
    auto* setPage = module.Value()->Find<void(int)>("_Z17SetStoredCodePagei");
    ASSERT_NE(setPage, nullptr);
    EXPECT_EQ(module.Value()->Find<void()>("NoSuchEntry"), nullptr);
}

// What it posted may still wait in a queue.
TEST(Modules, TheirCodeOutlivesThem) {
    Dl_info system{};
    ASSERT_NE(dladdr(reinterpret_cast<void*>(&std::abort), &system), 0);
    const std::string path = GetFilePart(system.dli_fname, FilePart::Folder) + "libutil.so.1";
    // RTLD_NOLOAD loads nothing and only tells whether the library is present. It must be absent
    // first, or the check after the load would prove nothing.
    ASSERT_EQ(dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD), nullptr);
    ASSERT_TRUE(Module::Load(path));
    EXPECT_NE(dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD), nullptr);
}

TEST(Modules, AFailureSaysWhy) {
    EXPECT_FALSE(Module::Load(""));
    EXPECT_FALSE(Module::Load("nosuch.dll"));
    EXPECT_FALSE(Module::Load("libc.so.6"));  // never from the system's folders
    const std::string fake = MakeTempFile(PrivateTempFolder(), "fake", "so").Value();
    std::ofstream(fake) << "no library";
    const auto module = Module::Load(fake);
    ASSERT_FALSE(module);
    EXPECT_NE(module.Failure().text.find(fake), std::string::npos);
}
