#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

#include <csetjmp>
#include <cstring>
#include <vector>

#include "kits/picture_formats.h"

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
/// A cut file would go on as grey rows.
void Note(j_common_ptr jpeg, int) {
    if (jpeg->err->msg_code == JWRN_JPEG_EOF) reinterpret_cast<JpegErrors*>(jpeg->err)->cut = true;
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
        m_row.resize(size_t{m_info.width} * 4);
        return {};
    }

    Status ReadRow(std::span<uint8_t> row) override {
        if (m_next >= m_info.height || row.size() < RowBytes())
            return Error{m_source->name + ": there are no more rows."};
        if (!ReadNext()) return Damaged();
        ++m_next;
        const size_t width = m_info.width;
        if (m_jpeg.output_components != 4) {
            std::memcpy(row.data(), m_row.data(), width * m_jpeg.output_components);
            return {};
        }
        // Four inks; with the marker of the usual writer they are stored inverted.
        const uint8_t flip = m_jpeg.saw_Adobe_marker ? 0 : 0xFF;
        for (size_t x = 0; x < width; ++x) {
            const uint8_t* ink = &m_row[x * 4];
            for (size_t c = 0; c < 3; ++c)
                row[x * 3 + c] = static_cast<uint8_t>((ink[c] ^ flip) * (ink[3] ^ flip) / 255);
        }
        return {};
    }

private:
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
        jpeg_save_markers(&m_jpeg, JPEG_APP0 + 1, 0xFFFF);
        jpeg_read_header(&m_jpeg, TRUE);
        m_info.width = m_jpeg.image_width;
        m_info.height = m_jpeg.image_height;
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
    bool ReadNext() {
        if (setjmp(m_errors.jump)) return false;
        if (m_next == 0) jpeg_start_decompress(&m_jpeg);
        JSAMPROW row = m_row.data();
        if (jpeg_read_scanlines(&m_jpeg, &row, 1) != 1) return false;
        if (m_errors.cut) std::snprintf(m_errors.text, sizeof m_errors.text, "the end is missing");
        return !m_errors.cut;
    }

    std::unique_ptr<PictureSource> m_source;
    JpegErrors m_errors{};
    jpeg_decompress_struct m_jpeg{};
    bool m_created = false;
    PictureInfo m_info;
    std::vector<uint8_t> m_row;
    uint32_t m_next = 0;
};

}  // namespace

PictureResult OpenJpeg(std::unique_ptr<PictureSource> source) {
    auto reader = std::make_unique<JpegReader>(std::move(source));
    if (const Status started = reader->Start(); !started) return started.Failure();
    return PictureResult(std::move(reader));
}
