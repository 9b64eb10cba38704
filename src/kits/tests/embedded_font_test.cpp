#include "kits/embedded_font.h"

#include <gtest/gtest.h>

#include "platform/files.h"

namespace {

std::string SampleFont() { return ReadWholeFile("/usr/share/fonts/truetype/liberation/LiberationMono-Regular.ttf").Value(); }

TEST(EmbeddedFont, GoesInAndOut) {
    const std::string font = SampleFont();
    const auto stream = MakeEmbeddedFont(font);
    ASSERT_TRUE(stream);
    EXPECT_NE(stream.Value().find(std::string("L\0i\0b\0e\0r\0a\0t\0i\0o\0n\0", 20)), std::string::npos);
    EXPECT_EQ(UnpackEmbeddedFont(stream.Value()).Value().font, font);

    // Masked, as other programs write it.
    std::string masked = stream.Value();
    masked[15] = 0x10;
    for (size_t i = masked.size() - font.size(); i < masked.size(); ++i) masked[i] = static_cast<char>(masked[i] ^ 0x50);
    EXPECT_EQ(UnpackEmbeddedFont(masked).Value().font, font);
}

TEST(EmbeddedFont, LicenceForbids) {
    std::string font = SampleFont();
    // The rights lie in the OS/2 table.
    const size_t entry = font.find("OS/2");
    size_t at = 0;
    for (size_t i = 8; i < 12; ++i) at = at << 8 | static_cast<uint8_t>(font[entry + i]);
    font[at + 9] = 2;
    EXPECT_FALSE(MakeEmbeddedFont(font));
    font[at + 9] = 6;  // forbidden, but also allowed for print: the lesser restriction counts
    EXPECT_TRUE(MakeEmbeddedFont(font));
}

TEST(EmbeddedFont, DamagedStreamsEndInAnAnswer) {
    const std::string font = SampleFont();
    const std::string good = MakeEmbeddedFont(font).Value();
    for (size_t i = 0; i < 700; ++i) {
        (void)UnpackEmbeddedFont(std::string_view(good).substr(0, i));
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0xFF);
        // With one of these flags the stream counts as packed, which takes a while.
        if (i != 12) (void)UnpackEmbeddedFont(bad);
        std::string badFont = font;
        badFont[i] = bad[i];
        (void)MakeEmbeddedFont(badFont);
        (void)RenameFont(badFont, "x");
        (void)RenameFont(std::string_view(font).substr(0, i), "x");
    }
    std::string packed = good;
    packed[12] = 4;
    for (size_t i = 0; i < 30; ++i) {
        char& c = packed[packed.size() - font.size() + i];
        c = static_cast<char>(c ^ 0x55);
        EXPECT_FALSE(UnpackEmbeddedFont(packed));
    }
}

}  // namespace
