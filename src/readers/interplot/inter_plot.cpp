/*
 * Turns the bytes of a stored display list into the nodes of one page. LoadData empties the plot,
 * adds a page and has ReadInterPlotPage fill it: first the fixed fields of the page, then node
 * after node, where ReadNode takes the common head and picks the reader for the kind. One
 * ByteReader moves through all of it, so fields have to be taken in the order of the file, even
 * those without a use. Records carry no length of their own, and so the first bad one ends the
 * reading.
 */
#include "readers/interplot/inter_plot.h"

#include <cmath>
#include <new>

#include "drawing/targets/bitmap_layout.h"
#include "platform/byte_reader.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

constexpr size_t kHeaderBytes = 32;

// The commas fix the order of the four reads; as arguments of a function call they could run in
// another order.
PlotBox ReadBox(ByteReader& file) {
    PlotBox box;
    box.x1 = file.F32(), box.y1 = file.F32(), box.x2 = file.F32(), box.y2 = file.F32();
    return box;
}

// A sum is finite only if both parts are: infinity and minus infinity give NaN. Two huge values
// whose sum overflows are refused as well.
bool IsFinite(const PlotBox& box) { return std::isfinite(box.x1 + box.x2) && std::isfinite(box.y1 + box.y2); }

/// What every node begins with.
struct NodeHead {
    PlotBox box, window;
    int32_t kind = 0;
};

// Each answers whether the record was whole and can be drawn.

bool ReadPath(ByteReader& file, const NodeHead& head, _tagPlotPage& page) {
    PlotPathAttributes a;
    a.hatchAnchorX = file.F32(), a.hatchAnchorY = file.F32();
    a.fillMode = file.I32(), a.fillType = file.I32(), a.fillSpacing = file.F32(), a.fillAngle = file.F32();
    a.lineCap = file.I32(), a.lineJoin = file.I32(), a.miterLimit = file.F32();
    a.hasLineType = file.I32(), a.lineType = file.I32(), a.patternLength = file.F32(), a.patternUnit = file.I32();
    (void)file.Take(12);
    // Stored without a sign but meant with one: 0xFFFF becomes -1, which the check below refuses.
    a.pen = static_cast<int16_t>(file.U16());
    a.colour = file.U32(), a.width = file.F32();
    a.screenType = file.I32(), a.screenOption1 = file.I32(), a.screenOption2 = file.I32();
    a.mergeFlag = file.I32(), a.mergeMode = file.I32();
    const int32_t operation = file.I32(), length = file.I32();
    // The length counts words of 4 bytes. The product is made in 64 bits, since 0x40000000 words
    // would come to 0 bytes in 32. A negative length means no words.
    const auto bytes = file.Take(length > 0 ? 4 * uint64_t(length) : 0);
    // Must come before the node is touched: the operation is cast to its enum below, and the pen
    // has to be a valid index into a pen set.
    if (!file.Ok() || operation < kPlotStroke || operation > kPlotClip || a.pen < 0 || a.pen >= _tagStructPenSet::kPens)
        return false;
    for (const float value : {a.fillSpacing, a.fillAngle, a.miterLimit, a.patternLength, a.width})
        if (!std::isfinite(value)) return false;
    if (!std::isfinite(a.hatchAnchorX + a.hatchAnchorY))
        a.hatchAnchorX = a.hatchAnchorY = 0;  // not every reader keeps them there

    // A node that got no words is handed out again for the next path, so operation, box, window
    // and attributes are all set anew here.
    PlotPathNode& node = page.GetOpenPathNode();
    node.operation = static_cast<PlotOperation>(operation);
    node.box = head.box;
    node.window = operation == kPlotClip ? head.window : PlotBox();  // for others it is what was last looked at
    page.SetAttributes(node, a);
    if (bytes.empty()) return true;
    ByteReader words(bytes);
    for (uint32_t& word : page.AllocatePath(node, bytes.size() / 4)) word = words.U32();
    // The words can only be checked once they are in the node. If they fail, the node loses its
    // path, so that nothing walks over words without a proper end.
    if (CheckPath(node.Path()) == PathFault::None) return true;
    node.path = nullptr;
    return false;
}

bool ReadText(ByteReader& file, const NodeHead& head, _tagPlotPage& page) {
    PlotFont font;
    // The font lies in the file as it does in memory. It is copied only after Ok(), because a
    // short file doesn't give all of its bytes.
    const auto stored = file.Take(sizeof font);
    (void)file.Take(1 + 4);
    const int32_t characterExtra = file.I32();
    (void)file.Take(4);
    const int32_t x = file.I32(), y = file.I32(), length = file.I32();
    // A length of -1 asks for 4294967295 bytes, which fails for a file that is shorter than that.
    const auto text = file.Take(static_cast<uint32_t>(length));
    if (!file.Ok()) return false;
    std::memcpy(&font, stored.data(), sizeof font);
    // The name may fill its whole field, so its last byte is made the end.
    font.faceName[sizeof font.faceName - 1] = 0;

    PlotTextNode& node = page.AddText({reinterpret_cast<const char*>(text.data()), text.size()});
    node.box = head.box;
    node.font = font;
    node.characterExtra = characterExtra;
    node.x = x, node.y = y;
    return true;
}

std::vector<uint32_t> ReadWords(ByteReader& file, int32_t count) {
    const auto bytes = file.Take(4 * uint64_t{static_cast<uint32_t>(std::max(count, 0))});
    // Sized by the bytes that were there and not by the count, so a wrong count doesn't reserve
    // memory. Callers learn of the failure from Ok().
    std::vector<uint32_t> words(bytes.size() / 4);
    ByteReader from(bytes);
    for (uint32_t& word : words) word = from.U32();
    return words;
}

