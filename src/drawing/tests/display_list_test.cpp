/*
 * Tests a plot's display list from the outside: nodes hang in a linked list on their page, take
 * memory from a pool of blocks and share stored attributes. Several tests turn on the open path
 * node, which a page hands out again until it is complete and which gives way when another node is
 * added. The rest cover page numbers, image ownership, embedded fonts and the table of line types,
 * which works without a plot.
 */
#include "drawing/plot.h"

#include <gtest/gtest.h>

#include "drawing/line_types.h"

namespace {

constexpr size_t kBlock = _tagNodePool::kBlockSize;

std::vector<int> Kinds(const _tagPlotPage& page) {
    std::vector<int> kinds;
    for (auto* node = page.firstNode; node; node = node->next) kinds.push_back(node->kind);
    return kinds;
}

// Sizes are rounded up to 8, so after Alloc(5) the next free byte is first + 8. A piece larger
// than a block must not become the current block, or the later Alloc(8) would land elsewhere.
TEST(NodePool, LargePiecesLeaveTheCurrentBlockAlone) {
    _tagNodePool pool;
    auto* const first = static_cast<uint8_t*>(pool.Alloc(5));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(first) % 8, 0u);
    const size_t oneBlock = pool.Reserved();
    auto* const large = static_cast<uint8_t*>(pool.Alloc(kBlock + 1));
    std::fill_n(large, kBlock + 1, uint8_t{1});
    EXPECT_EQ(pool.Alloc(8), first + 8);

    _tagNodePool exact;
    exact.Alloc(kBlock);
    EXPECT_EQ(exact.Reserved(), oneBlock);
    // Each piece of 600,000 bytes fits into a block, but two together don't, so exactly two blocks
    // are reserved.
    _tagNodePool two;
    two.Alloc(600'000), two.Alloc(600'000);
    EXPECT_EQ(two.Reserved(), 2 * oneBlock);
}

TEST(DisplayList, AnOpenPathIsGivenAgainUntilItHasAPath) {
    CPlot plot;
    auto& page = plot.AddPage();
    auto& open = page.GetOpenPathNode();
    EXPECT_EQ(&page.GetOpenPathNode(), &open);
    // One figure: the count 1, a move (1) to the point 0, 0 and the end of the figure (4).
    const std::vector<uint32_t> path{1, 1, 0, 0, 4};
    page.SetPath(open, path);
    EXPECT_TRUE(std::ranges::equal(open.Path(), path));
    auto& clip = page.GetOpenPathNode();
    EXPECT_NE(&clip, &open);
    clip.operation = kPlotClip;
    EXPECT_NE(&page.GetOpenPathNode(), &clip) << "a clip without a path ends the clip and is complete";
    EXPECT_EQ(page.nodeCount, 3);
}

TEST(DisplayList, OtherNodesTakeThePlaceOfAnOpenPath) {
    CPlot plot;
    auto& page = plot.AddPage();
    page.GetOpenPathNode();
    EXPECT_EQ(page.AddText("abc").text.data()[3], 0);
    EXPECT_EQ(Kinds(page), (std::vector<int>{2})) << "the only node";
    page.GetOpenPathNode();
    page.AddImage(std::make_shared<_tagPlotImage>(), PlotPlace::Front);
    // A triangle takes the first three corners and leaves the fourth; two are too few and are
    // refused, like the unknown kind 7.
    const PlotVertex corners[4] = {{1, 0, 0}, {2, 9, 0}, {3, 0, 9}, {}};
    ASSERT_TRUE(page.AddShaded(PlotShadedNode::kTriangle, corners));
    EXPECT_EQ(Kinds(page), (std::vector<int>{3, 2, 4}));
    EXPECT_EQ(AsShaded(page.lastNode)->vertexCount, 3u);
    EXPECT_EQ(page.nodeCount, 3);
    EXPECT_FALSE(page.AddShaded(PlotShadedNode::kTriangle, std::span(corners, 2)));
    EXPECT_FALSE(page.AddShaded(7, corners));

    auto& other = plot.AddPage();
    other.GetOpenPathNode();
    other.AddImage(std::make_shared<_tagPlotImage>(), PlotPlace::Front);
    other.AddLineType(*DefaultLineType(3));
    EXPECT_EQ(Kinds(other), (std::vector<int>{3, 5}));
}

