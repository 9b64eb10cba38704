#include <tiffio.h>

#include <array>
#include <cmath>
#include <cstdarg>
#include <cstring>
#include <optional>
#include <vector>

#include "kits/picture_colours.h"
#include "kits/picture_formats.h"

namespace {

struct TiffCloser {
    void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using TiffHandle = std::unique_ptr<TIFF, TiffCloser>;

/// The library reads through our stream: a file that is cut while it is read is an error then, not a crash.
tmsize_t ReadSome(thandle_t handle, void* buffer, tmsize_t size) {
    return static_cast<tmsize_t>(std::fread(buffer, 1, static_cast<size_t>(size), static_cast<std::FILE*>(handle)));
}
tmsize_t WriteNothing(thandle_t, void*, tmsize_t) { return 0; }
toff_t Seek(thandle_t handle, toff_t offset, int whence) {
    auto* file = static_cast<std::FILE*>(handle);
    if (fseeko(file, static_cast<off_t>(offset), whence) != 0) return static_cast<toff_t>(-1);
    return static_cast<toff_t>(ftello(file));
}
int LeaveOpen(thandle_t) { return 0; }
toff_t FileSize(thandle_t handle) {
    auto* file = static_cast<std::FILE*>(handle);
    const off_t here = ftello(file);
    fseeko(file, 0, SEEK_END);
    const off_t size = ftello(file);
    fseeko(file, here, SEEK_SET);
    return static_cast<toff_t>(size);
}
int KeepError(TIFF*, void* data, const char*, const char* format, va_list arguments) {
    char text[300];
    std::vsnprintf(text, sizeof text, format, arguments);
    *static_cast<std::string*>(data) = text;
    return 1;
}
int DropWarning(TIFF*, void*, const char*, const char*, va_list) { return 1; }

TiffHandle OpenHandle(const PictureSource& source, std::string& error) {
    std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                             TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), KeepError, &error);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), DropWarning, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kMaxPictureBuffer);
    return TiffHandle(TIFFClientOpenExt(source.name.c_str(), "rm", source.file.get(), ReadSome, WriteNothing, Seek,
                                        LeaveOpen, FileSize, nullptr, nullptr, options.get()));
}

class TiffReader : public PictureReader {
public:
    explicit TiffReader(std::unique_ptr<PictureSource> source) : m_source(std::move(source)) {}
    const PictureInfo& Info() const override { return m_info; }

    Status Start(int page) {
        m_tiff = OpenHandle(*m_source, m_error);
        if (!m_tiff) return Damaged();
        m_info.pages = std::max<int>(1, static_cast<int>(TIFFNumberOfDirectories(m_tiff.get())));
        if (page >= m_info.pages) return Error{m_source->name + ": there is no such page."};
        if (page == 0) m_info.pages = PagesBeforeCopies(m_info.pages);
        if (!TIFFSetDirectory(m_tiff.get(), static_cast<tdir_t>(page))) return Damaged();
        ReadFacts();
        if (m_info.width == 0 || m_info.height == 0 || m_info.width > kMaxPictureSide ||
            m_info.height > kMaxPictureSide)
            return Error{m_source->name + ": the picture has no usable size."};
        ChooseForm();
        return {};
    }

    Status ReadRow(std::span<uint8_t> row) override {
        if (m_next >= m_info.height || row.size() < RowBytes())
            return Error{m_source->name + ": there are no more rows."};
        if (m_band.empty())
            if (const Status prepared = Prepare(); !prepared) return prepared;
        if (m_plain) {
            m_error = kMissing;
            if (TIFFReadScanline(m_tiff.get(), row.data(), m_next++) != 1) return Damaged();
            if (m_colours) m_colours->Convert(row.data(), row.data(), m_info.width);
            return {};
        }
        if (m_next >= m_bandEnd)
            if (const Status read = ReadBand(); !read) return read;
        const uint8_t* stored = m_band.data() + size_t{m_next - m_bandStart} * m_bandStride;
        ++m_next;
        Convert(stored, row);
        return {};
    }

