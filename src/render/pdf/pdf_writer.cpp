/*
 * Builds a PDF out of numbered objects that refer to each other by number. WriteHeader must come
 * after Open and before the pages: it fixes the number of pages, from which the numbers of the
 * page, content and outline objects follow, so a page can name objects that are written later.
 * WritePage then adds one page in order and takes the numbers above these for its triangles,
 * images, blend states and palettes. WriteXrefAndTrailer brings the page lists in line with the
 * pages written and finishes the file; Close lets go of it.
 */
#include "render/pdf/pdf_writer.h"

#include <cmath>
#include <utility>

#include "platform/text.h"
#include "render/pdf/pdf_page.h"

namespace {

constexpr const char* kDefaultProducer = "Created with Dravik";
constexpr const char* kBlendModes[] = {"Normal", "Darken", "Lighten"};
constexpr int kStates = 3;

// Leaves the dictionary open: callers append their own entries and the closing brackets.
std::string Title(const std::string& text) { return "<</Title (" + EscapePdfString(text) + ")\r"; }

/// A mesh of one triangle; its points are 16-bit shares of their box.
void WriteShading(PdfObjects& objects, int number, const std::array<PlotVertex, 3>& triangle, const PdfScale& scale,
                  bool grey) {
    const auto isGrey = [](const PlotVertex& v) {
        return RedOf(v.colour) == GreenOf(v.colour) && GreenOf(v.colour) == BlueOf(v.colour);
    };
    // A triangle without colour goes out in grey even on a colour page, with one byte for a
    // corner's colour instead of three.
    grey = grey || std::ranges::all_of(triangle, isGrey);
    double x1 = 1e300, y1 = 1e300, x2 = -1e300, y2 = -1e300;
    for (const PlotVertex& v : triangle) {
        x1 = std::min(x1, scale.X(v.x)), x2 = std::max(x2, scale.X(v.x));
        y1 = std::min(y1, scale.Y(v.y)), y2 = std::max(y2, scale.Y(v.y));
    }
    constexpr double kLeast = 0.1;  // it may be a point
    // Without this a triangle whose corners share one x or one y would make put divide by zero.
    x2 += kLeast, y2 += kLeast;
    std::vector<uint8_t> bytes;
    const auto put = [&](double value, double from, double to) {
        // The high byte goes first. With a box from 10 to 20.1, the value 20 gives 10 / 10.1 *
        // 65535, rounded 64886, stored as 253 and 118; the Decode entry below turns it back into
        // points.
        const long share = std::lround((value - from) / (to - from) * 65535);
        bytes.push_back(static_cast<uint8_t>(share >> 8));
        bytes.push_back(static_cast<uint8_t>(share));
    };
    for (const PlotVertex& v : triangle) {
        // Flag 0 starts a new triangle; the two corners after the first must carry a flag as well,
        // though readers don't look at it.
        bytes.push_back(0);
        put(scale.X(v.x), x1, x2);
        put(scale.Y(v.y), y1, y2);
        const uint8_t red = RedOf(v.colour), green = GreenOf(v.colour), blue = BlueOf(v.colour);
        // The weights add up to 100, so equal parts keep their value; pure red, 255, becomes 7650
        // / 100 = 76.
        if (grey) bytes.push_back(static_cast<uint8_t>((30 * red + 59 * green + 11 * blue) / 100));
        else bytes.insert(bytes.end(), {red, green, blue});
    }
    objects.StartStream(number,
                        Format("/ShadingType 4/ColorSpace /%s\r/BitsPerCoordinate 16/BitsPerComponent 8/BitsPerFlag 8\r"
                               "/Decode [%.4f %.4f %.4f %.4f %s]\r",
                               grey ? "DeviceGray" : "DeviceRGB", x1, x2, y1, y2, grey ? "0 1" : "0 1 0 1 0 1"));
    (void)objects.AddBytes(bytes);
    objects.EndStream();
}

}  // namespace

Status CPdfWriter::Open(const std::string& path) {
    auto objects = PdfObjects::Create(path);
    if (!objects) return objects.Failure();
    m_objects = std::move(objects.Value());
    return {};
}

void CPdfWriter::WriteHeader(int pages, const std::string& title, const std::optional<std::string>& producer,
                             bool outlines) {
    if (!m_objects) return;
    m_pages = std::max(1, pages);
    m_title = title;
    m_hasProducer = producer.has_value();
    m_outlines = outlines;
    m_hasUnits = false;
    // With one page, 3 is the page, 4 its content, 5 the outline, 6 the producer, 7 the title and
    // 8 the page's outline item, so resources begin at 9.
    m_nextResource = ItemObject(m_pages) + 1;
    WriteCatalog();
    // A missing producer leaves out the entry, while an empty one gets the default text.
    if (m_hasProducer)
        m_objects->Put(OutlineObject() + 1, Title(producer->empty() ? kDefaultProducer : *producer) +
                                                Format("/Dest [3 0 R /Fit]\r/Parent %d 0 R/Next %d 0 R>>\r",
                                                       OutlineObject(), TitleObject()));
    WriteLists(m_pages);
}

