/*
 * Puts together display lists field by field, loads them from memory and looks at the nodes, at
 * the refusals and at whether loaded pages can be drawn. Page wraps records made by Path, Text and
 * Image, which start with Head. The reader finds fields by position alone, so these helpers must
 * write the same sizes in the same order as it takes them; a field too many would shift everything
 * behind it.
 */
#include "readers/interplot/inter_plot.h"

#include <gtest/gtest.h>

#include <bit>

#include "drawing/pen_set.h"
#include "drawing/targets/mdcgdi.h"

namespace {

/// Fields one after another, floats and numbers in 4 bytes.
class Bytes {
public:
    // The type of each argument picks the bytes: 1 is written as a whole number, 1.0f as the bits
    // 0x3F800000. A float field given as 1 would be read as a tiny number.
    template <class... Values>
    Bytes& Put(Values... values) {
        (Word(values), ...);
        return *this;
    }
    Bytes& Raw(std::string_view bytes) { return m_bytes += bytes, *this; }
    Bytes& Zeros(size_t count) { return m_bytes.append(count, '\0'), *this; }
    operator const std::string&() const { return m_bytes; }

private:
    void Word(int32_t value) {
        // Lowest byte first: 252 becomes FC 00 00 00.
        for (int i = 0; i < 4; ++i) m_bytes += static_cast<char>(static_cast<uint32_t>(value) >> (8 * i));
    }
    void Word(float value) { Word(std::bit_cast<int32_t>(value)); }
    std::string m_bytes;
};

// The name and the zeros make the 32 bytes that the reader skips (11 + 21); with the fields after
// them the page takes 72 bytes before its records. The count of nodes is given apart from the
// records so that a test can make them disagree.
std::string Page(int nodes, const std::string& records) {
    return Bytes()
        .Raw("DRAVIK V2.0")
        .Zeros(21)
        .Put(0.0f, 0.0f, 1000.0f, 500.0f, 7, nodes, -1.0f, -2.0f, 1016.0f, 508.0f)
        .Raw(records);
}
// 36 bytes. The window differs from the box, so that a mix-up of the two would show.
std::string Head(int kind) { return Bytes().Put(10.0f, 10.0f, 900.0f, 400.0f, 0.0f, 0.0f, 5.0f, 5.0f, kind); }

/// `path` holds whole numbers for commands and floats for places.
std::string Path(int operation, const std::string& path, int pen = 3) {
    // The 8 zeros are the hatch anchor, the 12 are skipped by the reader, and the 16 are the
    // screen type, its two options and the merge flag. The pen has only 2 bytes: 3 gives 03 00 and
    // -1 gives FF FF.
    return Bytes()
        .Raw(Head(1))
        .Zeros(8)
        .Put(1, 4, 40.0f, 45.0f)
        .Put(0x100, 0x1000, 2.5f)
        .Put(1, -3, 200.0f, 0)
        .Zeros(12)
        .Raw(std::string{static_cast<char>(pen), static_cast<char>(pen < 0 ? 0xFF : 0)})
        .Put(0x0000FF, 0.7f)
        .Zeros(16)
        .Put(252, operation)
        .Put(static_cast<int32_t>(path.size() / 4))
        .Raw(path);
}
// Eight words, the last of which ends the path.
const std::string kLine = Bytes().Put(1, 1, 10.0f, 10.0f, 0, 900.0f, 400.0f, 4);

// The font takes 60 bytes: five numbers, eight single bytes and a name of 32, here 5 letters and
// 27 zeros. The eight bytes are passed with their count, because as plain text they would stop at
// the first zero.
std::string Text(const std::string& text) {
    return Bytes()
        .Raw(Head(2))
        .Put(60, 0, 900, 900, 700)
        .Raw({"\1\0\0\0\0\0\0\0", 8})
        .Raw("Arial")
        .Zeros(27)
        .Zeros(5)
        .Put(2, 0, 100, 200)
        .Put(static_cast<int32_t>(text.size()))
        .Raw(text);
}

/// 12 x 3 pixels of one bit in rows of `stride` bytes.
std::string Image(int colours, int stride, int mask = 0) {
    // The 24 zeros together with the mask and the 0 after it fill the raster state. The palette
    // has one entry even for 0 colours. Behind the rows come a list of two words (8 and 9), the
    // number of mask rows and the mask itself, 3 x 3 bytes for a mask of 3.
    return Bytes()
        .Raw(Head(3))
        .Zeros(2)
        .Put(100.0f, 100.0f, 400.0f, 300.0f)
        .Put(252, 1, 0, 12, 3, 1)
        .Zeros(24)
        .Put(mask, 0)
        .Put(colours)
        .Zeros(4 * static_cast<size_t>(std::max(colours, 1)))
        .Put(stride)
        .Raw(std::string(3 * static_cast<size_t>(stride), '\x55'))
        .Put(2, 8, 9, mask)
        .Zeros(static_cast<size_t>(mask * mask));
}

struct StoredPage : CInterPlot {
    explicit StoredPage(const std::string& data) { loaded = LoadData(data, "plan.000", params); }
    loadParamBlk_t params;
    bool loaded = false;
};

TEST(InterPlot, ReadsEveryKindOfNode) {
    const StoredPage reader(Page(5, Path(0, kLine) + Path(0, "") + Text("Plan 5") + Image(0, 2, 3) + Image(2, 5)));
    ASSERT_TRUE(reader.loaded) << reader.Failure();
    EXPECT_EQ(reader.params.pages, 1);
    const _tagPlotPage& page = *reader.Plot().GetPage(0);
    EXPECT_EQ(page.pageNumber, 7);
    EXPECT_EQ(page.extents, (PlotBox{0, 0, 1000, 500}));
    EXPECT_EQ(page.paper, (PlotBox{-1, -2, 1016, 508}));
    ASSERT_EQ(page.nodeCount, 4) << "a path without words gives its place to the next node";

    const PlotPathNode* const path = AsPath(page.firstNode);
    ASSERT_TRUE(path);
    EXPECT_EQ(path->box, (PlotBox{10, 10, 900, 400}));
    EXPECT_EQ(path->window, PlotBox()) << "what a viewer last looked at hides nothing";
    const PlotPathAttributes& a = *path->attributes;
    EXPECT_EQ(std::tuple(a.fillMode, a.fillType, a.fillSpacing, a.fillAngle, a.lineCap, a.lineJoin, a.miterLimit),
              std::tuple(1, 4, 40.0f, 45.0f, 0x100, 0x1000, 2.5f));
    EXPECT_EQ(
        std::tuple(a.hasLineType, a.lineType, a.patternLength, a.patternUnit, a.pen, a.colour, a.width, a.mergeMode),
        std::tuple(1, -3, 200.0f, 0, 3, 0xFFu, 0.7f, 252));

    const PlotTextNode* const text = AsText(path->next);
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text, "Plan 5");
    // Looks one past the six letters on purpose: a zero has to follow the text.
    EXPECT_EQ(text->text.data()[6], 0);
    EXPECT_EQ(std::tuple(text->font.height, text->font.escapement, text->font.weight, text->font.italic, text->x,
                         text->y, text->characterExtra),
              std::tuple(60, 900, 700, 1, 100, 200, 2));
    EXPECT_STREQ(text->font.faceName, "Arial");

