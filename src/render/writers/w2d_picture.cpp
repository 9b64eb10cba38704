/*
 * Writes a picture into a W2D stream as upright images. WriteTo cuts it into pieces that keep
 * within the limits on columns, rows and bytes, and for each one Fill codes the pixels into the
 * shared m_image, which is then written. The depth decides the coding: one bit goes as a Group 4
 * file, 24 bits as JPEG or PNG, others as one byte per pixel with a table of colours. Painted
 * reduces raster operations to colours with or without alpha.
 */
#include "render/writers/w2d_picture.h"

#include <QBuffer>
#include <QImage>

#include <cmath>

#include "kits/jpeg_writer.h"
#include "render/writers/fax_encoder.h"
#include "render/writers/plt_picture.h"

namespace {

constexpr int kMostColumns = 65528;        // whole bytes of what 16 bits can count
constexpr int kMostRows = 65500;
constexpr int64_t kPieceBytes = 48 << 20;  // of pixels that aren't packed as they come
constexpr int kAlsoDarkens = 266, kDarken = 8, kFewLevels = 16;

/// What a pixel leaves on the sheet. The low bits of a raster operation say it: two for white pixels, two for all
/// others.
W2dRgba Painted(const PaletteEntry& entry, int rasterOperation, bool opaque) {
    enum { Black, Opposite, Beneath, White };
    const W2dRgba colour{entry.red, entry.green, entry.blue, 255};
    const bool white = entry.Color() == kWhite;
    // 252 ends in the bits 1100: White for white, Black for others, so all keep their colours. 8
    // ends in 1000: white lets the sheet show through and others are painted. 3 inverts both.
    const int result = (white ? rasterOperation >> 2 : rasterOperation) & 3;
    if (result == Beneath || (white && !opaque)) return {255, 255, 255, 0};
    const bool inverts = result == (white ? Black : White);
    const auto part = [&](uint8_t value) { return static_cast<uint8_t>(inverts ? 255 - value : value); };
    return {part(colour.red), part(colour.green), part(colour.blue), 255};
}

/// A whole file around the coded rows.
std::string Group4File(int width, int height, std::span<const uint8_t> coded) {
    std::string file("II*\0\x08\0\0\0", 8);
    const auto put = [&](uint32_t value, int size) {
        for (int i = 0; i < size; ++i) file += static_cast<char>(value >> 8 * i);
    };
    // 8 bytes of header, 2 of count, nine entries of 12 and 4 for the end: the rows begin at byte
    // 122.
    constexpr uint32_t kEntries = 9, kData = 8 + 2 + 12 * kEntries + 4;
    // Sorted by tag, as TIFF asks. All rows lie in one strip, hence the height in two entries.
    const std::pair<uint32_t, uint32_t> entries[kEntries] = {
        {256, width}, {257, height}, {258, 1},
        {259, 4},     {262, 0},      {273, kData},
        {277, 1},     {278, height}, {279, static_cast<uint32_t>(coded.size())}};
    put(kEntries, 2);
    for (const auto& [tag, value] : entries) put(tag, 2), put(4, 2), put(1, 4), put(value, 4);
    put(0, 4);
    return file.append(reinterpret_cast<const char*>(coded.data()), coded.size());
}

class PictureWriter {
public:
    PictureWriter(W2dWriter& stream, const PictureView& picture, const PictureOnSheet& rows, int operation, bool opaque)
        : m_stream(stream),
          m_picture(picture),
          m_rows(rows),
          m_operation(operation),
          m_opaque(opaque),
          m_row(rows.RowBytes()) {
        for (const PaletteEntry& entry : picture.palette) m_colours.push_back(Painted(entry, operation, opaque));
    }

    void WriteTo(const PlotBox& box) {
        // A picture that leaves no ink is not written at all. Without a palette all_of would be
        // true as well, so that is asked first.
        if (!m_colours.empty() && std::ranges::all_of(m_colours, [](const W2dRgba& c) { return c.alpha == 0; })) return;
        const int width = m_rows.Width(), height = m_rows.Height();
        // Bytes that a row takes unpacked. One-bit rows count as 1, so kMostRows alone limits
        // them; 24 bits at 10000 columns make 40000 bytes and thus 1258 rows a piece.
        const int64_t rowBytes =
            m_picture.bitsPerPixel == 1 ? 1 : std::min(width, kMostColumns) * (m_picture.bitsPerPixel == 24 ? 4 : 1);
        const int most = static_cast<int>(std::clamp<int64_t>(kPieceBytes / rowBytes, 1, kMostRows));
        const double pixelWidth = (double{box.x2} - box.x1) / width, pixelHeight = (double{box.y2} - box.y1) / height;
        for (int top = 0, bottom; top < height; top = bottom) {
            bottom = EndOfPiece(top, most, height, box.y1, pixelHeight);
            for (int left = 0, right; left < width; left = right) {
                right = std::min(left + kMostColumns, width);
                // FillMapped and SaveJpeg append to the data, so that of the last piece has to go.
                m_image = {};
                m_image.columns = static_cast<uint16_t>(right - left),
                m_image.rows = static_cast<uint16_t>(bottom - top);
                // y is negated, so the lower edge gives the low corner. Neighbouring pieces round
                // the same edge and so meet exactly.
                m_image.low = {RoundToInt(box.x1 + left * pixelWidth), -RoundToInt(box.y1 + bottom * pixelHeight)};
                m_image.high = {RoundToInt(box.x1 + right * pixelWidth), -RoundToInt(box.y1 + top * pixelHeight)};
                m_image.id = ++m_count;
                Fill(left, top);
                m_stream.Write(m_image);
            }
        }
    }

private:
    /// Where the edge between two pieces lies best on the whole numbers of the drawing.
    static int EndOfPiece(int top, int most, int height, double start, double pixel) {
        if (height - top <= most) return height;
        int best = top + most;
        // Distance of an edge from the nearest whole number. With pixels of 0.3 from 0 and 1258
        // rows at most, the edge at 377.4 is 0.4 off; going back finds row 1250 at 375 exactly.
        const auto fault = [&](int row) { return std::abs(std::remainder(start + row * pixel, 1.0)); };
        // Looks back by half a piece or 256 rows at most from the best row so far, and never to
        // top itself, so each piece has a row. The 1e-6 keeps rounding noise from shortening a
        // piece.
        for (int row = best - 1; row > top && row > best - 1 - std::min(most / 2, 256); --row)
            if (fault(row) < fault(best) - 1e-6) best = row;
        return best;
    }

