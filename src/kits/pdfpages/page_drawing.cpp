#include "kits/pdfpages/page_drawing.h"

#include <Annot.h>
#include <Gfx.h>
#include <Page.h>
#include <Stream.h>

#include <algorithm>
#include <optional>

#include "kits/pdfpages/damage.h"

namespace {

constexpr size_t kLongestContents = size_t{256} << 20;

bool Append(const Object& part, std::string& commands, bool& unchanged) {
    if (!part.isStream()) return false;
    Stream& stream = *part.getStream();
    unchanged = IsUnchanged(stream) && unchanged;
    stream.reset();
    unsigned char bytes[4096];
    for (int count; (count = stream.doGetChars(sizeof bytes, bytes)) > 0;) {
        if (commands.size() > kLongestContents) return false;
        commands.append(reinterpret_cast<const char*>(bytes), static_cast<size_t>(count));
    }
    stream.close();
    commands += '\n';  // words end with their stream
    return true;
}

std::optional<std::string> CommandsOf(Page& page, bool& unchanged) {
    const Object contents = page.getContents();
    std::string commands;
    if (!contents.isArray())
        return Append(contents, commands, unchanged) ? std::optional(std::move(commands)) : std::nullopt;
    for (int i = 0; i < contents.arrayGetLength(); ++i)
        if (!Append(contents.arrayGet(i), commands, unchanged)) return std::nullopt;
    return commands;
}

/// Of all graphics states that the page has a name for.
double LargestInStates(Page& page, const char* key) {
    double largest = 0;
    const Object states = page.getResourceDict() ? page.getResourceDict()->lookup("ExtGState") : Object(objNull);
    for (int i = 0; states.isDict() && i < states.dictGetLength(); ++i)
        if (const Object state = states.dictGetVal(i); state.isDict())
            if (const Object value = state.dictLookup(key); value.isNum()) largest = std::max(largest, value.getNum());
    return largest;
}

/// Slices that show most of the page gain nothing.
bool IsPart(Page& page, const PdfPagesOrder& order) {
    const double all = page.getCropWidth() * page.getCropHeight() * order.dpi * order.dpi / (72 * 72);
    return static_cast<double>(order.width) * order.height < all * 0.7;
}

}  // namespace

PageDrawing::Read PageDrawing::ContentsOf(Page& page) {
    std::lock_guard lock(m_mutex);
    if (m_number == page.getNum()) return {m_contents, m_damage};
    m_contents.reset();
    bool unchanged = true;
    TakeDamage();
    auto commands = CommandsOf(page, unchanged);
    m_damage = TakeDamage();
    if (m_damage.empty() && !unchanged) m_damage = "The bytes of the page don't match their checksum";
    if (commands)
        m_contents = std::make_shared<PageContents>(std::move(*commands), LargestInStates(page, "LW"),
                                                    LargestInStates(page, "ML"));
    m_number = page.getNum();
    return {m_contents, m_damage};
}

std::string PageDrawing::Draw(PDFDoc& document, SliceOutput& output, const PdfPagesOrder& order) {
    const auto isOver = [](void* drawing) { return static_cast<SliceOutput*>(drawing)->HasGreys(); };
    Page* const page = document.getPage(order.page + 1);
    if (!page) return "The page is missing";
    const auto [contents, damage] = ContentsOf(*page);
    TakeDamage();
    if (!contents || !IsPart(*page, order)) {
        document.displayPageSlice(&output, order.page + 1, order.dpi, order.dpi, 0, false, true, false, order.x,
                                  order.y, order.width, order.height, isOver, &output);
        return damage.empty() ? TakeDamage() : damage;
    }
    const std::unique_ptr<Gfx> drawing(page->createGfx(&output, order.dpi, order.dpi, 0, false, true, order.x, order.y,
                                                       order.width, order.height, false, isOver, &output));
    const std::string wanted = contents->For(drawing->getState()->getCTM(), order.width, order.height);
    Object stream(
        static_cast<Stream*>(new MemStream(wanted.data(), 0, static_cast<Goffset>(wanted.size()), Object(objNull))));
    drawing->saveState();
    drawing->display(&stream);
    drawing->restoreState();
    for (Annot* const note : page->getAnnots()->getAnnots()) note->draw(drawing.get(), false);
    output.dump();
    return damage.empty() ? TakeDamage() : damage;
}