    const PlotImageNode* const image = AsImage(text->next);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->destination, (PlotBox{100, 100, 400, 300}));
    EXPECT_EQ(image->image->mask.size(), 9u);
    // The images were stored with strides of 2 and 5 bytes; both must end up as 3 rows of 4.
    for (const _tagPlotNode* node : {text->next, text->next->next})
        EXPECT_EQ(static_cast<const PlotImageNode*>(node)->image->bits.size(), 12u)
            << "rows of 4 bytes, however they were stored";
}

TEST(InterPlot, AnEmptyPageHasItsSize) {
    StoredPage reader(Page(0, ""));
    ASSERT_TRUE(reader.loaded);
    IntSize size;
    reader.GetLogicalSize(size, 0);
    // The extents of 1000 x 500 with 20 added each way. The paper, 1017 x 510, would give other
    // numbers.
    EXPECT_EQ(size, (IntSize{1020, 520}));
}

TEST(InterPlot, DamagedFilesAreRefused) {
    // Each entry has one fault in an otherwise good file. The cut at 70 takes the last 2 of the
    // page's 72 bytes, and the cut at 123 leaves two of the four letters of the text.
    for (const auto& [name, file] : {std::pair{"nothing", std::string()},
                                     {"no page", Page(0, "").substr(0, 70)},
                                     {"a node too many", Page(2, Path(0, kLine))},
                                     {"unknown kind", Page(1, Head(4) + std::string(500, '\0'))},
                                     {"unknown operation", Page(1, Path(3, kLine))},
                                     {"no such pen", Page(1, Path(0, kLine, -1))},
                                     {"unknown command", Page(1, Path(0, Bytes().Put(1, 9, 4)))},
                                     {"a path without its end", Page(1, Path(0, kLine.substr(0, 12)))},
                                     {"rows too short", Page(1, Image(0, 1))},
                                     {"half a text", Page(1, Text("Plan").substr(0, 123))}}) {
        const StoredPage reader(file);
        EXPECT_FALSE(reader.loaded) << name;
        EXPECT_NE(reader.Failure().find("plan.000"), std::string::npos) << name;
    }
    CInterPlot missing;
    loadParamBlk_t params;
    EXPECT_FALSE(missing.LoadFile("/nowhere/a.000", params));
}

// Cuts a good file at every length and changes each of its bytes in three ways. A refusal is a
// good answer; what does load must get through drawing. The picture itself isn't compared.
TEST(InterPlot, WhateverLoadsCanBeDrawn) {
    // Has all three path operations and an image with a mask, so that changes reach every branch
    // of the reader.
    const std::string good = Page(5, Path(0, kLine) + Path(1, kLine) + Text("Plan") + Image(2, 4, 2) + Path(2, kLine));
    const auto read = [](const std::string& bytes) {
        StoredPage reader(bytes);
        if (!reader.loaded) return;
        const auto bitmap = DeviceBitmap::Create({.width = 50, .height = 25, .bitsPerPixel = 24});
        MDCGDI target;
        target.SelectBitmap(bitmap.Value());
        ASSERT_TRUE(target.PrepareTarget());
        _tagRenderParams render;
        render.window = {0, 0, 1000, 500}, render.pageRect = {0, 0, 50, 25};
        render.bitsPerPixel = 24, render.directColour = true;
        reader.Render(render, target);
    };
    for (size_t i = 0; i < good.size(); ++i) {
        read(good.substr(0, i));
        // Turns over all bits, the highest or the lowest. In the last byte of a number 0x80
        // changes its sign; in the first byte 0x01 changes a count by one.
        for (const int change : {0xFF, 0x80, 0x01}) {
            std::string bad = good;
            bad[i] = static_cast<char>(bad[i] ^ change);
            read(bad);
        }
    }
}

}  // namespace