    uint32_t RowsApart() const override {
        const uint32_t rows =
            m_tiled ? Field<uint32_t>(TIFFTAG_TILELENGTH, 0) : Field<uint32_t>(TIFFTAG_ROWSPERSTRIP, m_info.height);
        return rows < m_info.height ? rows : 0;
    }
    void StartAt(uint32_t row) override {
        m_next = row;
        m_bandEnd = 0;
    }
    ColourFacts Colours() override {
        PrepareColours();
        return *m_facts;
    }

private:
    static constexpr const char* kMissing = "data are missing";
    enum class Form { kOneBit, kGray, kPaletteGray, kPaletteColor, kColor, kInks, kLab, kByLibrary };

    Error Damaged() const {
        // The library counts lines from odd places when the end is missing.
        const std::string cause = m_error.starts_with("Read error") ? kMissing : m_error;
        return Error{m_source->name + ": the TIFF file can't be read (" + cause + ")."};
    }

    template <class T>
    T Field(uint32_t tag, T missing) const {
        T value = missing;
        return TIFFGetFieldDefaulted(m_tiff.get(), tag, &value) ? value : missing;
    }

    /// Maps bring smaller copies and masks of themselves, which lie behind the pages. In files of many pages finding
    /// them takes as long as opening.
    int PagesBeforeCopies(int pictures) {
        constexpr uint32_t kCopy = FILETYPE_REDUCEDIMAGE | FILETYPE_MASK;
        const auto kind = [this] { return Field<uint32_t>(TIFFTAG_SUBFILETYPE, 0) & kCopy; };
        if (pictures == 1 || kind() != 0) return pictures;  // some programs mark all pages so
        if (!TIFFSetDirectory(m_tiff.get(), static_cast<tdir_t>(pictures - 1)) || kind() == 0) return pictures;
        int pages = 0;
        uint64_t largest = 0;
        for (int i = 0; i < pictures; ++i) {
            if ((i == 0 ? TIFFSetDirectory(m_tiff.get(), 0) : TIFFReadDirectory(m_tiff.get())) != 1) return pictures;
            const uint64_t dots =
                uint64_t{Field<uint32_t>(TIFFTAG_IMAGEWIDTH, 0)} * Field<uint32_t>(TIFFTAG_IMAGELENGTH, 0);
            const bool isCopy = kind() == FILETYPE_REDUCEDIMAGE ? dots < largest : kind() != 0;
            if (!isCopy) pages = i + 1;
            largest = std::max(largest, dots);
        }
        return pages;
    }

