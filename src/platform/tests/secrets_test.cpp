#include "platform/secrets.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"

TEST(Secrets, OnlyTheKeyThatSealedOpens) {
    const std::string keyFile = SiteFolder() + "secrets.key";
    const std::string clear = "pässword\n1";
    const std::string sealed = SealSecret(clear).Value();
    EXPECT_TRUE(IsSealed(sealed));
    EXPECT_EQ(sealed.find("ssword"), std::string::npos);
    EXPECT_NE(SealSecret(clear).Value(), sealed);
    EXPECT_EQ(OpenSecret(sealed).Value(), clear);
    EXPECT_EQ(OpenSecret("old plain").Value(), "old plain");
    EXPECT_EQ(SealSecret("").Value(), "");

    for (size_t i = 0; i < sealed.size(); ++i) {
        std::string damaged = sealed;
        damaged[i] = damaged[i] == 'A' ? 'B' : 'A';
        const auto opened = OpenSecret(damaged);
        EXPECT_TRUE(!opened || !IsSealed(damaged)) << i;
        EXPECT_TRUE(!OpenSecret(sealed.substr(0, i)) || !IsSealed(sealed.substr(0, i))) << i;
    }

    std::filesystem::remove(keyFile);
    EXPECT_FALSE(OpenSecret(sealed));
    EXPECT_FALSE(FileExists(keyFile));
    EXPECT_TRUE(SealSecret("other"));
    EXPECT_FALSE(OpenSecret(sealed));
    const auto rights = std::filesystem::status(keyFile).permissions();
    EXPECT_EQ(rights & std::filesystem::perms::others_all, std::filesystem::perms::none);
}

TEST(Secrets, PasswordsFitInAnyCase) {
    const std::string hash = HashPassword("GeHeim Ö").Value();
    EXPECT_TRUE(PasswordFits(hash, "geheim ö"));
    EXPECT_FALSE(PasswordFits(hash, "geheim"));
    EXPECT_FALSE(PasswordFits(hash, hash));
    const std::string costs = "m=65536,t=2";
    ASSERT_NE(hash.find(costs), hash.npos);
    for (const char* hostile : {"m=65536,t=4000000000", "m=3000000,t=2"})
        EXPECT_FALSE(PasswordFits(std::string(hash).replace(hash.find(costs), costs.size(), hostile), "geheim ö"));
    EXPECT_TRUE(PasswordFits("Plain", "pLAIN"));
    EXPECT_TRUE(PasswordFits("", ""));
    EXPECT_FALSE(PasswordFits("", "x"));
}
