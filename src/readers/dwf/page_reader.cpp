/*
 * Reads a sheet of a package, or a single W2D stream, into the page held by DwfReadState.
 * PageReader takes over the paper, loads fonts and stamps, and then goes through the resources in
 * sheet order, placing pictures and running a DwfRenderPass over each drawing with the transform
 * that Place has set. Failures of single resources are noted with Miss and reading goes on, while
 * a refusal from the progress callback ends it. Finish then sets the paper and, if asked, widens
 * the extents to it.
 */
#include "readers/dwf/page_reader.h"

#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "drawing/targets/bitmap_layout.h"
#include "platform/rounding.h"
#include "readers/core/vector_file.h"
#include "readers/dwf/custom_stamps.h"
#include "readers/dwf/extents_pass.h"
#include "readers/dwf/render_pass.h"
#include "readers/raster/cals_file.h"
#include "readers/raster/plot_image.h"

namespace {

constexpr double kMillimetresPerInch = 25.4;

// Font and Stamps are read ahead of the others. Markup differs from Drawing in that it isn't
// shifted by movedX and movedY, and Symbol may take its place from a stamp.
enum class Role { None, Font, Stamps, Markup, Drawing, Symbol, Picture };
// Names must match exactly, including case. Resources with other names get None and are passed
// over.
Role RoleOf(std::string_view name) {
    constexpr std::pair<std::string_view, Role> kRoles[] = {{"font", Role::Font},
                                                            {"markup private", Role::Stamps},
                                                            {"2d vector markup", Role::Markup},
                                                            {"2d vector overlay", Role::Drawing},
                                                            {"2d streaming graphics", Role::Drawing},
                                                            {"3d streaming graphics", Role::Drawing},
                                                            {"private symbol graphics", Role::Symbol},
                                                            {"raster overlay", Role::Picture},
                                                            {"raster markup", Role::Picture}};
    const auto* const found = std::ranges::find(kRoles, name, &std::pair<std::string_view, Role>::first);
    return found == std::end(kRoles) ? Role::None : found->second;
}

/// The extents become at least as large as the paper, in such a way that the drawing keeps its place on it.
void FitExtentsToPaper(const DwfReadState& state) {
    PlotBox& drawn = state.page.extents;
    const auto width = static_cast<float>(state.paperWidth * kPlotUnitsPerInch),
               height = static_cast<float>(state.paperHeight * kPlotUnitsPerInch);
    const auto left = static_cast<float>(state.marginLeft * kPlotUnitsPerInch),
               bottom = static_cast<float>(state.marginBottom * kPlotUnitsPerInch);
    // The lower left corner of the paper: y grows downwards, so the sheet reaches from corner.y -
    // height to corner.y.
    const PlotPoint corner = state.paperCorner;
    // Written this way round so that a size that isn't a number is refused as well.
    if (!(width > 0 && height > 0)) return;
    if (drawn.IsEmpty()) {
        drawn = {corner.x, corner.y - height, corner.x + width, corner.y};
        return;
    }
    // If the paper spans the drawing in this direction, its own edge is taken. Otherwise the
    // drawing is centred, with at least the margin: 100 to 300 on a width of 500 leaves 300 free,
    // so x1 becomes -50 and x2 then 450. The same follows for y, beginning at the bottom.
    if (corner.x <= drawn.x1 && corner.x + width >= drawn.x2) drawn.x1 = corner.x;
    else drawn.x1 -= std::max(left, std::max(0.0f, width - (drawn.x2 - drawn.x1)) / 2);
    drawn.x2 = std::max(drawn.x2, drawn.x1 + width);
    if (corner.y - height <= drawn.y1 && corner.y >= drawn.y2) drawn.y2 = corner.y;
    else drawn.y2 += std::max(bottom, std::max(0.0f, height - (drawn.y2 - drawn.y1)) / 2);
    drawn.y1 = std::min(drawn.y1, drawn.y2 - height);
}

class PageReader {
public:
    PageReader(const DwfPackage& package, const DwfSheet& sheet, DwfReadState& state, const DwfProgress& progress)
        : m_package(package), m_sheet(sheet), m_state(state), m_progress(progress) {}

