#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/geometry.h"
#include "drawing/line_types.h"
#include "drawing/path.h"
#include "platform/drawing_memory.h"
#include "platform/gdi/font.h"

// The display list: a drawing in memory, as pages of nodes in drawing order. Nodes, paths and texts lie in 1 MiB blocks
// that are given back together. Readers append; afterwards everybody only reads. Memory running out throws
// std::bad_alloc, which a reader's LoadFile catches.

class CPlot;

/// Hands out memory piece by piece from large blocks; all of it is freed at once.
class _tagNodePool {
public:
    static constexpr size_t kBlockSize = size_t{1} << 20;
    /// Large drawings get such blocks: the system hands these out in large pages, several times as fast.
    static constexpr size_t kLargeBlockSize = 16 * kBlockSize;

    _tagNodePool() = default;
    ~_tagNodePool() { FreeBlocks(); }
    _tagNodePool(const _tagNodePool&) = delete;
    _tagNodePool& operator=(const _tagNodePool&) = delete;

    /// Aligned to 8 bytes, not initialised. More than a block's size gets a block of its own.
    void* Alloc(size_t count) {
        count = (count + 7) & ~size_t{7};
        if (count > m_left) return AllocFromNewBlock(count);
        void* const piece = m_cursor;
        m_cursor += count;
        m_left -= count;
        return piece;
    }
    void FreeBlocks();
    /// Bytes taken from the system.
    size_t Reserved() const { return m_reserved; }
    /// For what lies beside the blocks and lives as long; throws std::bad_alloc as Alloc does.
    void Count(size_t bytes) { m_share.Take(bytes); }

private:
    void* AllocFromNewBlock(size_t count);
    struct Block {
        Block* previous;
        size_t mapped;  // its size when it came straight from the system, else 0
        alignas(8) uint8_t payload[8];
    };
    /// Room for so many bytes.
    uint8_t* AddBlock(size_t size);
    Block* m_newest = nullptr;
    uint8_t* m_cursor = nullptr;
    size_t m_left = 0;  // of the current block
    size_t m_reserved = 0;
    DrawingMemory m_share;
};

enum PlotNodeKind : uint8_t { kNodePath = 1, kNodeText = 2, kNodeImage = 3, kNodeShaded = 4, kNodeLineType = 5 };
enum PlotOperation : uint8_t { kPlotStroke = 0, kPlotFill = 1, kPlotClip = 2 };

/// What all nodes have. The kind says which of the records below it is.
struct _tagPlotNode {
    _tagPlotNode* next = nullptr;
    PlotBox box = PlotBox::Empty();
    /// Where a path or a text shows; everywhere without width or height. For a clip path the part of the page that it
    /// can let through.
    PlotBox window;
    const PlotNodeKind kind;

protected:
    explicit _tagPlotNode(PlotNodeKind nodeKind) : kind(nodeKind) {}
};

/// Coloured dots of the drawing's own that a fill repeats over its area.
struct PlotFillPattern {
    static constexpr int kDotsPerInch = 300;
    struct Ink {
        int32_t pen = 0;
        uint32_t colour = 0;  // 0x00BBGGRR
        bool operator==(const Ink&) const = default;
    };
    int32_t width = 0, height = 0;
    std::vector<uint8_t> dots;  // rows from the top, as they lie on the page: the ink's place from 1, or 0 for none
    std::vector<Ink> inks;
    bool opaque = false;  // hides what lies beneath its gaps
    bool operator==(const PlotFillPattern&) const = default;
};

/// How a path is drawn, in the drawing's own terms. Equal records of a display list are stored once, so renderers may
/// compare their addresses to see that nothing changed.
struct PlotPathAttributes {
    float hatchAnchorX = 0, hatchAnchorY = 0;
    int32_t fillMode = 0;        // 0 even-odd, 1 non-zero winding
    int32_t fillType = 0;        // 3 parallel and 4 crossed hatching, 10 shading, 22 user pattern, else solid
    float fillSpacing = 0;       // plot units; for shading the percentage
    float fillAngle = 0;         // degrees
    int32_t lineCap = 0x200;     // as MarkerLineEnd
    int32_t lineJoin = 0x2000;   // as MarkerLineJoin
    float miterLimit = 5.0f;
    int32_t hasLineType = 0;     // 0 = solid
    int32_t lineType = 0;        // -8 to 8
    float patternLength = 0;
    int32_t patternUnit = 0;     // 0 plot units, else millimetres
    int32_t pen = 0;             // 0 to 255
    uint32_t colour = 0;         // 0x00BBGGRR
    float width = 0;             // millimetres
    int32_t screenType = 0, screenOption1 = 0, screenOption2 = 0;  // screened vectors
    int32_t mergeFlag = 0;
    int32_t mergeMode = 252;     // 1 to 16 binary, 90 to 252 ternary raster operations
    /// As CPlot::AddFillPattern gave it, or 0; lies with its corner at the anchor. Who draws no patterns goes by the
    /// fill type.
    int32_t pattern = 0;

