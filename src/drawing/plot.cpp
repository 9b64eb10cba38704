/*
 * Builds and keeps the display list: readers append nodes to pages, and nodes, path words, texts
 * and shared attribute records come from one pool owned by CPlot. The pool runs no destructors, so
 * whatever needs one, such as images, embedded fonts and fill patterns, is held by the page or the
 * CPlot, and nodes refer to it by pointer or number. A page adds nodes at its end through Append,
 * which also replaces a path node still open there. Pointers into the pool end with Clear, which
 * resets pages, patterns and the attribute cache together.
 */
#include "drawing/plot.h"

#include <algorithm>
#include <limits>
#include <new>
#include <type_traits>

#include "platform/memory.h"
#include "platform/text.h"

// A path is most of a large drawing: its node fills one cache line.
static_assert(sizeof(PlotPathNode) == 64);

namespace {

// New path nodes point here until SetAttributes is called. ShareAttributes hands out records from
// the pool instead, so an equal one from there has another address.
constexpr PlotPathAttributes kDefaultAttributes;

template <class Node>
Node& NewNode(CPlot& plot) {
    static_assert(std::is_trivially_destructible_v<Node>, "the pool destroys nothing");
    return *new (plot.Pool().Alloc(sizeof(Node))) Node;
}

size_t HashOf(const PlotPathAttributes& attributes) {
    uint32_t words[sizeof attributes / 4];
    static_assert(sizeof words == sizeof attributes);
    std::memcpy(words, &attributes, sizeof words);
    uint64_t hash = 0;
    // Multiplying carries differences upwards only, while the slot is taken from the low bits; the
    // shift brings the high half back down.
    for (const uint32_t word : words) hash = (hash ^ word) * 0x9E3779B97F4A7C15u, hash ^= hash >> 32;
    return hash;
}

}  // namespace

std::u16string PlotTextNode::Characters() const {
    if (wide != kWide) return DecodeFontText(text, font.charSet);
    std::u16string characters(text.size() / 2, u'\0');
    // Copied because the bytes needn't be aligned for char16_t. An odd last byte is dropped: 5
    // bytes give 2 characters.
    std::memcpy(characters.data(), text.data(), characters.size() * 2);
    return characters;
}

uint8_t* _tagNodePool::AddBlock(size_t size) {
    if (size > std::numeric_limits<size_t>::max() / 2) throw std::bad_alloc();
    const size_t bytes = offsetof(Block, payload) + size;
    // Counted before the memory is asked for, so a refusal leaves the chain of blocks as it was.
    m_share.Take(bytes);
    const bool large = bytes >= kLargeBlockSize;
    void* const memory = large ? MapLargePages(bytes) : ::operator new(bytes);
    if (!memory) throw std::bad_alloc();
    m_newest = new (memory) Block{m_newest, large ? bytes : 0, {}};
    m_reserved += bytes;
    return m_newest->payload;
}

void* _tagNodePool::AllocFromNewBlock(size_t count) {
    if (count > kBlockSize) return AddBlock(count);  // the current block goes on serving small pieces
    // With small pieces alone, 16 blocks of 1 MiB plus their headers bring the total past 16 MiB,
    // so the 17th is large. Taking off the header makes it exactly kLargeBlockSize, which AddBlock
    // maps in large pages.
    const size_t size = m_reserved < kLargeBlockSize ? kBlockSize : kLargeBlockSize - offsetof(Block, payload);
    m_cursor = AddBlock(size) + count;
    m_left = size - count;
    return m_cursor - count;
}

void _tagNodePool::FreeBlocks() {
    while (m_newest) {
        Block* const block = m_newest;
        // The link lies inside the block, so it is read before the block goes.
        m_newest = block->previous;
        if (block->mapped) UnmapLargePages(block, block->mapped);
        else ::operator delete(block);
    }
    m_cursor = nullptr;
    m_left = 0;
    m_reserved = 0;
    m_share.GiveBack();
}

PlotPathNode::PlotPathNode() : _tagPlotNode(kNodePath), attributes(&kDefaultAttributes) {}

LogFont ToLogFont(const PlotFont& font) {
    LogFont result;
    result.height = font.height;
    result.width = font.width;
    result.escapement = font.escapement;
    result.orientation = font.orientation;
    result.weight = font.weight;
    result.italic = font.italic != 0;
    result.underline = font.underline != 0;
    result.strikeOut = font.strikeOut != 0;
    result.charSet = font.charSet;
    result.outPrecision = font.outPrecision;
    result.clipPrecision = font.clipPrecision;
    result.quality = font.quality;
    result.pitchAndFamily = font.pitchAndFamily;
    result.faceName = ReadField(font.faceName);
    return result;
}