    void Read() {
        SetPaper();
        // Helpers come first wherever they stand in the sheet, since drawings need the fonts and
        // symbols look up their stamps.
        for (const DwfResource& resource : m_sheet.resources) ReadHelper(resource);
        for (const DwfResource& resource : m_sheet.resources) {
            const Role role = RoleOf(resource.role);
            if (role == Role::Picture) PlaceRasterResource(resource);
            else if (role == Role::Drawing || role == Role::Markup || role == Role::Symbol) ReadDrawing(resource, role);
            if (m_stopped) return;
        }
    }

private:
    void SetPaper() {
        if (!m_sheet.paper) return;
        const DwfPaper& paper = *m_sheet.paper;
        // The state keeps the paper in inches, so 297 mm becomes about 11.69, while m_factor leads
        // from the paper's own unit to plot units. Without a paper, m_factor stays at inches.
        const double unit = paper.inches ? 1 : kMillimetresPerInch;
        m_factor = paper.inches ? kPlotUnitsPerInch : kPlotUnitsPerMillimetre;
        m_state.paperWidth = paper.width / unit;
        m_state.paperHeight = paper.height / unit;
        if (paper.clip) m_state.marginLeft = (*paper.clip)[0] / unit, m_state.marginBottom = (*paper.clip)[1] / unit;
        // Set when the paper's colour is black, that is, all three parts are 0.
        m_state.whiteToBlack = paper.colour == std::array<uint8_t, 3>{};
    }

    /// What has to be there before the drawings.
    void ReadHelper(const DwfResource& resource) {
        const Role role = RoleOf(resource.role);
        if (role != Role::Font && role != Role::Stamps) return;
        const auto data = m_package.ReadFile(resource.href);
        if (!data) {
            m_state.Miss(data.Failure());
        } else if (role == Role::Stamps) {
            const auto stamps = ReadCustomStampProperties(data.Value());
            m_stamps.insert(m_stamps.end(), stamps.begin(), stamps.end());
        } else if (!resource.logfontName.empty()) {
            m_state.Miss(m_state.AddFont(resource.logfontName, resource.canonicalName, data.Value()));
        }
    }

    /// From the drawing's units to paper units; false for a symbol that stands nowhere.
    bool Place(const DwfResource& resource, Role role) {
        // The state is shared by all drawings of the sheet, so what the last one left there is
        // replaced before anything else.
        m_state.plotInfo.reset();
        m_state.transform = DwfTransform::FromMatrix(resource.transform, 4, m_factor);
        m_state.placed = resource.graphic && m_state.transform.IsUsable();
        if (m_state.placed) {
            if (role != Role::Markup) m_state.transform.dx += m_state.movedX, m_state.transform.dy += m_state.movedY;
            return true;
        }
        m_state.transform = {};
        // Other drawings without a usable matrix are read all the same; `placed` stays false, and
        // the render pass settles them by their first objects.
        if (role != Role::Symbol) return true;
        const auto stamp = std::ranges::find(m_stamps, resource.objectId, &stampInfo::resource);
        auto stream = m_package.OpenFile(resource.href);
        if (!stream) m_state.Miss(stream.Failure());
        if (resource.objectId.empty() || stamp == m_stamps.end() || !stream) return false;
        // The scan uses up this stream, so ReadDrawing opens the file again for the actual
        // drawing.
        const RealPoint middle = ScanW2dExtents(std::move(stream.Value()), m_state.fonts);
        const double scale = double(stamp->scale) * stamp->inchToPaper * m_factor,
                     angle = stamp->rotation * std::numbers::pi / 180;
        DwfTransform& to = m_state.transform;
        to.xx = to.yy = scale * std::cos(angle);
        to.xy = scale * std::sin(angle);
        to.yx = -to.xy;
        // Puts the middle of the symbol on the stamp's place. With scale 2, no rotation, a middle
        // x of 10 and a place of 100, dx is 80, and 10 * 2 + 80 is 100 again.
        to.dx = stamp->translationX * m_factor - middle.x * to.xx - middle.y * to.yx;
        to.dy = stamp->translationY * m_factor - middle.x * to.xy - middle.y * to.yy;
        return m_state.placed = to.IsUsable();
    }

