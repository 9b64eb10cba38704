#include <QBuffer>
#include <QFile>
#include <QImageReader>

#include <cstring>

#include "kits/picture_formats.h"

namespace {

/// Are all blocks there up to the end of that page? The decoder takes a file that is cut off for a picture with an
/// empty rest.
bool HoldsGifPage(QIODevice& file, int page) {
    const qint64 back = file.pos();
    const auto byte = [&] {
        char c = 0;
        return file.getChar(&c) ? static_cast<uint8_t>(c) : -1;
    };
    const auto skip = [&](qint64 count) { return file.seek(file.pos() + count) && file.pos() <= file.size(); };
    const auto skipColours = [&](int flags) {
        return flags >= 0 && ((flags & 0x80) == 0 || skip(qint64{6} << (flags & 7)));
    };
    const auto skipBlocks = [&] {
        int length = 0;
        while ((length = byte()) > 0 && skip(length)) {}
        return length == 0;
    };
    file.seek(10);
    const int flags = byte();
    bool whole = skip(2) && skipColours(flags);
    for (int found = -1; whole && found < page;) {
        const int kind = byte();
        if (kind == ',') whole = skip(8) && skipColours(byte()) && skip(1) && skipBlocks() && ++found <= page;
        else whole = kind == '!' && skip(1) && skipBlocks();
    }
    file.seek(back);
    return whole;
}

/// BMP, GIF and what else Qt knows. These lie in memory whole.
class QtPictureReader : public PictureReader {
public:
    explicit QtPictureReader(std::unique_ptr<PictureSource> source) : m_source(std::move(source)) {}
    const PictureInfo& Info() const override { return m_info; }

    Status Start(int page) {
        // Once: it holds for the whole program. A scan of A0 takes more than Qt allows by itself.
        [[maybe_unused]] static const bool isAllowed =
            (QImageReader::setAllocationLimit(static_cast<int>(kMaxPictureBuffer >> 20)), true);
        if (m_source->bytes.empty()) {
            m_file.open(m_source->file.get(), QIODevice::ReadOnly);
            m_reader.setDevice(&m_file);
        } else {
            m_buffer.setData(
                QByteArray::fromRawData(m_source->bytes.data(), static_cast<qsizetype>(m_source->bytes.size())));
            m_buffer.open(QIODevice::ReadOnly);
            m_reader.setDevice(&m_buffer);
        }
        m_reader.setDecideFormatFromContent(true);
        const QByteArray kind = m_reader.format();  // asked first: later questions move the file
        if (!m_reader.canRead() || kind.startsWith("svg") || kind == "pdf")
            return Error{m_source->name + ": this is no picture of a known kind."};
        m_info.pages = std::max(1, m_reader.imageCount());
        if (page >= m_info.pages) return Error{m_source->name + ": there is no such page."};
        if (kind == "gif" && !HoldsGifPage(*m_reader.device(), page))
            return Error{m_source->name + ": the picture is cut off."};
        for (int i = 0; i < page; ++i)  // the pages of a GIF build on each other
            if (m_reader.read().isNull()) return Damaged();
        const QImage::Format format = m_reader.imageFormat();
        const QSize size = m_reader.size();
        // The directory of an icon file says little about its picture.
        const bool vague = kind == "gif" || kind == "ico";
        if (!size.isValid() || format == QImage::Format_Invalid || vague) {
            if (const Status read = Read(); !read) return read;
            SetFormat(m_image.depth() > 8 ? QImage::Format_RGB888 : m_image.format(), m_image.size());
        } else {
            SetFormat(format, size);
        }
        return {};
    }

    Status ReadRow(std::span<uint8_t> row) override {
        if (m_next >= m_info.height || row.size() < RowBytes())
            return Error{m_source->name + ": there are no more rows."};
        if (m_image.isNull()) {
            if (const Status read = Read(); !read) return read;
            const QSize announced(static_cast<int>(m_info.width), static_cast<int>(m_info.height));
            if (m_image.size() != announced || std::min(m_image.depth(), 24) != m_info.bitsPerPixel) {
                m_image = {};
                return Error{m_source->name + ": the picture isn't the one that its header tells of."};
            }
        }
        const uint8_t* in = m_image.constScanLine(static_cast<int>(m_next++));
        const size_t width = m_info.width;
        if (m_info.bitsPerPixel == 1) {
            std::memset(row.data(), 0, RowBytes());
            const bool zeroIsBlack = qGray(m_image.color(0)) < 128;
            for (size_t x = 0; x < width; ++x)
                if (((in[x / 8] >> (7 - x % 8) & 1) == 0) == zeroIsBlack)
                    row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        } else if (m_info.bitsPerPixel == 8) {
            std::memcpy(row.data(), in, RowBytes());
        } else {
            for (size_t x = 0; x < width; ++x)  // it lies as blue, green, red and opacity
                for (size_t c = 0; c < 3; ++c) row[3 * x + c] = OnWhite(in[4 * x + 2 - c], in[4 * x + 3]);
        }
        return {};
    }

private:
    Error Damaged() const { return Error{m_source->name + ": " + m_reader.errorString().toStdString()}; }

    void SetFormat(QImage::Format format, QSize size) {
        m_info.width = static_cast<uint32_t>(size.width());
        m_info.height = static_cast<uint32_t>(size.height());
        m_info.heldBytes = uint64_t{m_info.width} * m_info.height * sizeof(QRgb);
        m_info.storedBitsPerPixel = QImage::toPixelFormat(format).bitsPerPixel();
        m_info.bitsPerPixel = format == QImage::Format_Mono || format == QImage::Format_MonoLSB ? 1
                              : format == QImage::Format_Grayscale8                             ? 8
                                                                                                : 24;
    }

    Status Read() {
        QImage image = m_reader.read();
        if (image.isNull()) return Damaged();
        // None of these formats tells a resolution; that of the picture is the screen's.
        const bool mono = image.format() == QImage::Format_Mono || image.format() == QImage::Format_MonoLSB;
        if (mono) {
            m_image = std::move(image).convertToFormat(QImage::Format_Mono);
            return {};
        }
        // Colours stay as they were decoded: large pictures have no room for a second copy.
        const auto colours = image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32;
        m_image = image.format() == QImage::Format_Grayscale8 ? image : std::move(image).convertToFormat(colours);
        return {};
    }

    std::unique_ptr<PictureSource> m_source;
    QFile m_file;
    QBuffer m_buffer;
    QImageReader m_reader;
    PictureInfo m_info;
    QImage m_image;
    uint32_t m_next = 0;
};

}  // namespace

PictureResult OpenWithQt(std::unique_ptr<PictureSource> source, int page) {
    auto reader = std::make_unique<QtPictureReader>(std::move(source));
    if (const Status started = reader->Start(page); !started) return started.Failure();
    return PictureResult(std::move(reader));
}