void CPdfWriter::WriteLists(int pages) {
    m_listed = pages;
    std::string kids;
    for (int page = 1; page <= pages; ++page) kids += Format(page < pages ? "%d 0 R " : "%d 0 R", PageObject(page));
    m_objects->Put(2, "<<\r/Type /Pages\r/Kids [" + kids + Format("]\r/Count %d\r>>\r", pages));

    // The pages are listed below the title when there are several.
    const bool listed = m_pages > 1 && pages > 0;
    // The count takes in the title, the producer and the listed pages: three pages with a producer
    // make 5.
    const int first = OutlineObject() + 1, shown = 1 + m_hasProducer + (listed ? pages : 0);
    m_objects->Put(OutlineObject(), m_outlines ? Format("<</Type /Outlines /First %d 0 R /Last %d 0 R /Count %d >>\r",
                                                        m_hasProducer ? first : TitleObject(), TitleObject(), shown)
                                               : "<</Type /Outlines /Count 0 >>\r");
    std::string title = Title(m_title) + Format("/Dest [3 0 R /Fit]\r/Parent %d 0 R", OutlineObject());
    if (m_hasProducer) title += Format("/Prev %d 0 R", first);
    if (listed) title += Format("/First %d 0 R/Last %d 0 R/Count %d", ItemObject(1), ItemObject(pages), pages);
    m_objects->Put(TitleObject(), title + ">>\r");
}

Status CPdfWriter::WritePage(int number, const _tagVectorPageLayout& layout) {
    if (!m_objects) return Error{"The PDF file is not open."};
    // m_written moves on only after success, so no page can be skipped, and after a failure the
    // same number is expected again.
    if (number != m_written + 1 || number > m_pages)
        return Error{Format("Page %d of the PDF file comes out of order.", number)};
    const PdfScale scale(layout);
    const PdfPageResources resources = CollectResources(layout);
    const PdfResourceNames names{m_images, m_shadings, m_states};
    const int shadings = static_cast<int>(resources.triangles.size()), images = resources.ImageObjects();
    // Triangles come first, then images, then states, and palettes behind them. With
    // m_nextResource 9, two triangles and one image object, these are 9 and 10, 11, and 12 to 14.
    const int firstImage = m_nextResource + shadings, firstState = firstImage + images;

    std::string text = "<<\r/Type /Page\r/Parent 2 0 R\r/Resources\r<<\r";
    const auto list = [&](const char* kind, char name, int nameBase, int object, int count) {
        text += Format("/%s <<", kind);
        for (int i = 0; i < count; ++i) text += Format("/%c%d %d 0 R ", name, nameBase + i, object + i);
        text += ">>\r";
    };
    if (images > 0) {
        text += "/ProcSet [/PDF /ImageB /ImageC /ImageI]\r";
        list("XObject", 'I', names.image, firstImage, images);
    }
    if (shadings > 0) list("Shading", 'S', names.shading, m_nextResource, shadings);
    list("ExtGState", 'G', names.state, firstState, kStates);
    text += Format(">>\r/MediaBox [0 0 %d %d]\r", scale.width, scale.height);
    if (scale.unit > 1) {
        text += Format("/UserUnit %.0f\r", scale.unit);
        // The flag must be set before the catalog is written again, as WriteCatalog reads it;
        // later pages with units find it set and skip this.
        if (!std::exchange(m_hasUnits, true)) WriteCatalog();  // in the place of the first one
    }
    m_objects->Put(PageObject(number), text + Format("/Contents %d 0 R\r>>\r", ContentObject(number)));

    m_objects->StartStream(ContentObject(number), "/Filter /FlateDecode\r");
    Status done = WritePageContent(layout, resources, names, scale, layout.grey,
                                   [this](std::span<const uint8_t> bytes) { return m_objects->AddBytes(bytes); });
    m_objects->EndStream();

    std::string item = Title(layout.title.empty() ? Format("Pages--%d", number) : layout.title) +
                       Format("/Dest [%d 0 R /Fit]\r/Parent %d 0 R", PageObject(number), TitleObject());
    if (number < m_pages) item += Format("/Next %d 0 R", ItemObject(number + 1));
    if (number > 1) item += Format("/Prev %d 0 R", ItemObject(number - 1));
    m_objects->Put(ItemObject(number), item + ">>\r");

    PdfImageWriter writer(*m_objects, firstState + kStates, layout.grey);
    int object = firstImage;
    for (const auto& image : resources.images) {
        if (done) done = writer.Write(object, image.view, image.use, image.rasterOperation, image.opaque);
        // The number moves by as many objects as the image's use asks for, which keeps it in step
        // with the names listed above.
        object += image.use.Objects();
    }
    for (int i = 0; i < shadings; ++i)
        WriteShading(*m_objects, m_nextResource + i, resources.triangles[static_cast<size_t>(i)], scale, layout.grey);
    for (int i = 0; i < kStates; ++i)
        m_objects->Put(firstState + i, Format("<</Type /ExtGState /BM /%s>>\r", kBlendModes[i]));

    m_images += images, m_shadings += shadings, m_states += kStates;
    // Palettes may have taken numbers from behind the states, so the next page starts where they
    // end.
    m_nextResource = writer.NextPalette();
    if (done) m_written = number;
    return done;
}

/// Object 1. Sheets above 200 inches have units that came with a later version of the format.
void CPdfWriter::WriteCatalog() {
    m_objects->Put(1, Format("<<\r/Type /Catalog\r/Pages 2 0 R\r/Outlines %d 0 R%s%s>>\r", OutlineObject(),
                             m_outlines ? " /PageMode /UseOutlines" : "", m_hasUnits ? " /Version /1.6" : ""));
}

Status CPdfWriter::WriteXrefAndTrailer() {
    if (!m_objects) return Error{"The PDF file is not open."};
    // A document that isn't finished, or never will be, has the pages so far.
    if (m_listed != m_written) WriteLists(m_written);
    return m_objects->Finish();
}

Status CPdfWriter::Close() {
    if (!m_objects) return {};
    const Status closed = m_objects->Close();
    // Dropped even when closing failed, so a second Close does nothing and succeeds.
    m_objects.reset();
    return closed;
}