    /// Bit for bit.
    bool operator==(const PlotPathAttributes& other) const { return std::memcmp(this, &other, sizeof *this) == 0; }
};

struct PlotPathNode : _tagPlotNode {
    PlotPathNode();
    PlotOperation operation = kPlotStroke;
    uint32_t pathLength = 0;  // words
    /// Null while the node is open; on a clip node it then ends the clip.
    uint32_t* path = nullptr;
    /// Never null; changed as a whole by CPlot::ShareAttributes.
    const PlotPathAttributes* attributes;
    MDCPath Path() const { return {path, pathLength}; }
};

/// The font of a text: positive heights are cells, negative ones ems, in plot units; angles in tenths of a degree,
/// counter-clockwise. The layout is that of stored fonts; the face name is in the stored code page.
struct PlotFont {
    int32_t height = 0, width = 0, escapement = 0, orientation = 0, weight = 0;
    uint8_t italic = 0, underline = 0, strikeOut = 0, charSet = 0;
    uint8_t outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
    char faceName[32] = {};
};
static_assert(sizeof(PlotFont) == 60);
/// For the text engine.
LogFont ToLogFont(const PlotFont& font);

struct PlotTextNode : _tagPlotNode {
    static constexpr uint8_t kWide = 99;

    PlotTextNode() : _tagPlotNode(kNodeText) {}
    uint8_t wide = 0;            // kWide = UTF-16LE, else bytes in the code page of the font's character set
    int32_t pen = 0;
    std::string_view text;       // followed by a zero of its width
    PlotFont font;
    int32_t characterExtra = 0;
    int32_t x = 0, y = 0;        // left end of the baseline, plot units
    uint32_t colour = 0;
    std::u16string Characters() const;
};

/// The pixels of an image, bottom row first.
struct _tagPlotImage {
    int32_t width = 0, height = 0;
    int32_t bitsPerPixel = 0;    // 1, 4, 8, 24 (blue, green, red)
    int32_t stride = 0;          // bytes per row
    std::vector<uint8_t> bits;
    std::vector<uint32_t> palette;  // blue in the low byte, then green, red
    std::array<int32_t, 8> rasterState{};
    int32_t maskRows = 0;        // of MaskStride() bytes
    std::vector<uint8_t> mask;
    int32_t MaskStride() const { return rasterState[6]; }
};

struct PlotImageNode : _tagPlotNode {
    PlotImageNode() : _tagPlotNode(kNodeImage) {}
    PlotBox destination;         // two opposite corners, in any order
    int32_t rasterOperation = 252;
    int32_t opaque = 1;          // 0 = white pixels are transparent
    _tagPlotImage* image = nullptr;  // held by the page
};

struct PlotVertex {
    uint32_t colour = 0;         // 0x00BBGGRR
    float x = 0, y = 0;
};

struct PlotShadedNode : _tagPlotNode {
    static constexpr int32_t kTriangle = 3, kLineStrip = 4;

    PlotShadedNode() : _tagPlotNode(kNodeShaded) {}
    int32_t pen = 0;
    int32_t shape = kTriangle;
    uint32_t vertexCount = 0;    // 3 for a triangle
    PlotVertex* vertices = nullptr;
    std::span<const PlotVertex> Vertices() const { return {vertices, vertexCount}; }
};

struct PlotLineTypeNode : _tagPlotNode {
    PlotLineTypeNode() : _tagPlotNode(kNodeLineType) {}
    LineTypeDefinition definition;
};

// The record that the node's kind names; null for another kind.
template <class Node, PlotNodeKind Kind>
Node* PlotNodeCast(_tagPlotNode* node) {
    return node && node->kind == Kind ? static_cast<Node*>(node) : nullptr;
}
inline PlotPathNode* AsPath(_tagPlotNode* node) { return PlotNodeCast<PlotPathNode, kNodePath>(node); }
inline PlotTextNode* AsText(_tagPlotNode* node) { return PlotNodeCast<PlotTextNode, kNodeText>(node); }
inline PlotImageNode* AsImage(_tagPlotNode* node) { return PlotNodeCast<PlotImageNode, kNodeImage>(node); }
inline PlotShadedNode* AsShaded(_tagPlotNode* node) { return PlotNodeCast<PlotShadedNode, kNodeShaded>(node); }
inline PlotLineTypeNode* AsLineType(_tagPlotNode* node) { return PlotNodeCast<PlotLineTypeNode, kNodeLineType>(node); }

/// A font that travels with the drawing.
struct PlotEmbeddedFont {
    std::string faceName, styleName;  // lower case, at most 259 bytes
    std::string fontFile;
    bool regular = true;                        // neither bold nor italic by its names
    std::shared_ptr<const PrivateFont> loaded;  // null when the file is no usable font
};