    void ReadDrawing(const DwfResource& resource, Role role) {
        if (!Place(resource, role)) return;
        auto stream = m_package.OpenFile(resource.href);
        if (!stream) return m_state.Miss(stream.Failure());
        DwfRenderPass pass(m_state);
        const ByteStream watched = Watched(std::move(stream.Value()), pass);
        // The checksum starts anew for each drawing, whereas m_bytes runs on, so progress counts
        // over the whole sheet.
        m_checksum = crc32(0, nullptr, 0);
        // Passed through a lambda so that `watched` stays here with its stream, because IsIntact
        // reads on from where the reader stopped.
        const W2dEnd end = ReadW2d([&](std::span<uint8_t> part) { return watched(part); }, pass);
        // A clip left open must not cut the next resource.
        m_state.EndClip();
        m_stopped = end == W2dEnd::Stopped;
        if (end == W2dEnd::Complete && !IsIntact(resource, watched))
            m_state.Miss(Error{"the drawing \"" + resource.href + "\" is damaged."});
        if (end != W2dEnd::Complete && !m_stopped)
            m_state.Miss(Error{"the drawing \"" + resource.href + "\" " + std::string(W2dEndText(end)) + "."});
    }

    /// Changed bytes can make another sound drawing; the package knows the checksum of the right one, but for some
    /// writers.
    bool IsIntact(const DwfResource& resource, const ByteStream& rest) const {
        // A stored checksum of 0 counts as unknown, and so does an entry that can't be opened;
        // neither is reported as damage.
        const auto stored = m_package.OpenPacked(resource.href);
        if (!stored || stored.Value().checksum == 0) return true;
        std::array<uint8_t, 4096> part;
        // The checksum covers the whole file, but the reader can finish before its end. Reading
        // the rest through the watched stream brings m_checksum up to date, even though this
        // method is const.
        while (rest(part) > 0) {}
        return m_checksum == stored.Value().checksum;
    }

    // Wraps a stream so that bytes passing through are summed and counted. The result refers to
    // `pass` and to this reader and must not outlive them.
    ByteStream Watched(ByteStream stream, W2dHandler& pass) {
        return [this, stream = std::move(stream), &pass](std::span<uint8_t> part) {
            const size_t count = stream(part);
            m_checksum = crc32_z(m_checksum, part.data(), count);
            m_bytes += count;
            // Only asks the pass to stop; the bytes just read are still delivered.
            if (!m_progress(m_bytes)) pass.stop = true;
            return count;
        };
    }

    /// A picture lies beneath the drawing, its lower left corner at a place on the paper.
    void PlaceRasterResource(const DwfResource& resource) {
        auto data = m_package.ReadFile(resource.href);
        if (!resource.graphic) return;
        if (!data) return m_state.Miss(data.Failure());
        std::shared_ptr<_tagPlotImage> image;
        Status damage;
        double xDpi = 0, yDpi = 0;
        // The common picture formats are tried first, CALS only when they fail.
        if (const auto picture = PictureReader::OpenBytes(data.Value())) {
            image = ReadPlotImage(*picture.Value(), damage);
            xDpi = picture.Value()->Info().xDpi, yDpi = picture.Value()->Info().yDpi;
        } else if (auto cals =
                       DecodeCalsStream({reinterpret_cast<const uint8_t*>(data.Value().data()), data.Value().size()})) {
            image = std::move(cals.Value().image);
            xDpi = yDpi = cals.Value().dpi;
        }
        // A damaged picture is reported but still placed as far as it was decoded; without an
        // image there is nothing to place.
        if (!image || !damage) m_state.Miss(Error{"the picture \"" + resource.href + "\" can't be read."});
        if (!image) return;
        // If either resolution is missing, both are replaced.
        if (!(xDpi > 0 && yDpi > 0)) xDpi = yDpi = kInternalResolution;
        const auto& matrix = resource.transform;
        // Entries 1 and 4 are both nonzero when the matrix turns the picture. The turn has to come
        // before the size is worked out, as it swaps width and height.
        if (matrix.size() > 10 && matrix[1] * matrix[4] != 0) Turn(*image);
        // The size follows from pixels and resolution, not from the matrix, which only gives the
        // place: 2550 pixels at 300 dpi are 8.5 inches.
        const auto width = static_cast<float>(RoundToInt(image->width * kPlotUnitsPerInch / xDpi));
        const auto height = static_cast<float>(RoundToInt(image->height * kPlotUnitsPerInch / yDpi));
        const DwfTransform place = DwfTransform::FromMatrix(matrix, 4, m_factor);
        const PlotPoint at = place.Map(0, 0), corner = m_state.paperCorner;
        const float x = corner.x + at.x, y = corner.y + at.y;
        m_state.AddImage(std::move(image), {x, y - height, x + width, y}, 252, true, PlotPlace::Front);
    }

