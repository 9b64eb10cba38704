/*
 * Checks fonts against known numbers: glyph widths, decoded bytes, drawn pixels, path points and
 * fonts loaded from a file. Widths are asked of TextFont directly, while the drawing and path
 * tests go through a DeviceContext, whose map mode and extents are set before text is measured or
 * drawn. The PrivateFont tests first write an embedded file from a named face and then load it
 * back. The expected numbers hold only where the named faces, or others of the same widths, can be
 * found.
 */
#include "platform/gdi/font.h"

#include <cmath>
#include <fstream>
#include <iterator>

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "platform/gdi/device_context.h"

TEST(TextFont, ArialHasItsWellKnownWidths) {
    // Arial's em has 2048 units, and a negative height sets the em instead of the cell, so widths
    // come out in the font's own units.
    const auto font = TextFont::Make({.height = -2048, .faceName = "Arial"});
    EXPECT_NEAR(font->CharWidth('A'), 1366, 1);
    EXPECT_NEAR(font->CharWidth('i'), 455, 1);
    EXPECT_NEAR(font->Metrics().averageWidth, 904, 1);
    EXPECT_NEAR(font->Metrics().height, 2288, 1);
    // A positive height means the whole cell: 2288 leads back to an em of 2048 and so to the same
    // 1366. The face name matches without regard to case.
    EXPECT_NEAR(TextFont::Make({.height = 2288, .faceName = "ARIAL"})->CharWidth('A'), 1366, 1);
    // The width asks for an average character width: 1808 is twice 904, so the A doubles from 1366
    // to 2732.
    EXPECT_NEAR(TextFont::Make({.height = -2048, .width = 1808, .faceName = "Arial"})->CharWidth('A'), 2732, 3);
    EXPECT_NEAR(TextFont::Make({.height = -2048, .faceName = "Courier New"})->CharWidth('i'), 1229, 1);
    EXPECT_NEAR(TextFont::Make({.height = -2048, .faceName = "Times New Roman"})->CharWidth('A'), 1479, 1);
}

TEST(TextFont, TextGoesByItsCharacterSet) {
    struct Case { uint8_t charSet; const char* bytes; const char16_t* text; };
    // With character set 1 each byte is a character, even where a pair would be valid UTF-8, as C3
    // 98 is for Ø. Symbol bytes move up by F000 (hex), so 61 becomes F061.
    for (const Case& c : {Case{1, "\xD8\xB1", u"Ø±"}, Case{204, "\xCF\xEB", u"Пл"}, Case{134, "\xCD\xBC", u"图"},
                          Case{1, "\xC3\x98", u"Ã˜"}, Case{kSymbolCharSet, "a\xB0", u"\xF061\xF0B0"}}) {
        SCOPED_TRACE(int(c.charSet));
        EXPECT_EQ(DecodeFontText(c.bytes, c.charSet), c.text);
    }
}

TEST(TextFont, DrawnTextFillsItsMeasuredLineAtEveryScale) {
    const std::u16string text = u"HHHH Plan 1:50 HHHH";
    for (int pixels : {50, 200, 400}) {
        SCOPED_TRACE(pixels);
        DeviceContext dc =
            std::move(CreateBitmapContext({.width = 4 * pixels, .height = pixels, .bitsPerPixel = 1}).Value());
        dc.SetMapMode(MapMode::Anisotropic);
        dc.SetWindowExt(1016, 1016);
        dc.SetViewportExt(pixels, pixels);
        dc.SetBkTransparent(true);
        dc.SelectFont({.height = 300, .width = 130, .faceName = "Arial"});
        dc.SetTextCharacterExtra(12);
        const IntSize extent = dc.GetTextExtent(text);
        dc.TextOut(0, 0, text);
        int right = 0;
        // Columns are visited from left to right, so right ends as the last one that holds a
        // nonzero pixel.
        for (int x = 0; x < 4 * pixels; ++x)
            for (int y = 0; y < pixels; ++y)
                if (dc.GetCurrentBitmap()->GetPixelValue(x, y)) right = x;
        // The last letter ends a side bearing and the extra before the measured end.
        EXPECT_NEAR(right * 1016.0 / pixels, extent.cx - 12 - 22, 1016.0 / pixels + 6);
    }
}

