/*
 * Tests packing and unpacking in a temporary folder that each test gets for itself. The round trip
 * uses ZipWriter, while strange, encrypted and damaged archives start from Make, which calls
 * libzip directly and so can set names, modes and encryption freely. They then go through
 * ZipReader: open, password, check of the whole archive, extraction of single entries.
 */
#include "kits/zip.h"

#include <gtest/gtest.h>
#include <zip.h>

#include <QTemporaryDir>
#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "platform/paths.h"

namespace {

struct Made {
    std::string name;
    std::string text;
    uint16_t encryption = ZIP_EM_NONE;
    uint32_t unixMode = 0;
};

class Zip : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }

    /// An archive as a stranger would make it, without our own writer's care.
    std::string Make(const std::vector<Made>& entries) {
        const std::string path = Path("strange.zip");
        zip_t* zip = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        for (const Made& e : entries) {
            // The 0 leaves the data with the caller, and libzip reads it at zip_close, so the
            // entries must live until then.
            zip_source_t* source = zip_source_buffer(zip, e.text.data(), e.text.size(), 0);
            const auto i = static_cast<zip_uint64_t>(zip_file_add(zip, e.name.c_str(), source, ZIP_FL_ENC_UTF_8));
            if (e.encryption != ZIP_EM_NONE) zip_file_set_encryption(zip, i, e.encryption, "Geheim");
            // The upper 16 bits of the attributes hold the Unix mode, so 0120777 makes the entry a
            // symbolic link.
            if (e.unixMode != 0) zip_file_set_external_attributes(zip, i, 0, ZIP_OPSYS_UNIX, e.unixMode << 16);
        }
        EXPECT_EQ(zip_close(zip), 0);
        return path;
    }

    QTemporaryDir m_folder;
};

TEST_F(Zip, WhatIsPackedComesOutAgain) {
    const std::string large(300000, 'x');
    ASSERT_TRUE(SaveWholeFile(Path("a.plt"), "IN;SP1;"));
    ASSERT_TRUE(SaveWholeFile(Path("b.plt"), large));
    const std::string archive = Path("new.zip");
    {
        ZipWriter writer(archive);
        ASSERT_TRUE(writer.AddFile(Path("a.plt"), "first"));
        ASSERT_TRUE(writer.AddFile(Path("b.plt"), "Pläne\\b.plt"));
        // A file that can't be read adds no entry, so the archive has two entries below.
        EXPECT_FALSE(writer.AddFile(Path("missing"), "missing"));
        ASSERT_TRUE(writer.Rename(0, "a.plt"));
        EXPECT_FALSE(writer.Rename(1, "a.plt"));
        // Nothing appears under the archive's name before Save.
        EXPECT_FALSE(FileExists(archive));
        ASSERT_TRUE(writer.Save());
        EXPECT_FALSE(writer.Save());
    }
    // The 300000 equal bytes have to be compressed for this, not just stored.
    EXPECT_LT(std::filesystem::file_size(archive), 3000u);

    const auto reader = ZipReader::Open(archive);
    ASSERT_TRUE(reader);
    ZipReader& zip = *reader.Value();
    ASSERT_EQ(zip.Entries().size(), 2u);
    ASSERT_TRUE(zip.MayExtractTo(Path("out/deep")));
    EXPECT_EQ(zip.Extract(0, Path("out/deep")).Value(), "a.plt");
    EXPECT_EQ(zip.Extract(1, Path("out/deep")).Value(), "Pläne/b.plt");
    EXPECT_EQ(ReadWholeFile(Path("out/deep/a.plt")).Value(), "IN;SP1;");
    EXPECT_EQ(ReadWholeFile(Path("out/deep/Pläne/b.plt")).Value(), large);
}

TEST_F(Zip, AnArchiveWithoutEntriesIsOneToo) {
    ASSERT_TRUE(ZipWriter(Path("empty.zip")).Save());
    const auto reader = ZipReader::Open(Path("empty.zip"));
    ASSERT_TRUE(reader);
    EXPECT_TRUE(reader.Value()->Entries().empty());
}

