#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

#include <algorithm>
#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <vector>

#include "kits/picture_colours.h"
#include "kits/picture_formats.h"
#include "platform/parallel.h"

namespace {

struct JpegErrors {
    jpeg_error_mgr base;  // first, so that the library's pointer is ours too
    std::jmp_buf jump;
    char text[JMSG_LENGTH_MAX];
    bool cut;
};

void Fail(j_common_ptr jpeg) {
    auto* errors = reinterpret_cast<JpegErrors*>(jpeg->err);
    jpeg->err->format_message(jpeg, errors->text);
    std::longjmp(errors->jump, 1);
}
void Silent(j_common_ptr) {}
/// Whether the picture is still worth printing, now that a marker came where its data should go on.
bool LosesLittle(const jpeg_decompress_struct& file) {
    constexpr int kTrueHeight = 0xDC;  // the marker of scanners that didn't know the height beforehand
    if (file.unread_marker == kTrueHeight) return true;
    // Data go on with the next pass or restart marker.
    if (file.unread_marker != JPEG_EOI && (file.progressive_mode || file.restart_interval != 0)) return true;
    if (file.progressive_mode && file.Ah != 0) return true;  // this pass only refines what is there
    // The last row of blocks may be lost, or the last restart interval if that is a small part.
    const JDIMENSION intervalRows = (file.restart_interval + file.MCUs_per_row - 1) / file.MCUs_per_row;
    const JDIMENSION lostRows = file.total_iMCU_rows - file.input_iMCU_row;
    return lostRows <= 1 || lostRows <= std::min(intervalRows, file.total_iMCU_rows / 8);
}
/// A cut file would go on as grey rows, also one that was given its end mark.
void Note(j_common_ptr jpeg, int) {
    const int code = jpeg->err->msg_code;
    if (code == JWRN_JPEG_EOF || (code == JWRN_HIT_MARKER && !LosesLittle(*reinterpret_cast<j_decompress_ptr>(jpeg))))
        reinterpret_cast<JpegErrors*>(jpeg->err)->cut = true;
}

class JpegReader : public PictureReader {
public:
    explicit JpegReader(std::unique_ptr<PictureSource> source) : m_source(std::move(source)) {}
    ~JpegReader() override {
        if (m_created) jpeg_destroy_decompress(&m_jpeg);
    }
    const PictureInfo& Info() const override { return m_info; }

    Status Start() {
        if (!ReadHeader()) return Damaged();
        for (jpeg_saved_marker_ptr m = m_jpeg.marker_list; m; m = m->next)
            if (m->data_length > 6 && std::memcmp(m->data, "Exif\0", 6) == 0)
                ReadExif({m->data + 6, m->data_length - 6}, m_info);
        return {};
    }

    Status ReadRow(std::span<uint8_t> row) override {
        if (m_next >= m_info.height || row.size() < RowBytes())
            return Error{m_source->name + ": there are no more rows."};
        if (m_next == 0) PrepareColours();
        if (m_next >= m_madeEnd)
            if (const Status made = MakeRows(); !made) return made;
        std::memcpy(row.data(), &m_rows[(m_next++ - m_madeStart) * RowBytes()], RowBytes());
        return {};
    }

    ColourFacts Colours() override {
        PrepareColours();
        return *m_facts;
    }

private:
    void PrepareColours() {
        using Stored = PictureColours::Stored;
        if (m_facts) return;
        m_facts.emplace();
        if (m_jpeg.out_color_space == JCS_GRAYSCALE) return;
        JOCTET* profile = nullptr;
        unsigned size = 0;
        if (!ReadProfile(profile, size)) size = 0;
        const std::unique_ptr<JOCTET, decltype(&std::free)> owner(profile, std::free);
        const Stored stored = m_jpeg.out_color_space == JCS_CMYK ? Stored::Inks : Stored::Rgb;
        m_colours = PictureColours::Create(stored, {profile, size}, &*m_facts);
    }
    /// The next ones: several when their colours have to be converted, which all processors do.
    Status MakeRows() {
        constexpr uint32_t kAtOnce = 64;
        const uint32_t most = m_colours ? std::min(kAtOnce, m_info.height - m_next) : 1;
        const bool inks = m_jpeg.out_color_space == JCS_CMYK;
        const size_t shown = RowBytes(), stride = inks ? size_t{m_info.width} * 4 : shown;
        m_stored.resize(most * stride);
        uint32_t count = 0;
        while (count < most && ReadNext(&m_stored[count * stride])) ++count;
        if (count == 0) return Damaged();  // rows before the fault are given first
        // With the marker of the usual writer inks are stored inverted.
        const bool inverted = inks && m_jpeg.saw_Adobe_marker;
        if (m_colours) {
            m_rows.resize(most * shown);
            ForEachOnThreads(static_cast<int>(count), [&](int i) {
                const std::span row(&m_stored[static_cast<size_t>(i) * stride], stride);
                if (inverted)
                    for (uint8_t& ink : row) ink ^= 0xFF;
                m_colours->Convert(row.data(), &m_rows[static_cast<size_t>(i) * shown], m_info.width);
            });
        } else {
            m_rows.swap(m_stored);
        }
        m_madeStart = m_next;
        m_madeEnd = m_next + count;
        return {};
    }
    Error Damaged() const { return Error{m_source->name + ": the JPEG file is damaged (" + m_errors.text + ")."}; }