TEST(TextFont, MissingCharactersComeFromOtherFaces) {
    const auto font = TextFont::Make({.height = -100, .faceName = "Arial"});
    EXPECT_FALSE(font->HasCharacter(U'图'));
    EXPECT_TRUE(font->HasCharacter(U'Ø'));
    // HasCharacter speaks for the face alone, but widths and outlines use a substitute, whose
    // glyph here is a full em of 100 wide.
    EXPECT_NEAR(font->CharWidth(U'图'), 100, 1);
    EXPECT_FALSE(font->Outline(u"图").empty());
    const auto symbol = TextFont::Make({.height = -100, .charSet = kSymbolCharSet, .faceName = "Symbol"});
    EXPECT_GT(symbol->Width(DecodeFontText("a", kSymbolCharSet)), 0);
    EXPECT_EQ(font->Width(u"a\r\nb"), font->Width(u"ab"));
}

TEST(TextFont, PathHoldsClosedOutlinesInLogicalUnits) {
    DeviceContext dc;  // measuring and outlines need no bitmap
    dc.SetMapMode(MapMode::Anisotropic);
    dc.SetWindowExt(100, 100);
    dc.SetViewportExt(7, 7);
    // Escapement counts tenths of a degree, so 900 turns the line by 90 degrees.
    dc.SelectFont({.height = -1000, .escapement = 900, .faceName = "Arial"});
    dc.SetTextAlign(TextAlign::BaselineLeft);
    dc.BeginPath();
    dc.TextOut(5000, 5000, u"I");
    ASSERT_TRUE(dc.EndPath());
    const std::vector<PathPoint> path = dc.GetPath();
    ASSERT_EQ(path.size(), 4u);
    EXPECT_EQ(path.front().type, kPathMove);
    EXPECT_EQ(path.back().type, kPathLine | kPathClose);
    for (const PathPoint& point : path) {  // upwards, so the letter lies left of the baseline
        EXPECT_GE(point.x, 5000 - 716.5);
        EXPECT_LE(point.x, 5000.001);
        EXPECT_LT(point.y, 5000 - 90);
    }
}

TEST(PrivateFont, EmbeddedStreamGoesRoundForThoseWhoHaveIt) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("font.eot").toStdString();
    ASSERT_TRUE(WriteEmbeddedFont("Courier New", path));
    const LogFont others{.height = -2048, .faceName = "A Drawing's Own"};
    const auto font = PrivateFont::Load(path, "A Drawing's Own");
    ASSERT_TRUE(font);
    EXPECT_FALSE(font.Value()->IsSubset());
    LogFont own = others;
    // Only a LogFont that carries the loaded font finds it by this name; the other one gets the
    // 455 of Arial's i instead of Courier New's 1229.
    own.own = {font.Value()};
    EXPECT_NEAR(TextFont::Make(own)->CharWidth('i'), 1229, 1);
    EXPECT_NEAR(TextFont::Make(others)->CharWidth('i'), 455, 1);
}

TEST(PrivateFont, DamagedFilesEndInAnAnswer) {
    QTemporaryDir folder;
    const std::string good = folder.filePath("good.eot").toStdString(), bad = folder.filePath("bad.eot").toStdString();
    ASSERT_TRUE(WriteEmbeddedFont("Arial", good));
    std::ifstream file(good, std::ios::binary);
    const std::string bytes((std::istreambuf_iterator<char>(file)), {});
    const auto load = [&](const std::string& content) {
        // The stream is a temporary, closed at the end of this statement, so Load sees the
        // complete content.
        std::ofstream(bad, std::ios::binary) << content;
        if (const auto font = PrivateFont::Load(bad, "Damaged"))
            TextFont::Make({.height = 100, .own = {font.Value()}})->Outline(u"Damaged 123");
    };
    for (size_t i = 0; i < 500; ++i) {
        // The first 300 rounds damage one leading byte after another, the last 200 go through the
        // whole file in steps of a two-hundredth. Nothing is asserted about the results: each load
        // only has to return.
        const size_t at = i < 300 ? i : bytes.size() / 200 * (i - 300);
        std::string changed = bytes;
        changed[at] = static_cast<char>(~changed[at]);
        load(changed);
        if (i % 10 == 0) load(bytes.substr(0, at));
    }
    EXPECT_FALSE(PrivateFont::Load(folder.filePath("missing").toStdString(), "Missing"));
}
