#include "kits/jpeg_writer.h"

#include <cstdio>

#include <jpeglib.h>

#include <array>
#include <csetjmp>

namespace {

constexpr int kQuality = 90;

class Writer : public JpegWriter {
public:
    explicit Writer(Sink sink) : m_sink(std::move(sink)) {}
    ~Writer() override { jpeg_destroy_compress(&m_jpeg); }

    Status Start(int width, int height, int channels) {
        m_jpeg.err = jpeg_std_error(&m_errors);
        m_errors.error_exit = [](j_common_ptr jpeg) { std::longjmp(Self(jpeg).m_jump, 1); };
        m_errors.output_message = [](j_common_ptr) {};
        m_jpeg.client_data = this;
        return Guarded([&] {
            jpeg_create_compress(&m_jpeg);
            m_jpeg.client_data = this;
            m_target.init_destination = [](j_compress_ptr jpeg) { Self(jpeg).Rewind(); };
            m_target.empty_output_buffer = [](j_compress_ptr jpeg) -> boolean {
                Self(jpeg).Flush(0);
                return TRUE;
            };
            m_target.term_destination = [](j_compress_ptr jpeg) {
                Self(jpeg).Flush(Self(jpeg).m_target.free_in_buffer);
            };
            m_jpeg.dest = &m_target;
            m_jpeg.image_width = static_cast<JDIMENSION>(width);
            m_jpeg.image_height = static_cast<JDIMENSION>(height);
            m_jpeg.input_components = channels;
            m_jpeg.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
            jpeg_set_defaults(&m_jpeg);
            jpeg_set_quality(&m_jpeg, kQuality, TRUE);
            // Thin coloured lines keep their colour.
            m_jpeg.comp_info[0].h_samp_factor = m_jpeg.comp_info[0].v_samp_factor = 1;
            jpeg_start_compress(&m_jpeg, TRUE);
        });
    }
    Status AddRow(std::span<const uint8_t> row) override {
        auto* line = const_cast<JSAMPROW>(row.data());
        return Guarded([&] { jpeg_write_scanlines(&m_jpeg, &line, 1); });
    }
    Status Finish() override {
        return Guarded([&] { jpeg_finish_compress(&m_jpeg); });
    }

private:
    template <class Jpeg>
    static Writer& Self(Jpeg* jpeg) { return *static_cast<Writer*>(jpeg->client_data); }
    /// The library's errors end in a jump: nothing with a destructor may live in the work.
    template <class Work>
    Status Guarded(const Work& work) {
        if (!m_failure) return m_failure;
        if (setjmp(m_jump) == 0) {
            work();
            return m_failure;
        }
        std::array<char, JMSG_LENGTH_MAX> text{};
        m_errors.format_message(reinterpret_cast<j_common_ptr>(&m_jpeg), text.data());
        return m_failure = Error{text.data()};
    }
    void Rewind() {
        m_target.next_output_byte = m_buffer.data();
        m_target.free_in_buffer = m_buffer.size();
    }
    void Flush(size_t unused) {
        if (m_failure) m_failure = m_sink(std::span(m_buffer).first(m_buffer.size() - unused));
        Rewind();
    }

    const Sink m_sink;
    jpeg_compress_struct m_jpeg{};
    jpeg_error_mgr m_errors{};
    jpeg_destination_mgr m_target{};
    std::jmp_buf m_jump;
    std::array<uint8_t, 1 << 16> m_buffer;
    Status m_failure;
};

}  // namespace

Result<std::unique_ptr<JpegWriter>> JpegWriter::Create(int width, int height, int channels, Sink sink) {
    auto writer = std::make_unique<Writer>(std::move(sink));
    if (const Status started = writer->Start(width, height, channels); !started) return started.Failure();
    return std::unique_ptr<JpegWriter>(std::move(writer));
}