enum class PlotPlace { End, Front };

/// A page and its nodes: for (auto* node = page->firstNode; node; node = node->next).
/// A path node at the end that has no path yet, and isn't a clip, is open: GetOpenPathNode gives it again, and a node
/// of another kind that is added at the end takes its place; references to it end then.
struct _tagPlotPage {
    explicit _tagPlotPage(CPlot& plot) : owner(plot) {}
    _tagPlotPage(const _tagPlotPage&) = delete;
    _tagPlotPage& operator=(const _tagPlotPage&) = delete;

    CPlot& owner;
    _tagPlotNode* firstNode = nullptr;
    _tagPlotNode* lastNode = nullptr;
    int nodeCount = 0;
    int pageNumber = 0;                     // from 1, as it was appended
    PlotBox paper;                          // of the sheet that the drawing asks for; all 0: it asks for none
    PlotBox extents = PlotBox::Empty();     // of what is drawn; widened by the reader
    std::vector<PlotEmbeddedFont> embeddedFonts;

    /// Anything that could leave a mark.
    bool HasContent() const;

    PlotPathNode& GetOpenPathNode();
    /// Zeros end the text in the display list; for a wide text the bytes are UTF-16LE.
    PlotTextNode& AddText(std::string_view text, bool wide = false);
    /// The image may be shared with other display lists. At the front it lies beneath everything else.
    PlotImageNode& AddImage(std::shared_ptr<_tagPlotImage> image, PlotPlace place = PlotPlace::End);
    /// Null for an unknown shape and for too few vertices; a triangle takes the first three.
    PlotShadedNode* AddShaded(int32_t shape, std::span<const PlotVertex> vertices);
    PlotLineTypeNode& AddLineType(const LineTypeDefinition& definition);

    /// Gives the node a copy of the words; it can be changed in place until the page is rendered.
    std::span<uint32_t> SetPath(PlotPathNode& node, MDCPath words);
    /// The same with words still to be written.
    std::span<uint32_t> AllocatePath(PlotPathNode& node, size_t words);
    void SetAttributes(PlotPathNode& node, const PlotPathAttributes& attributes);

    /// Texts of this page find it under its face name.
    PlotEmbeddedFont& AddEmbeddedFont(std::string_view faceName, std::string_view styleName,
                                      const std::string& fontFile);
    /// Those of that face name, the last one first.
    std::vector<std::shared_ptr<const PrivateFont>> OwnFonts(std::string faceName) const;
    /// The font of a text of this page.
    LogFont FontOf(const PlotTextNode& text) const;

private:
    PlotPathNode* OpenNode() const;
    void Append(_tagPlotNode& node);
    _tagPlotNode* m_beforeLast = nullptr;
    std::vector<std::shared_ptr<_tagPlotImage>> m_images;
};

/// The drawing that a reader builds and the renderers and writers go through.
class CPlot {
public:
    CPlot() = default;
    CPlot(const CPlot&) = delete;
    CPlot& operator=(const CPlot&) = delete;

    /// 0 new, 1 interpreter ready, 2 HP-GL/2 or PJL, 3 RTL or PCL, 5 CalComp.
    int status = 0;

    int PageCount() const { return static_cast<int>(m_pages.size()); }
    _tagPlotPage& AddPage();
    /// Null when there is no such page.
    _tagPlotPage* GetPage(int index) const;
    /// Null for a drawing without pages.
    _tagPlotPage* LastPage() const { return GetPage(PageCount() - 1); }
    /// Anything that could leave a mark on one of the pages.
    bool HasContent() const;
    void RemovePage(const _tagPlotPage* page);
    /// The memory of the nodes is kept until Clear.
    void RemoveAllPages() { m_pages.clear(); }
    void Clear();

    _tagNodePool& Pool() { return m_pool; }
    /// The one stored record that is equal to this one; lives as long as the display list.
    const PlotPathAttributes* ShareAttributes(const PlotPathAttributes& attributes);
    /// Its number, from 1. Patterns live as long as the display list.
    int AddFillPattern(PlotFillPattern pattern);
    /// Null for 0.
    const PlotFillPattern* FillPattern(int number) const {
        return number > 0 ? &m_patterns[static_cast<size_t>(number) - 1] : nullptr;
    }
    /// Bytes taken for nodes, paths and texts; images lie beside them.
    size_t MemoryUsed() const { return m_pool.Reserved(); }

private:
    _tagNodePool m_pool;
    std::vector<std::unique_ptr<_tagPlotPage>> m_pages;
    std::deque<PlotFillPattern> m_patterns;
    const PlotPathAttributes* m_lastShared = nullptr;
    std::array<const PlotPathAttributes*, 256> m_shared{};  // by hash; the newest of each
};