    void ReadFacts() {
        m_info.width = Field<uint32_t>(TIFFTAG_IMAGEWIDTH, 0);
        m_info.height = Field<uint32_t>(TIFFTAG_IMAGELENGTH, 0);
        m_bits = Field<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1);
        m_samples = std::max<uint16_t>(1, Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1));
        m_compression = Field<uint16_t>(TIFFTAG_COMPRESSION, COMPRESSION_NONE);
        m_separate =
            m_samples > 1 && Field<uint16_t>(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) == PLANARCONFIG_SEPARATE;
        m_tiled = TIFFIsTiled(m_tiff.get()) != 0;
        const bool fax = m_compression >= COMPRESSION_CCITTRLE && m_compression <= COMPRESSION_CCITTFAX4;
        if (!TIFFGetField(m_tiff.get(), TIFFTAG_PHOTOMETRIC, &m_photometric))
            m_photometric = fax ? PHOTOMETRIC_MINISWHITE : m_samples >= 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK;
        m_info.storedBitsPerPixel = static_cast<int>(std::min(uint32_t{m_bits} * m_samples, 1024u));
        const int orientation = Field<uint16_t>(TIFFTAG_ORIENTATION, 1);
        m_info.orientation = orientation >= 1 && orientation <= 8 ? orientation : 1;
        const uint16_t unit = Field<uint16_t>(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        const double scale = unit == RESUNIT_CENTIMETER ? 2.54 : 1;  // scanners that leave the unit out mean inches
        const float x = Field<float>(TIFFTAG_XRESOLUTION, 0), y = Field<float>(TIFFTAG_YRESOLUTION, 0);
        if (std::isfinite(x) && std::isfinite(y) && x > 0 && y > 0) {
            m_info.xDpi = x * scale;
            m_info.yDpi = y * scale;
        }
    }

    void ChooseForm() {
        const bool wholeBits = m_bits == 1 || m_bits == 2 || m_bits == 4 || m_bits == 8 || m_bits == 16;
        const bool integers = Field<uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT) == SAMPLEFORMAT_UINT;
        const bool grey = m_photometric == PHOTOMETRIC_MINISWHITE || m_photometric == PHOTOMETRIC_MINISBLACK;
        m_form = Form::kByLibrary;
        if (wholeBits && integers) {
            if (grey && m_bits == 1 && m_samples == 1) m_form = Form::kOneBit;
            else if (grey) m_form = Form::kGray;
            else if (m_photometric == PHOTOMETRIC_PALETTE && m_samples == 1 && m_bits <= 8) ReadPalette();
            else if (m_photometric == PHOTOMETRIC_RGB && m_samples >= 3) m_form = Form::kColor;
            else if (m_photometric == PHOTOMETRIC_SEPARATED && m_samples >= 4) m_form = Form::kInks;
            else if ((m_photometric == PHOTOMETRIC_CIELAB || m_photometric == PHOTOMETRIC_ICCLAB) && m_samples >= 3)
                m_form = Form::kLab;
            else if (m_photometric == PHOTOMETRIC_YCBCR && m_compression == COMPRESSION_JPEG && m_samples == 3 &&
                     !m_separate)
                m_form = Form::kColor;  // the JPEG decoder converts
        }
        m_inverted = m_photometric == PHOTOMETRIC_MINISWHITE;
        if (HasSamples()) {
            uint16_t count = 0;
            uint16_t* kinds = nullptr;
            const uint16_t colors = Colors();
            if (m_samples > colors && TIFFGetFieldDefaulted(m_tiff.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds) &&
                count > 0) {
                m_alpha = kinds[0] != EXTRASAMPLE_UNSPECIFIED;
                m_premultiplied = kinds[0] == EXTRASAMPLE_ASSOCALPHA;
            }
        }
        m_info.bitsPerPixel = m_form == Form::kOneBit                                 ? 1
                              : m_form == Form::kGray || m_form == Form::kPaletteGray ? 8
                                                                                      : 24;
    }

    /// Samples of a pixel without its transparency.
    uint16_t Colors() const { return m_form == Form::kGray ? 1 : m_form == Form::kInks ? 4 : 3; }
    bool HasSamples() const {
        return m_form == Form::kGray || m_form == Form::kColor || m_form == Form::kInks || m_form == Form::kLab;
    }

    void ReadPalette() {
        uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
        if (!TIFFGetField(m_tiff.get(), TIFFTAG_COLORMAP, &red, &green, &blue)) return;
        const size_t count = size_t{1} << m_bits;
        bool large = false, grey = true;
        for (size_t i = 0; i < count; ++i) large |= red[i] > 255 || green[i] > 255 || blue[i] > 255;
        const int shift = large ? 8 : 0;  // some writers use 8 bits in the 16
        for (size_t i = 0; i < count; ++i) {
            m_palette[i] = {static_cast<uint8_t>(red[i] >> shift), static_cast<uint8_t>(green[i] >> shift),
                            static_cast<uint8_t>(blue[i] >> shift)};
            grey &= m_palette[i][0] == m_palette[i][1] && m_palette[i][1] == m_palette[i][2];
        }
        m_form = grey ? Form::kPaletteGray : Form::kPaletteColor;
        if (m_bits == 1 && grey && m_palette[0][0] + m_palette[1][0] == 255 && m_palette[0][0] % 255 == 0) {
            m_form = Form::kOneBit;
            if (m_palette[0][0] == 255) m_photometric = PHOTOMETRIC_MINISWHITE;
        }
    }

    Status Prepare() {
        if (m_photometric == PHOTOMETRIC_YCBCR && m_form == Form::kColor)
            TIFFSetField(m_tiff.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        PrepareColours();
        const uint64_t width = m_info.width;
        if (m_tiled) {
            m_tileWidth = Field<uint32_t>(TIFFTAG_TILEWIDTH, 0);
            m_bandRows = Field<uint32_t>(TIFFTAG_TILELENGTH, 0);
            if (m_tileWidth == 0 || m_bandRows == 0) return Error{m_source->name + ": the tiles have no size."};
        } else {
            // Rows come one by one, unless colours lie in separate strips or the library converts.
            m_bandRows = m_separate || m_form == Form::kByLibrary
                             ? std::min(m_info.height, Field<uint32_t>(TIFFTAG_ROWSPERSTRIP, m_info.height))
                             : 1;
            if (m_bandRows == 0) m_bandRows = m_info.height;
        }
        if (m_form == Form::kByLibrary) {
            char reason[1024] = "";
            if (!TIFFRGBAImageOK(m_tiff.get(), reason))
                return Error{m_source->name + ": this kind of TIFF can't be read (" + reason + ")."};
            m_bandStride = width * 4;
        } else {
            m_planeStride = (width * m_bits * (m_separate ? 1 : m_samples) + 7) / 8;
            m_bandStride = m_separate ? m_planeStride * m_samples : m_planeStride;
            if (!m_tiled)
                m_bandStride =
                    std::max<uint64_t>(m_bandStride, static_cast<uint64_t>(TIFFScanlineSize64(m_tiff.get())));
        }
        const uint64_t size = m_bandStride * std::min(m_bandRows, m_info.height);
        if (size > kMaxPictureBuffer) return Error{m_source->name + ": the picture's strips are too large."};
        m_band.resize(size);
        m_plain = !m_tiled && m_bandRows == 1 && HasPlainSamples() && m_bandStride == RowBytes();
        return {};
    }

    void PrepareColours() {
        using Stored = PictureColours::Stored;
        if (m_facts) return;
        m_facts.emplace();
        const bool palette = m_form == Form::kPaletteColor;
        if (!palette && (!HasSamples() || m_form == Form::kGray)) return;
        uint32_t size = 0;
        const uint8_t* profile = nullptr;
        if (!TIFFGetField(m_tiff.get(), TIFFTAG_ICCPROFILE, &size, &profile)) size = 0;
        const Stored stored = m_form == Form::kInks ? Stored::Inks : m_form == Form::kLab ? Stored::Lab : Stored::Rgb;
        m_colours = PictureColours::Create(stored, {profile, size}, &*m_facts);
        if (m_form == Form::kInks) m_inks.resize(size_t{m_info.width} * 4);
        if (palette && m_colours) m_colours->Convert(m_palette[0].data(), m_palette[0].data(), m_palette.size());
    }

    /// The next row, row of tiles or strip.
    Status ReadBand() {
        m_bandStart = m_next;
        m_bandEnd = std::min<uint64_t>(uint64_t{m_next} + m_bandRows, m_info.height);
        m_error = kMissing;
        const bool read = m_form == Form::kByLibrary ? ReadConverted() : m_tiled ? ReadTiles() : ReadStrip();
        // The library goes on behind damaged fax codes, with garbage; only a bad end does no harm.
        const bool fax = m_compression >= COMPRESSION_CCITTRLE && m_compression <= COMPRESSION_CCITTFAX4;
        if (!read || (fax && m_error != kMissing && m_bandEnd < m_info.height)) return Damaged();
        return {};
    }

    bool ReadStrip() {
        if (!m_separate) return TIFFReadScanline(m_tiff.get(), m_band.data(), m_next) == 1;
        const size_t rows = m_bandEnd - m_bandStart;
        m_piece.resize(std::max<size_t>(m_planeStride * rows, static_cast<size_t>(TIFFStripSize64(m_tiff.get()))));
        for (uint16_t plane = 0; plane < m_samples; ++plane) {
            const uint32_t strip = TIFFComputeStrip(m_tiff.get(), m_next, plane);
            if (TIFFReadEncodedStrip(m_tiff.get(), strip, m_piece.data(), static_cast<tmsize_t>(m_planeStride * rows)) <
                0)
                return false;
            for (size_t y = 0; y < rows; ++y)
                std::memcpy(&m_band[y * m_bandStride + plane * m_planeStride], &m_piece[y * m_planeStride],
                            m_planeStride);
        }
        return true;
    }

    bool ReadTiles() {
        const uint64_t tileStride = TIFFTileRowSize64(m_tiff.get());
        const uint64_t tileSize = TIFFTileSize64(m_tiff.get());
        if (tileStride == 0 || tileSize == 0 || tileSize > kMaxPictureBuffer) return false;
        m_piece.resize(tileSize);
        const size_t rows = m_bandEnd - m_bandStart;
        for (uint16_t plane = 0; plane < (m_separate ? m_samples : 1); ++plane) {
            uint8_t* target = m_band.data() + plane * m_planeStride;
            for (uint64_t x = 0; x < m_info.width; x += m_tileWidth) {
                if (TIFFReadTile(m_tiff.get(), m_piece.data(), static_cast<uint32_t>(x), m_next, 0, plane) < 0)
                    return false;
                // Tiles are multiples of 16 wide, so that each begins at a whole byte.
                const size_t left = x * m_bits * (m_separate ? 1 : m_samples) / 8;
                const size_t count = std::min<size_t>(tileStride, m_planeStride - left);
                for (size_t y = 0; y < rows && (y + 1) * tileStride <= tileSize; ++y)
                    std::memcpy(target + y * m_bandStride + left, &m_piece[y * tileStride], count);
            }
        }
        return true;
    }

    /// Rare colour spaces: the library gives red, green, blue and transparency, the lowest row first.
    bool ReadConverted() {
        const size_t rows = m_bandEnd - m_bandStart;
        if (!m_tiled) {
            m_raster.resize(size_t{m_info.width} * m_bandRows);
            if (!TIFFReadRGBAStrip(m_tiff.get(), m_next, m_raster.data())) return false;
            for (size_t y = 0; y < rows; ++y)
                std::memcpy(&m_band[y * m_bandStride], &m_raster[(rows - 1 - y) * m_info.width], m_bandStride);
            return true;
        }
        const uint64_t pixels = uint64_t{m_tileWidth} * m_bandRows;
        if (pixels > kMaxPictureBuffer / 4) return false;
        m_raster.resize(pixels);
        for (uint64_t x = 0; x < m_info.width; x += m_tileWidth) {
            if (!TIFFReadRGBATile(m_tiff.get(), static_cast<uint32_t>(x), m_next, m_raster.data())) return false;
            const size_t count = std::min<uint64_t>(m_tileWidth, m_info.width - x) * 4;
            for (size_t y = 0; y < rows; ++y)
                std::memcpy(&m_band[y * m_bandStride + x * 4], &m_raster[(m_bandRows - 1 - y) * m_tileWidth], count);
        }
        return true;
    }

    /// One sample as 8 bits.
    uint8_t Sample(const uint8_t* row, size_t x, size_t sample) const {
        const uint8_t* from = m_separate ? row + sample * m_planeStride : row;
        const size_t i = m_separate ? x : x * m_samples + sample;
        switch (m_bits) {
            case 8: return from[i];
            case 16: {
                uint16_t value;
                std::memcpy(&value, from + i * 2, 2);
                return static_cast<uint8_t>(value >> 8);
            }
            default: {
                const unsigned mask = (1u << m_bits) - 1;
                const unsigned value = from[i * m_bits / 8] >> (8 - m_bits - i * m_bits % 8) & mask;
                return static_cast<uint8_t>(value * 255 / mask);
            }
        }
    }
    uint8_t Index(const uint8_t* row, size_t x) const {
        if (m_bits == 8) return row[x];
        return static_cast<uint8_t>(row[x * m_bits / 8] >> (8 - m_bits - x * m_bits % 8) & ((1u << m_bits) - 1));
    }

    void Convert(const uint8_t* in, std::span<uint8_t> row) {
        const size_t width = m_info.width;
        switch (m_form) {
            case Form::kOneBit: {
                const uint8_t flip = m_photometric == PHOTOMETRIC_MINISWHITE ? 0 : 0xFF;
                const size_t bytes = (width + 7) / 8;
                for (size_t i = 0; i < bytes; ++i) row[i] = in[i] ^ flip;
                if (width % 8) row[bytes - 1] &= static_cast<uint8_t>(0xFF << (8 - width % 8));
                break;
            }
            case Form::kPaletteGray:
                for (size_t x = 0; x < width; ++x) row[x] = m_palette[Index(in, x)][0];
                break;
            case Form::kPaletteColor:
                for (size_t x = 0; x < width; ++x) std::memcpy(&row[x * 3], m_palette[Index(in, x)].data(), 3);
                break;
            case Form::kGray:
            case Form::kColor:
            case Form::kInks:
            case Form::kLab: ConvertSamples(in, row); break;
            case Form::kByLibrary:
                for (size_t x = 0; x < width; ++x)  // already multiplied with the transparency
                    for (size_t c = 0; c < 3; ++c)
                        row[x * 3 + c] = static_cast<uint8_t>(std::min(255, in[x * 4 + c] + 255 - in[x * 4 + 3]));
                break;
        }
    }

    /// They are stored as ReadRow gives them.
    bool HasPlainSamples() const {
        const bool colour = m_form == Form::kColor;
        return (colour || m_form == Form::kGray) && m_bits == 8 && m_samples == (colour ? 3 : 1) && !m_separate &&
               !m_inverted;
    }

    void ConvertSamples(const uint8_t* in, std::span<uint8_t> row) {
        const size_t width = m_info.width, colors = Colors(), shown = std::min<size_t>(colors, 3);
        uint8_t* const pixels = m_form == Form::kInks ? m_inks.data() : row.data();
        if (m_bits == 8 && m_samples == colors && !m_separate && !m_inverted) {
            std::memcpy(pixels, in, width * colors);
        } else {
            const uint8_t flip = m_inverted ? 0xFF : 0;
            for (size_t x = 0; x < width; ++x)
                for (size_t c = 0; c < colors; ++c) pixels[x * colors + c] = Sample(in, x, c) ^ flip;
        }
        if (m_premultiplied) {
            for (size_t x = 0; x < width; ++x)
                if (const int alpha = Sample(in, x, colors); alpha != 0 && alpha != 255)
                    for (uint8_t& value : std::span(pixels + x * colors, colors))
                        value = static_cast<uint8_t>(std::min(255, (value * 255 + alpha / 2) / alpha));
        }
        if (m_photometric == PHOTOMETRIC_CIELAB)  // the two colours around 0
            for (size_t x = 0; x < width; ++x) pixels[3 * x + 1] ^= 0x80, pixels[3 * x + 2] ^= 0x80;
        if (m_colours) m_colours->Convert(pixels, row.data(), width);
        if (!m_alpha) return;
        for (size_t x = 0; x < width; ++x) {
            const uint8_t alpha = Sample(in, x, colors);
            for (uint8_t& value : row.subspan(x * shown, shown)) value = OnWhite(value, alpha);
        }
    }

    std::unique_ptr<PictureSource> m_source;
    std::string m_error;
    TiffHandle m_tiff;
    PictureInfo m_info;
    uint16_t m_bits = 1, m_samples = 1, m_compression = 1, m_photometric = 0;
    bool m_separate = false, m_tiled = false, m_inverted = false, m_alpha = false, m_premultiplied = false;
    bool m_plain = false;  // rows need no conversion
    Form m_form = Form::kByLibrary;
    std::array<std::array<uint8_t, 3>, 256> m_palette{};
    std::unique_ptr<const PictureColours> m_colours;  // null: they come as they are
    std::optional<ColourFacts> m_facts;               // once the colours are prepared
    std::vector<uint8_t> m_inks;                      // of a row

    // What was read last: rows [m_bandStart, m_bandEnd).
    std::vector<uint8_t> m_band, m_piece;
    std::vector<uint32_t> m_raster;
    uint64_t m_bandStride = 0, m_planeStride = 0;
    uint32_t m_bandRows = 0, m_tileWidth = 0, m_bandStart = 0, m_next = 0;
    uint64_t m_bandEnd = 0;
};

}  // namespace

PictureResult OpenTiff(std::unique_ptr<PictureSource> source, int page) {
    auto reader = std::make_unique<TiffReader>(std::move(source));
    if (const Status started = reader->Start(page); !started) return started.Failure();
    return PictureResult(std::move(reader));
}