    // The functions that the library may leave by a jump hold no objects of their own.
    bool ReadHeader() {
        m_jpeg.err = jpeg_std_error(&m_errors.base);
        m_errors.base.error_exit = Fail;
        m_errors.base.output_message = Silent;
        m_errors.base.emit_message = Note;
        if (setjmp(m_errors.jump)) return false;
        jpeg_create_decompress(&m_jpeg);
        m_created = true;
        jpeg_stdio_src(&m_jpeg, m_source->file.get());
        for (const int marker : {1, 2}) jpeg_save_markers(&m_jpeg, JPEG_APP0 + marker, 0xFFFF);  // Exif, colour profile
        jpeg_read_header(&m_jpeg, TRUE);
        m_info.width = m_jpeg.image_width;
        m_info.height = m_jpeg.image_height;
        if (jpeg_has_multiple_scans(&m_jpeg))
            for (int i = 0; i < m_jpeg.num_components; ++i) {
                const jpeg_component_info& part = m_jpeg.comp_info[i];
                m_info.heldBytes += uint64_t{part.width_in_blocks} * part.height_in_blocks * sizeof(JBLOCK);
            }
        m_info.storedBitsPerPixel = m_jpeg.num_components * 8;
        m_info.bitsPerPixel = m_jpeg.num_components == 1 ? 8 : 24;
        m_jpeg.out_color_space = m_jpeg.num_components == 1   ? JCS_GRAYSCALE
                                 : m_jpeg.num_components == 4 ? JCS_CMYK
                                                              : JCS_RGB;
        if (m_jpeg.saw_JFIF_marker && m_jpeg.density_unit != 0) {
            const double unit = m_jpeg.density_unit == 2 ? 2.54 : 1;
            m_info.xDpi = m_jpeg.X_density * unit;
            m_info.yDpi = m_jpeg.Y_density * unit;
        }
        return true;
    }
    bool ReadProfile(JOCTET*& profile, unsigned& size) {
        if (setjmp(m_errors.jump)) return false;
        return jpeg_read_icc_profile(&m_jpeg, &profile, &size);
    }
    bool ReadNext(JSAMPROW row) {
        if (m_errors.cut || setjmp(m_errors.jump)) return false;
        if (m_jpeg.output_scanline == 0) jpeg_start_decompress(&m_jpeg);
        if (jpeg_read_scanlines(&m_jpeg, &row, 1) != 1) return false;
        if (m_errors.cut) std::snprintf(m_errors.text, sizeof m_errors.text, "the end is missing");
        return !m_errors.cut;
    }

    std::unique_ptr<PictureSource> m_source;
    JpegErrors m_errors{};
    jpeg_decompress_struct m_jpeg{};
    bool m_created = false;
    PictureInfo m_info;
    std::unique_ptr<const PictureColours> m_colours;  // null: they come as they are
    std::optional<ColourFacts> m_facts;               // once the colours are prepared
    std::vector<uint8_t> m_stored, m_rows;            // m_rows: those of the picture from m_madeStart on
    uint32_t m_next = 0, m_madeStart = 0, m_madeEnd = 0;
};

}  // namespace

PictureResult OpenJpeg(std::unique_ptr<PictureSource> source) {
    auto reader = std::make_unique<JpegReader>(std::move(source));
    if (const Status started = reader->Start(); !started) return started.Failure();
    return PictureResult(std::move(reader));
}
