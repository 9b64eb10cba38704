/*
 * Seals and opens texts with the site's key file, then damages, removes or shortens that file to
 * see what still works. Sealing makes a missing key, while opening never does. Password hashes,
 * which need no key file here, are checked at the end.
 */
#include "platform/secrets.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <vector>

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
        // An 'A' becomes 'B', so that the byte differs from the original at each place.
        damaged[i] = damaged[i] == 'A' ? 'B' : 'A';
        const auto opened = OpenSecret(damaged);
        // Damage to the mark at the front makes it an ordinary text, which opens as it stands;
        // anywhere else opening has to fail.
        EXPECT_TRUE(!opened || !IsSealed(damaged)) << i;
        EXPECT_TRUE(!OpenSecret(sealed.substr(0, i)) || !IsSealed(sealed.substr(0, i))) << i;
    }

    std::filesystem::remove(keyFile);
    EXPECT_FALSE(OpenSecret(sealed));
    EXPECT_FALSE(FileExists(keyFile));
    // Sealing makes a new key, which can't open what the old one sealed.
    EXPECT_TRUE(SealSecret("other"));
    EXPECT_FALSE(OpenSecret(sealed));
    const auto rights = std::filesystem::status(keyFile).permissions();
    EXPECT_EQ(rights & std::filesystem::perms::others_all, std::filesystem::perms::none);
}

TEST(Secrets, ADamagedKeySealsNothingAndASiteHasOneKey) {
    const std::string keyFile = SiteFolder() + "secrets.key";
    ASSERT_TRUE(SealSecret("x"));
    // A shortened key is an error and not replaced, as a new one would leave earlier secrets
    // closed for good.
    std::filesystem::resize_file(keyFile, 8);
    EXPECT_FALSE(SealSecret("x"));

    std::filesystem::remove(keyFile);
    const auto pathOf = [](int process) { return SiteFolder() + "sealed" + std::to_string(process); };
    std::vector<pid_t> processes;
    // Eight processes seal at once while no key exists. The parent can open all the results only
    // if they agreed on one key.
    for (int i = 0; i < 8; ++i) {
        processes.push_back(fork());
        if (processes.back() != 0) continue;
        // Only the child gets here, and _exit keeps it from going on with the parent's loop.
        const auto sealed = SealSecret("secret");
        _exit(sealed && SaveWholeFile(pathOf(i), sealed.Value()) ? 0 : 1);
    }
    for (int i = 0; i < 8; ++i) {
        int status = -1;
        waitpid(processes[static_cast<size_t>(i)], &status, 0);
        EXPECT_EQ(status, 0);
        const auto sealed = ReadWholeFile(pathOf(i));
        ASSERT_TRUE(sealed);
        const auto opened = OpenSecret(sealed.Value());
        EXPECT_TRUE(opened && opened.Value() == "secret") << i;
    }
}

TEST(Secrets, PasswordsFitInAnyCase) {
    const std::string hash = HashPassword("GeHeim Ö").Value();
    EXPECT_TRUE(PasswordFits(hash, "geheim ö"));
    EXPECT_FALSE(PasswordFits(hash, "geheim"));
    // Who has read the stored hash can't use it as the password.
    EXPECT_FALSE(PasswordFits(hash, hash));
    const std::string costs = "m=65536,t=2";
    ASSERT_NE(hash.find(costs), hash.npos);
    // The costs stand in the hash and are read from there, so absurd ones must be refused before
    // any work is done.
    for (const char* hostile : {"m=65536,t=4000000000", "m=3000000,t=2"})
        EXPECT_FALSE(PasswordFits(std::string(hash).replace(hash.find(costs), costs.size(), hostile), "geheim ö"));
    // A stored text that is no hash is compared directly, also without regard to case.
    EXPECT_TRUE(PasswordFits("Plain", "pLAIN"));
    EXPECT_TRUE(PasswordFits("", ""));
    EXPECT_FALSE(PasswordFits("", "x"));
}