TEST(DisplayList, PagesGoWithTheirNumbers) {
    CPlot plot;
    for (int i = 0; i < 4; ++i) plot.AddPage();
    const auto numbers = [&] {
        std::vector<int> result;
        for (int i = 0; auto* page = plot.GetPage(i); ++i) result.push_back(page->pageNumber);
        return result;
    };
    CPlot stranger;
    // A page of another plot changes nothing here. After that page 4 goes, and its number is given
    // to the next page added.
    plot.RemovePage(&stranger.AddPage());
    plot.RemovePage(plot.LastPage());
    EXPECT_EQ(numbers(), (std::vector<int>{1, 2, 3}));
    EXPECT_EQ(plot.AddPage().pageNumber, 4);
}

TEST(DisplayList, EqualAttributesAreStoredOnceAndStayRight) {
    CPlot plot;
    auto& page = plot.AddPage();
    std::vector<const PlotPathNode*> nodes;
    for (int i = 0; i < 3000; ++i) {
        auto& node = page.GetOpenPathNode();
        // Up to i = 29 only the pen varies, so there are three distinct sets, and nodes 0 and 27
        // share one. From 30 on each colour is new, which makes the store grow while earlier
        // pointers must keep their values.
        page.SetAttributes(node, {.pen = i % 3, .colour = static_cast<uint32_t>(i < 30 ? 0 : i)});
        // Even a path of no figures completes the node; without it the next round would get the
        // same node again.
        page.SetPath(node, std::vector<uint32_t>{0});
        nodes.push_back(&node);
    }
    EXPECT_EQ(nodes[0]->attributes, nodes[27]->attributes);
    EXPECT_NE(nodes[0]->attributes, nodes[1]->attributes);
    for (int i = 0; i < 3000; ++i) {
        ASSERT_EQ(nodes[static_cast<size_t>(i)]->attributes->pen, i % 3);
        ASSERT_EQ(nodes[static_cast<size_t>(i)]->attributes->colour, static_cast<uint32_t>(i < 30 ? 0 : i));
    }
    plot.Clear();
    EXPECT_EQ(plot.MemoryUsed(), 0u);
    auto& again = plot.AddPage().GetOpenPathNode();
    plot.LastPage()->SetAttributes(again, {.pen = 1});
    EXPECT_EQ(again.attributes->pen, 1);
}

TEST(DisplayList, ImagesAreSharedBetweenLists) {
    auto image = std::make_shared<_tagPlotImage>();
    {
        CPlot first, second;
        first.AddPage().AddImage(image);
        second.AddPage().AddImage(image);
        // One count is the local pointer's and one is each list's. Removing the pages or
        // destroying the plot must give up that list's share.
        EXPECT_EQ(image.use_count(), 3);
        second.RemoveAllPages();
        EXPECT_EQ(image.use_count(), 2);
    }
    EXPECT_EQ(image.use_count(), 1);
}

TEST(DisplayList, FontNamesTellTheRegularStyle) {
    CPlot plot;
    auto& page = plot.AddPage();
    struct Case {
        const char *face, *style;
        bool regular;
    };
    for (const Case& c : {Case{"Arial", "Bold", false}, {"Arial", "Regular", true}, {"Some ITALIC Face", "", false}}) {
        SCOPED_TRACE(c.face);
        const auto& font = page.AddEmbeddedFont(c.face, c.style, "missing.ttf");
        EXPECT_EQ(font.regular, c.regular);
        EXPECT_FALSE(font.loaded);
    }
}

TEST(LineTypes, ADrawingsOwnTypesLastUntilTheReset) {
    LineTypeTable table;
    EXPECT_EQ(table.Find(3)->segments[0], 70 * 8192);
    EXPECT_EQ(table.Find(-8)->count, 9);
    EXPECT_EQ(table.Find(-8)->adaptive, 1);
    EXPECT_EQ(table.Find(0)->segments[0], 100 * 8192);
    EXPECT_FALSE(table.Find(9));
    table.Set({3, 2, {60, 40}});
    // The count is cut to 20, the huge length is still positive after scaling by 8192, and the
    // negative one becomes 0.
    table.Set({4, 1000, {1e30f, -5, std::numeric_limits<float>::quiet_NaN()}});
    // Type 0 can't be replaced: its count stays 1.
    table.Set({0, 2, {1, 2}});
    EXPECT_EQ(table.Find(3)->segments[1], 40 * 8192);
    EXPECT_EQ(table.Find(4)->count, 20);
    EXPECT_GT(table.Find(4)->segments[0], 0);
    EXPECT_EQ(table.Find(4)->segments[1], 0);
    EXPECT_EQ(table.Find(0)->count, 1);
    table.ResetLineTypes();
    EXPECT_EQ(table.Find(3)->segments[1], 30 * 8192);
}

}  // namespace