    void Fill(int left, int top) {
        if (m_picture.bitsPerPixel == 1) FillMono(left, top);
        else if (m_picture.bitsPerPixel == 24) FillColours(left, top);
        else FillMapped(left, top);
    }
    void FillMono(int left, int top) {
        FaxEncoder encoder(m_image.columns);
        for (int y = 0; y < m_image.rows; ++y) {
            m_rows.ReadRow(top + y, m_row);
            // ReadRow gives the whole row. left is a multiple of 65528 and so of 8, which lets the
            // piece begin at a whole byte.
            encoder.AddRow(&m_row[static_cast<size_t>(left / 8)]);
        }
        m_image.format = W2dImage::Group4X;
        m_image.colours = m_colours;
        m_image.data = Group4File(m_image.columns, m_image.rows, encoder.Finish());
    }
    void FillMapped(int left, int top) {
        m_image.format = W2dImage::Mapped;
        m_image.colours = m_colours;
        for (int y = 0; y < m_image.rows; ++y) {
            m_rows.ReadRow(top + y, m_row);
            // Four-bit pixels have the left one in the upper half: 0x3A gives 3, then 10.
            for (size_t x = static_cast<size_t>(left); x < static_cast<size_t>(left) + m_image.columns; ++x)
                m_image.data +=
                    static_cast<char>(m_picture.bitsPerPixel == 8 ? m_row[x] : m_row[x / 2] >> (x % 2 ? 0 : 4) & 15);
        }
    }
    /// Photos are packed as such; drawings and what has transparent parts keep every pixel.
    void FillColours(int left, int top) {
        // Here Painted would return each colour unchanged, so the rows can be copied.
        const bool plain = m_opaque && (m_operation & 15) == 12;
        QImage piece(m_image.columns, m_image.rows, plain ? QImage::Format_RGB888 : QImage::Format_RGBA8888);
        std::array<bool, 256> levels{};
        for (int y = 0; y < m_image.rows; ++y) {
            m_rows.ReadRow(top + y, m_row);
            const uint8_t* from = &m_row[3 * static_cast<size_t>(left)];
            uint8_t* to = piece.scanLine(y);
            if (plain) {
                std::copy_n(from, 3 * size_t{m_image.columns}, to);
                // The middle byte stands for the whole pixel: more than 16 different values make a
                // photo, 16 or fewer a drawing.
                for (int x = 0; x < m_image.columns; ++x) levels[from[3 * x + 1]] = true;
                continue;
            }
            for (int x = 0; x < m_image.columns; ++x, from += 3) {
                const W2dRgba colour = Painted({from[2], from[1], from[0], 0}, m_operation, m_opaque);
                for (const uint8_t part : {colour.red, colour.green, colour.blue, colour.alpha}) *to++ = part;
            }
        }
        if (plain && std::ranges::count(levels, true) > kFewLevels) {
            m_image.format = W2dImage::Jpeg;
            if (SaveJpeg(piece)) return;
        }
        m_image.format = W2dImage::Png;
        QByteArray bytes;
        QBuffer buffer(&bytes);
        piece.save(&buffer, "PNG");
        m_image.data = bytes.toStdString();
    }
    bool SaveJpeg(const QImage& piece) {
        const auto writer =
            JpegWriter::Create(piece.width(), piece.height(), 3, [this](std::span<const uint8_t> bytes) -> Status {
                m_image.data.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
                return {};
            });
        Status done = writer ? Status() : writer.Failure();
        // The length is that of the pixels alone, since Qt pads scan lines to four bytes.
        for (int y = 0; done && y < piece.height(); ++y)
            done = writer.Value()->AddRow({piece.constScanLine(y), 3 * static_cast<size_t>(piece.width())});
        if (done) done = writer.Value()->Finish();
        if (!done) m_image.data.clear();
        return bool(done);
    }

    W2dWriter& m_stream;
    const PictureView& m_picture;
    const PictureOnSheet& m_rows;
    const int m_operation;
    const bool m_opaque;
    std::vector<W2dRgba> m_colours;
    std::vector<uint8_t> m_row;
    W2dImage m_image;
    int m_count = 0;
};

}  // namespace

void WriteW2dPicture(W2dWriter& stream, const PictureView& picture, int rasterOperation, bool opaque, RealPoint topLeft,
                     RealPoint topRight, RealPoint bottomLeft) {
    PlotBox box = PlotBox::Empty();
    // These two lie opposite each other however the picture is turned or mirrored, so they span
    // all of it.
    for (const RealPoint& p : {topRight, bottomLeft}) box.Grow(static_cast<float>(p.x), static_cast<float>(p.y));
    const PictureOnSheet rows(picture, topLeft, topRight, bottomLeft);
    // 266 ends in the bits 1010, by which Painted would leave everything transparent; 8 paints all
    // but white.
    PictureWriter(stream, picture, rows, rasterOperation == kAlsoDarkens ? kDarken : rasterOperation, opaque)
        .WriteTo(box);
}