bool ReadImage(ByteReader& file, const NodeHead& head, _tagPlotPage& page) {
    (void)file.Take(2);
    const PlotBox destination = ReadBox(file);
    const int32_t rasterOperation = file.I32(), opaque = file.I32();
    (void)file.Take(4);
    auto image = std::make_shared<_tagPlotImage>();
    image->width = file.I32(), image->height = file.I32(), image->bitsPerPixel = file.I32();
    for (int32_t& value : image->rasterState) value = file.I32();
    const int32_t colours = file.I32();
    // One entry is stored even when there are no colours. With 0 colours 4 bytes are read, and the
    // resize then leaves an empty palette.
    image->palette = ReadWords(file, std::max(colours, 1));
    image->palette.resize(
        static_cast<size_t>(std::clamp<int32_t>(colours, 0, static_cast<int32_t>(image->palette.size()))));
    const int32_t stride = file.I32();
    const bool known =
        image->bitsPerPixel == 1 || image->bitsPerPixel == 4 || image->bitsPerPixel == 8 || image->bitsPerPixel == 24;
    if (!file.Ok() || !known || image->width < 0 || image->height < 0 || !IsFinite(destination)) return false;

    if (stride >= 1 && image->height > 0) {
        // Compared in bits to need no rounding: 12 pixels of 1 bit don't fit a stride of 1 (8
        // bits) but do fit 2 (16 bits).
        if (int64_t{stride} * 8 < int64_t{image->width} * image->bitsPerPixel) return false;
        const auto bits = file.Take(uint64_t(stride) * static_cast<uint32_t>(image->height));
        if (!file.Ok()) return false;
        // Rows change from the stored stride to the padded one. For 12 pixels of 1 bit that is 4
        // bytes: of a stored 5 the last is dropped, and a stored 2 are followed by two zeros from
        // the resize.
        const size_t padded = BitmapRowBytes(image->width, image->bitsPerPixel, true),
                     from = static_cast<size_t>(stride);
        image->stride = static_cast<int32_t>(padded);
        image->bits.resize(padded * static_cast<size_t>(image->height));
        for (size_t y = 0; y < static_cast<size_t>(image->height); ++y)
            std::copy_n(bits.begin() + static_cast<ptrdiff_t>(y * from), std::min(padded, from),
                        image->bits.begin() + static_cast<ptrdiff_t>(y * padded));
    }
    // Read only to get past them to the mask; the rows were already found by their stride.
    ReadWords(file, file.I32());  // where the rows begin
    image->maskRows = file.I32();
    if (image->maskRows >= 1 && image->MaskStride() >= 1) {
        const auto mask = file.Take(uint64_t(image->maskRows) * static_cast<uint32_t>(image->MaskStride()));
        image->mask.assign(mask.begin(), mask.end());
    }
    if (!file.Ok()) return false;

    PlotImageNode& node = page.AddImage(std::move(image));
    node.box = head.box;
    node.destination = destination;
    node.rasterOperation = rasterOperation;
    node.opaque = opaque;
    return true;
}

bool ReadNode(ByteReader& file, _tagPlotPage& page) {
    NodeHead head;
    head.box = ReadBox(file), head.window = ReadBox(file), head.kind = file.I32();
    if (!file.Ok() || !IsFinite(head.box)) return false;
    switch (head.kind) {
        case kNodePath: return ReadPath(file, head, page);
        case kNodeText: return ReadText(file, head, page);
        case kNodeImage: return ReadImage(file, head, page);
        default: return false;
    }
}

}  // namespace

Status ReadInterPlotPage(_tagPlotPage& page, std::string_view data, const std::string& name) {
    ByteReader file({reinterpret_cast<const uint8_t*>(data.data()), data.size()});
    (void)file.Take(kHeaderBytes);
    const PlotBox extents = ReadBox(file);
    const int32_t number = file.I32(), nodes = file.I32();
    const PlotBox paper = ReadBox(file);
    if (!file.Ok() || nodes < 0 || !IsFinite(extents) || !IsFinite(paper))
        return Error{name + ": the beginning of the file is damaged."};
    page.extents = extents;
    page.pageNumber = number;
    page.paper = paper;
    // The count is not used to reserve anything. If it is too high, the reading fails at the first
    // element that isn't there; bytes after the last element are ignored.
    for (int32_t i = 0; i < nodes; ++i)
        if (!ReadNode(file, page)) return Error{name + Format(": element %d of %d is damaged.", i + 1, nodes)};
    return {};
}

// If the file can't be read, the plot that was loaded before stays, since only LoadData clears it.
bool CInterPlot::LoadFile(const std::string& path, loadParamBlk_t& params) {
    const auto file = ReadWholeFile(path);
    if (file) return LoadData(file.Value(), path, params);
    m_failure = file.Failure().text;
    return false;
}

bool CInterPlot::LoadData(std::string_view data, const std::string& name, loadParamBlk_t& params) {
    m_plot.Clear();
    m_failure.clear();
    try {
        const Status read = ReadInterPlotPage(m_plot.AddPage(), data, name);
        if (!read) m_failure = read.Failure().text;
        else params.pages = 1;
    } catch (const std::bad_alloc&) {
        m_failure = name + ": the drawing needs more memory than there is.";
    }
    // The message doubles as the result, which is why it is cleared before reading. After a
    // failure the page remains in the plot with what was read, and params.pages is left alone.
    return m_failure.empty();
}