TEST_F(Zip, NothingLeavesTheFolder) {
    std::filesystem::create_directories(Path("out"));
    // The link inside the target leads back to its parent, so "way/x" has a harmless name but
    // would land outside.
    std::filesystem::create_directory_symlink(Path(""), Path("out/way"));
    for (const Made& bad : {Made{"/etc/x", "x"},
                            {"../x", "x"},
                            {"a/../../x", "x"},
                            {"a\\..\\..\\x", "x"},
                            {"\\\\server\\x", "x"},
                            {"C:\\x", "x"},
                            {"c:x", "x"},
                            {"link", "/etc", ZIP_EM_NONE, 0120777},
                            {"way/x", "x"}}) {
        SCOPED_TRACE(bad.name);
        // The bad entry has index 1. Its harmless neighbour doesn't save the archive, as
        // MayExtractTo judges it as a whole.
        const auto reader = ZipReader::Open(Make({{"good", "x"}, bad}));
        ASSERT_TRUE(reader);
        EXPECT_FALSE(reader.Value()->MayExtractTo(Path("out")));
        EXPECT_FALSE(reader.Value()->Extract(1, Path("out")));
        EXPECT_FALSE(FileExists(Path("x")));
    }
    // Dots are refused only when a whole part is "..": "a..b", "..c" and "d.e" are plain names.
    const auto fine = ZipReader::Open(Make({{"./a..b/..c", "x"}, {"d.e/", ""}}));
    EXPECT_TRUE(fine.Value()->MayExtractTo(Path("out")));
}

TEST_F(Zip, PasswordsAreToldApart) {
    for (const uint16_t method : {uint16_t{ZIP_EM_TRAD_PKWARE}, uint16_t{ZIP_EM_AES_256}}) {
        SCOPED_TRACE(method);
        const std::string text(5000, 'p');
        const auto reader = ZipReader::Open(Make({{"folder/", ""}, {"open", "o"}, {"folder/secret", text, method}}));
        ASSERT_TRUE(reader);
        ZipReader& zip = *reader.Value();
        EXPECT_FALSE(zip.PasswordFits());
        // One wrong password in 256 passes the short check of the older method.
        for (int i = 0; i < 600; ++i) {
            zip.SetPassword("wrong" + std::to_string(i));
            ASSERT_FALSE(zip.PasswordFits()) << i;
            // Of 600 wrong passwords about two get past the one-byte check, so the long run makes
            // PasswordFits prove itself on the contents. For AES four tries do.
            if (method != ZIP_EM_TRAD_PKWARE && i == 3) break;
        }
        EXPECT_FALSE(zip.Extract(2, Path("out")));
        // The failed extraction must not leave a partial file.
        EXPECT_FALSE(FileExists(Path("out/folder/secret")));
        zip.SetPassword("Geheim");
        EXPECT_TRUE(zip.PasswordFits());
        ASSERT_TRUE(zip.Extract(2, Path("out")));
        EXPECT_EQ(ReadWholeFile(Path("out/folder/secret")).Value(), text);
        std::filesystem::remove_all(Path("out"));
    }
}

TEST_F(Zip, DamagedArchivesEndInAnAnswer) {
    const std::string good =
        ReadWholeFile(Make({{"a/b", std::string(200, 'a')}, {"c", "secret", ZIP_EM_TRAD_PKWARE}})).Value();
    // Results are ignored on purpose: the test is that each step returns, whatever the bytes are.
    const auto read = [&](const std::string& bytes) {
        std::ofstream(Path("bad.zip"), std::ios::binary) << bytes;
        const auto reader = ZipReader::Open(Path("bad.zip"));
        if (!reader) return;
        reader.Value()->SetPassword("Geheim");
        reader.Value()->PasswordFits();
        if (!reader.Value()->MayExtractTo(Path("out"))) return;
        for (size_t i = 0; i < reader.Value()->Entries().size(); ++i) (void)reader.Value()->Extract(i, Path("out"));
    };
    // Each length shorter than the whole is tried, and each byte once with its bits inverted, so
    // headers, data and directory are hit in turn.
    for (size_t i = 0; i < good.size(); ++i) {
        read(good.substr(0, i));
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0xFF);
        read(bad);
    }
}

}  // namespace