bool _tagPlotPage::HasContent() const {
    for (const _tagPlotNode* node = firstNode; node; node = node->next)
        if (node->kind != kNodeLineType) return true;
    return false;
}

bool CPlot::HasContent() const {
    return std::ranges::any_of(m_pages, [](const auto& page) { return page->HasContent(); });
}

PlotPathNode* _tagPlotPage::OpenNode() const {
    PlotPathNode* const last = AsPath(lastNode);
    // A clip without a path is complete, as it ends the clip. Setting zero words leaves any other
    // path node open.
    return last && !last->path && last->operation != kPlotClip ? last : nullptr;
}

void _tagPlotPage::Append(_tagPlotNode& node) {
    // The new node takes the open one's place, so m_beforeLast and nodeCount stay as they are. The
    // replaced node's memory remains in the pool.
    if (OpenNode()) {
        (m_beforeLast ? m_beforeLast->next : firstNode) = &node;
        lastNode = &node;
        return;
    }
    (lastNode ? lastNode->next : firstNode) = &node;
    m_beforeLast = lastNode;
    lastNode = &node;
    ++nodeCount;
}

PlotPathNode& _tagPlotPage::GetOpenPathNode() {
    if (PlotPathNode* const open = OpenNode()) return *open;
    auto& node = NewNode<PlotPathNode>(owner);
    Append(node);
    return node;
}

PlotTextNode& _tagPlotPage::AddText(std::string_view text, bool wide) {
    auto& node = NewNode<PlotTextNode>(owner);
    char* const copy = static_cast<char*>(owner.Pool().Alloc(text.size() + 2));
    std::copy(text.begin(), text.end(), copy);
    // Two zeros end a narrow and a wide text alike; the view's length leaves them out.
    copy[text.size()] = copy[text.size() + 1] = 0;
    node.text = {copy, text.size()};
    node.wide = wide ? PlotTextNode::kWide : 0;
    Append(node);
    return node;
}

PlotImageNode& _tagPlotPage::AddImage(std::shared_ptr<_tagPlotImage> image, PlotPlace place) {
    if (image) owner.Pool().Count(image->bits.size());
    auto& node = NewNode<PlotImageNode>(owner);
    node.image = image.get();
    // The page's reference keeps the image alive, since the node has a bare pointer. A null image
    // is stored as well, so the node's pointer may be null.
    m_images.push_back(std::move(image));
    if (place == PlotPlace::End || !firstNode) {
        Append(node);
        return node;
    }
    node.next = firstNode;
    // A lone node now has a predecessor. Without this, replacing it while open would overwrite
    // firstNode and lose the image.
    if (firstNode == lastNode) m_beforeLast = &node;
    firstNode = &node;
    ++nodeCount;
    return node;
}

PlotShadedNode* _tagPlotPage::AddShaded(int32_t shape, std::span<const PlotVertex> vertices) {
    // Refused shapes return before anything is appended, so an open path node survives. A triangle
    // given 5 vertices keeps 3; one given 2 is refused.
    if (shape == PlotShadedNode::kTriangle && vertices.size() >= 3)
        vertices = vertices.first(3);
    else if (shape != PlotShadedNode::kLineStrip || vertices.size() < 2 ||
             vertices.size() > std::numeric_limits<uint32_t>::max())
        return nullptr;
    auto& node = NewNode<PlotShadedNode>(owner);
    node.shape = shape;
    node.vertexCount = static_cast<uint32_t>(vertices.size());
    node.vertices = static_cast<PlotVertex*>(owner.Pool().Alloc(vertices.size_bytes()));
    std::uninitialized_copy(vertices.begin(), vertices.end(), node.vertices);
    Append(node);
    return &node;
}

PlotLineTypeNode& _tagPlotPage::AddLineType(const LineTypeDefinition& definition) {
    auto& node = NewNode<PlotLineTypeNode>(owner);
    node.definition = definition;
    Append(node);
    return node;
}