    // Flipping and mirroring together are half a turn, so the result is a quarter turn the
    // opposite way to Rotate90Bitmap. The local width and height are already those of the turned
    // picture.
    static void Turn(_tagPlotImage& image) {
        const int bits = image.bitsPerPixel, width = image.height, height = image.width;
        const size_t stride = BitmapRowBytes(width, bits, true);
        std::vector<uint8_t> turned(stride * static_cast<size_t>(height));
        Rotate90Bitmap(turned.data(), image.bits.data(), image.width, image.height, bits);
        FlipBitmapVertical(turned.data(), width, height, bits, true);
        MirrorBitmapRows(turned.data(), width, height, bits, true);
        image.bits = std::move(turned);
        image.width = width, image.height = height, image.stride = static_cast<int32_t>(stride);
    }

    const DwfPackage& m_package;
    const DwfSheet& m_sheet;
    DwfReadState& m_state;
    const DwfProgress& m_progress;
    double m_factor = kPlotUnitsPerInch;  // plot units of a paper unit
    std::vector<stampInfo> m_stamps;
    uint64_t m_bytes = 0;
    uLong m_checksum = 0;  // of the drawing in hand
    // Set when a drawing ended because progress refused; Read then leaves out the remaining
    // resources.
    bool m_stopped = false;
};

// Runs after the last drawing, since fitting to the paper needs the final extents.
void Finish(DwfReadState& state, bool fitPaper) {
    state.EndClip();
    state.page.paper = {0, 0, static_cast<float>(state.paperWidth * kPlotUnitsPerInch),
                        static_cast<float>(state.paperHeight * kPlotUnitsPerInch)};
    if (fitPaper) FitExtentsToPaper(state);
}

}  // namespace

void ReadEPlotPage(const DwfPackage& package, const DwfSheet& sheet, DwfReadState& state, bool fitPaper,
                   const DwfProgress& progress) {
    PageReader(package, sheet, state, progress).Read();
    Finish(state, fitPaper);
    // For our own sheets the extents are replaced by the paper less a border on all sides,
    // whatever the fitting gave. Paper no larger than two borders is left alone, as the box would
    // turn inside out.
    if (!sheet.isOurs || state.page.paper.x2 <= 2 * kAroundDrawing || state.page.paper.y2 <= 2 * kAroundDrawing) return;
    // The picture is the sheet, to the hair.
    state.page.extents = {kAroundDrawing, kAroundDrawing - state.page.paper.y2, state.page.paper.x2 - kAroundDrawing,
                          -float{kAroundDrawing}};
}

// Only a stream without any drawing is an error. One that breaks off keeps what was drawn and
// notes a Miss, and one stopped by `progress` counts as success.
Status ReadPlainW2d(ByteStream stream, DwfReadState& state, bool fitPaper, const DwfProgress& progress) {
    DwfRenderPass pass(state);
    uint64_t bytes = 0;
    const W2dEnd end = ReadW2d([&](std::span<uint8_t> part) {
        const size_t count = stream(part);
        if (!progress(bytes += count)) pass.stop = true;
        return count;
    }, pass);
    Finish(state, fitPaper);
    if (end == W2dEnd::NoDrawing) return Error{"it " + std::string(W2dEndText(end)) + "."};
    if (end != W2dEnd::Complete && end != W2dEnd::Stopped)
        state.Miss(Error{"the drawing " + std::string(W2dEndText(end)) + "."});
    return {};
}
