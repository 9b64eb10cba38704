#include "platform/module.h"

#include <fstream>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

TEST(Modules, AreFoundBesideTheProgramByTheirOldName) {
    auto module = Module::Load("Platform.dll");
    ASSERT_TRUE(module) << module.Failure().text;
    EXPECT_EQ(module.Value()->Path(), ExecutableFolder() + "libplatform.so");
    auto* setPage = module.Value()->Find<void(int)>("_Z17SetStoredCodePagei");
    ASSERT_NE(setPage, nullptr);
    EXPECT_EQ(module.Value()->Find<void()>("NoSuchEntry"), nullptr);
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