std::span<uint32_t> _tagPlotPage::AllocatePath(PlotPathNode& node, size_t words) {
    // The length must fit the 32 bits of pathLength. The words start out uninitialised, and an
    // earlier path of the node stays in the pool.
    if (words > std::numeric_limits<uint32_t>::max()) throw std::bad_alloc();
    node.path = words ? static_cast<uint32_t*>(owner.Pool().Alloc(4 * words)) : nullptr;
    node.pathLength = static_cast<uint32_t>(words);
    return {node.path, words};
}

std::span<uint32_t> _tagPlotPage::SetPath(PlotPathNode& node, MDCPath words) {
    const auto path = AllocatePath(node, words.size());
    std::ranges::copy(words, path.begin());
    return path;
}

void _tagPlotPage::SetAttributes(PlotPathNode& node, const PlotPathAttributes& attributes) {
    node.attributes = owner.ShareAttributes(attributes);
}

PlotEmbeddedFont& _tagPlotPage::AddEmbeddedFont(std::string_view faceName, std::string_view styleName,
                                                const std::string& fontFile) {
    PlotEmbeddedFont font;
    font.faceName = CutText(FoldCase(faceName), 259);
    font.styleName = CutText(FoldCase(styleName), 259);
    font.fontFile = fontFile;
    for (const std::string* name : {&font.faceName, &font.styleName})
        for (const char* word : {"bold", "italic"})
            if (name->find(word) != std::string::npos) font.regular = false;
    // A font that fails to load still gets its entry, but OwnFonts passes over it. The returned
    // reference holds until the next font is added, which may move the vector.
    if (auto loaded = PrivateFont::Load(fontFile, std::string(faceName))) font.loaded = std::move(loaded.Value());
    return embeddedFonts.emplace_back(std::move(font));
}

std::vector<std::shared_ptr<const PrivateFont>> _tagPlotPage::OwnFonts(std::string faceName) const {
    std::vector<std::shared_ptr<const PrivateFont>> found;
    if (embeddedFonts.empty()) return found;
    if (faceName.starts_with('@')) faceName.erase(0, 1);  // the vertical variant
    for (auto font = embeddedFonts.rbegin(); font != embeddedFonts.rend(); ++font)
        if (font->loaded && font->faceName == FoldCase(faceName)) found.push_back(font->loaded);
    return found;
}

LogFont _tagPlotPage::FontOf(const PlotTextNode& text) const {
    LogFont font = ToLogFont(text.font);
    font.own = OwnFonts(font.faceName);
    return font;
}

_tagPlotPage& CPlot::AddPage() {
    // Pages are allocated singly, so references to them survive growth of the vector. The first
    // gets number 1 but has index 0 in GetPage.
    auto& page = *m_pages.emplace_back(std::make_unique<_tagPlotPage>(*this));
    page.pageNumber = PageCount();
    return page;
}

_tagPlotPage* CPlot::GetPage(int index) const {
    return index >= 0 && index < PageCount() ? m_pages[static_cast<size_t>(index)].get() : nullptr;
}

void CPlot::RemovePage(const _tagPlotPage* page) {
    std::erase_if(m_pages, [page](const auto& own) { return own.get() == page; });
}

void CPlot::Clear() {
    m_pages.clear();
    m_patterns.clear();
    // These point into the pool and must be cleared with it, or ShareAttributes would compare
    // against freed memory.
    m_lastShared = nullptr;
    m_shared.fill(nullptr);
    m_pool.FreeBlocks();
}

int CPlot::AddFillPattern(PlotFillPattern pattern) {
    constexpr size_t kRecent = 64;  // a drawing goes back and forth between a few
    // With 100 patterns, numbers 100 down to 37 are compared. An equal but older one is stored
    // again under a new number.
    for (size_t number = m_patterns.size(), last = number > kRecent ? number - kRecent : 0; number > last; --number)
        if (m_patterns[number - 1] == pattern) return static_cast<int>(number);
    m_pool.Count(pattern.dots.size());
    m_patterns.push_back(std::move(pattern));
    return static_cast<int>(m_patterns.size());
}

const PlotPathAttributes* CPlot::ShareAttributes(const PlotPathAttributes& attributes) {
    if (m_lastShared && *m_lastShared == attributes) return m_lastShared;
    // Each slot keeps the newest record with its hash. A different one is displaced, but its
    // memory stays in the pool, so nodes pointing to it remain valid.
    const PlotPathAttributes*& slot = m_shared[HashOf(attributes) % m_shared.size()];
    if (!slot || !(*slot == attributes))
        slot = new (m_pool.Alloc(sizeof attributes)) PlotPathAttributes(attributes);
    return m_lastShared = slot;
}
