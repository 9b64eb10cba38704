/*
 * Creates, loads and saves pen sets. The file extension chooses the loader: the native format is
 * the record's own bytes, the Kestrin format is converted field by field, and plot styles are
 * filled in by a library loaded at run time. The two foreign loaders start from the default table,
 * so that whatever their source lacks still has a value, and each loader passes what it read
 * through MakeUsable. Results are 0 for success and negative numbers for failures.
 */
#include "drawing/pen_set.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <fstream>
#include <limits>

#include "drawing/units.h"
#include "platform/files.h"
#include "platform/module.h"
#include "platform/text.h"

static_assert(std::endian::native == std::endian::little, "pen sets are stored as they lie in memory");

// The position is the pen number and the layout 0x00BBGGRR, so pen 1, 0x0000FF, is red.
// CreateEmptyPenTable copies the colours into the pens.
const uint32_t kDefaultPenColours[256] = {
    0x000000, 0x0000FF, 0x00FFFF, 0x00FF00, 0xFFFF00, 0xFF0000, 0xFF00FF, 0xFFFFFF,
    0x808080, 0x000080, 0x008080, 0x008000, 0x808000, 0x800000, 0x800080, 0xC0C0C0,
    0x00004C, 0x26264C, 0x000026, 0x131326, 0x003FFF, 0x7F9FFF, 0x0029A5, 0x5267A5,
    0x001F7F, 0x3F4F7F, 0x00134C, 0x262F4C, 0x000926, 0x131726, 0x007FFF, 0x7FBFFF,
    0x0052A5, 0x527CA5, 0x003F7F, 0x3F5F7F, 0x00264C, 0x26394C, 0x001326, 0x131C26,
    0x00BFFF, 0x7FDFFF, 0x007CA5, 0x5291A5, 0x005F7F, 0x3F6F7F, 0x00394C, 0x26424C,
    0x001C26, 0x132126, 0x00FFFF, 0x7FFFFF, 0x00A5A5, 0x52A5A5, 0x007F7F, 0x3F7F7F,
    0x004C4C, 0x264C4C, 0x002626, 0x132626, 0x00FFBF, 0x7FFFDF, 0x00A57C, 0x52A591,
    0x007F5F, 0x3F7F6F, 0x004C39, 0x264C42, 0x00261C, 0x132621, 0x00FF7F, 0x7FFFBF,
    0x00A552, 0x52A57C, 0x007F3F, 0x3F7F5F, 0x004C26, 0x264C39, 0x002613, 0x13261C,
    0x00FF3F, 0x7FFF9F, 0x00A529, 0x52A567, 0x007F1F, 0x3F7F4F, 0x004C13, 0x264C2F,
    0x002609, 0x132617, 0x00FF00, 0x7FFF7F, 0x00A500, 0x52A552, 0x007F00, 0x3F7F3F,
    0x004C00, 0x264C26, 0x002600, 0x132613, 0x3FFF00, 0x9FFF7F, 0x29A500, 0x67A552,
    0x1F7F00, 0x4F7F3F, 0x134C00, 0x2F4C26, 0x092600, 0x172613, 0x7FFF00, 0xBFFF7F,
    0x52A500, 0x7CA552, 0x3F7F00, 0x5F7F3F, 0x264C00, 0x394C26, 0x132600, 0x1C2613,
    0xBFFF00, 0xDFFF7F, 0x7CA500, 0x91A552, 0x5F7F00, 0x6F7F3F, 0x394C00, 0x424C26,
    0x1C2600, 0x212613, 0xFFFF00, 0xFFFF7F, 0xA5A500, 0xA5A552, 0x7F7F00, 0x7F7F3F,
    0x4C4C00, 0x4C4C26, 0x262600, 0x262613, 0xFFBF00, 0xFFDF7F, 0xA57C00, 0xA59152,
    0x7F5F00, 0x7F6F3F, 0x4C3900, 0x4C4226, 0x261C00, 0x262113, 0xFF7F00, 0xFFBF7F,
    0xA55200, 0xA57C52, 0x7F3F00, 0x7F5F3F, 0x4C2600, 0x4C3926, 0x261300, 0x261C13,
    0xFF3F00, 0xFF9F7F, 0xA52900, 0xA56752, 0x7F1F00, 0x7F4F3F, 0x4C1300, 0x4C2F26,
    0x260900, 0x261713, 0xFF0000, 0xFF7F7F, 0xA50000, 0xA55252, 0x7F0000, 0x7F3F3F,
    0x4C0000, 0x4C2626, 0x260000, 0x261313, 0xFF003F, 0xFF7F9F, 0xA50029, 0xA55267,
    0x7F001F, 0x7F3F4F, 0x4C0013, 0x4C262F, 0x260009, 0x261317, 0xFF007F, 0xFF7FBF,
    0xA50052, 0xA5527C, 0x7F003F, 0x7F3F5F, 0x4C0026, 0x4C2639, 0x260013, 0x26131C,
    0xFF00BF, 0xFF7FDF, 0xA5007C, 0xA55291, 0x7F005F, 0x7F3F6F, 0x4C0039, 0x4C2642,
    0x26001C, 0x261321, 0xFF00FF, 0xFF7FFF, 0xA500A5, 0xA552A5, 0x7F007F, 0x7F3F7F,
    0x4C004C, 0x4C264C, 0x260026, 0x261326, 0xBF00FF, 0xDF7FFF, 0x7C00A5, 0x9152A5,
    0x5F007F, 0x6F3F7F, 0x39004C, 0x42264C, 0x1C0026, 0x211326, 0x7F00FF, 0xBF7FFF,
    0x5200A5, 0x7C52A5, 0x3F007F, 0x5F3F7F, 0x26004C, 0x39264C, 0x130026, 0x1C1326,
    0x3F00FF, 0x9F7FFF, 0x2900A5, 0x6752A5, 0x1F007F, 0x4F3F7F, 0x13004C, 0x2F264C,
    0x090026, 0x171326, 0x545454, 0x767676, 0x989898, 0xBABABA, 0xDCDCDC, 0xFFFFFF,
};

namespace {

constexpr float kDefaultWidth = 0.254f;
constexpr float kDefaultMiterLimit = 5.0f;
constexpr size_t kTrailingRecordSize = 168;

// Replaces single bad values instead of rejecting the pen. -1 is kept as a grey index, since it
// means that no shade pattern is set. The name comes from a fixed-size field that a file may fill
// to the last byte, so its end is forced.
void MakeUsable(PenEntry& pen) {
    if (pen.greyIndex < -1 || pen.greyIndex > 16) pen.greyIndex = 0;
    if (!std::isfinite(pen.width)) pen.width = kDefaultWidth;
    if (!std::isfinite(pen.miterLimit)) pen.miterLimit = kDefaultMiterLimit;
    pen.patternName[sizeof pen.patternName - 1] = 0;
}

// Renderers trust these values. False when the record is no pen set at all.
bool MakeUsable(_tagStructPenSet& penSet) {
    // A count outside the array would send later loops past the pens, so it rejects the whole
    // record, while a bad width is merely set to 0.
    if (penSet.penCount < 0 || penSet.penCount > _tagStructPenSet::kPens || penSet.trailingRecords < 0) return false;
    if (!std::isfinite(penSet.minimumWidth)) penSet.minimumWidth = 0;
    if (!std::isfinite(penSet.maximumWidth)) penSet.maximumWidth = 0;
    MakeUsable(penSet.defaultPen);
    // Goes over all slots and not just the first penCount, so that a slot is usable even when the
    // count is raised later.
    for (auto& pen : penSet.pens) MakeUsable(pen);
    return true;
}

bool Read(std::istream& file, void* to, size_t count) {
    file.read(static_cast<char*>(to), static_cast<std::streamsize>(count));
    // Comparing the count treats a file that ends early as a failure, even if some bytes arrived.
    return static_cast<size_t>(file.gcount()) == count;
}

int LoadNativePenFile(const std::string& path, _tagStructPenSet& penSet) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return -1;
    _tagStructPenSet read;
    // From here on a failure leaves the caller with a zeroed record; when the file can't be
    // opened, the caller's pen set stays as it was.
    std::memset(static_cast<void*>(&penSet), 0, sizeof penSet);
    if (!Read(file, &read, sizeof read) || !MakeUsable(read)) return -2;
    // Done before the trailing records are read, so the pens are in place even when the result is
    // -3.
    penSet = read;
    for (int i = 0; i < read.trailingRecords; ++i) {
        // A file may end between two trailing records, whatever number the header gives; only a
        // record cut in the middle is an error. The records are read past and dropped.
        if (file.peek() == std::ifstream::traits_type::eof()) break;
        char record[kTrailingRecordSize];
        if (!Read(file, record, sizeof record)) return -3;
    }
    return 0;
}

// Mirrors the file's bytes, so fields can't be moved or resized; the assertion below guards the
// size and the place of penCount.
struct KestrinHeader {
    uint8_t reserved0[36];
    uint8_t scaleWidths;
    uint8_t reserved37;
    uint8_t options;
    uint8_t reserved39[9];
    int16_t penCount;
    uint8_t reserved50[2];
};
static_assert(sizeof(KestrinHeader) == 52 && offsetof(KestrinHeader, penCount) == 48);

struct KestrinPen {
    uint8_t number;
    uint8_t reserved1;
    int16_t width;      // pixels at 400 per inch
    int16_t greyIndex;
    uint8_t reserved6[32];
    uint8_t lineStyle;
    uint8_t effect;     // 0 transparent, 2 XOR, else opaque
    uint8_t red, green, blue;
    uint8_t reserved43;
};
static_assert(sizeof(KestrinPen) == 44 && offsetof(KestrinPen, lineStyle) == 38);

// Bit i of a Kestrin header stands for this option.
constexpr uint32_t kKestrinOptions[] = {kWidthFromDrawing,    kColourFromDrawing, kFillFromDrawing,
                                        kLineTypeFromDrawing, kMergeFromDrawing,  kShadedHalftone};

}  // namespace

_tagStructPenSet& CreateEmptyPenTable(_tagStructPenSet& penSet) {
    // Clears padding bytes as well as fields, which matters because SavePenTable writes the
    // record's memory as it is. It also leaves every pen with enabled at 0.
    std::memset(static_cast<void*>(&penSet), 0, sizeof penSet);
    std::memcpy(penSet.tag, "00DV0028", sizeof penSet.tag);
    penSet.penCount = _tagStructPenSet::kPens;
    penSet.scaleWidths = 1;
    penSet.rasterDither = 3;
    penSet.intensity = 50;
    PenEntry& pen = penSet.defaultPen;
    // The default pen is the template for all the others, which differ from it only in number and
    // colour. It has no number of its own, hence -1.
    pen.penNumber = -1;
    pen.drawn = 1;
    pen.widthUnit = kUnitMillimetre;
    pen.width = kDefaultWidth;
    pen.effect = kEffectOpaque;
    pen.flags = 63;
    pen.reserved40 = 32;
    pen.miterLimit = kDefaultMiterLimit;
    for (int i = 0; i < _tagStructPenSet::kPens; ++i) {
        penSet.pens[i] = pen;
        penSet.pens[i].penNumber = i;
        penSet.pens[i].colour = kDefaultPenColours[i];
    }
    return penSet;
}

int GetPenFileType(const std::string& path) {
    // The test guards the subtraction below, which would wrap around for a shorter path.
    if (path.size() < 4) return -1;
    const std::string extension = path.substr(path.size() - 4);
    if (SameNoCase(extension, ".ppn")) return 0;
    if (SameNoCase(extension, ".pen")) return 1;
    if (SameNoCase(extension, ".ctb") || SameNoCase(extension, ".stb")) return 2;
    return -1;
}

int LoadPenTable(const std::string& path, _tagStructPenSet& penSet) {
    switch (GetPenFileType(path)) {
        case 0: return LoadNativePenFile(path, penSet);
        case 1: return LoadKestrinPenFile(path, penSet);
        case 2: return LoadPlotStyleTable(path, penSet);
        default: return -1;
    }
}

int SavePenTable(const std::string& path, const _tagStructPenSet& penSet) {
    // Only the native format can be written; the other types are for reading.
    if (GetPenFileType(path) != 0) return -1;
    auto file = ReplacingFile::Create(path);
    if (!file) return -1;
    // Works on a copy, because the trailing count has to change and the caller's pen set must not.
    _tagStructPenSet record = penSet;
    record.trailingRecords = 0;  // none are kept in memory
    const auto* bytes = reinterpret_cast<const uint8_t*>(&record);
    // Commit is reached only after a complete write.
    if (!file.Value()->Write(std::span(bytes, sizeof record)) || !file.Value()->Commit()) return -2;
    return 0;
}

int LoadKestrinPenFile(const std::string& path, _tagStructPenSet& penSet) {
    // Comes before the file is opened, so even a failed load leaves the caller with the default
    // table or part of the header's settings on top of it.
    CreateEmptyPenTable(penSet);
    std::ifstream file(path, std::ios::binary);
    if (!file) return -1;
    KestrinHeader header;
    if (!Read(file, &header, sizeof header)) return -2;
    penSet.scaleWidths = header.scaleWidths == 1;
    for (unsigned i = 0; i < std::size(kKestrinOptions); ++i) {
        // The default flags have bits set already, so each option is cleared first and then set
        // again if the header has it. Flags outside the list keep their default.
        penSet.defaultPen.flags &= ~kKestrinOptions[i];
        if (header.options >> i & 1) penSet.defaultPen.flags |= kKestrinOptions[i];
    }
    KestrinPen pens[_tagStructPenSet::kPens];
    const int count = header.penCount;
    // The order of the tests matters: a negative count would turn into a huge size, and one above
    // kPens would read past the array.
    if (count < 0 || count > _tagStructPenSet::kPens || !Read(file, pens, static_cast<size_t>(count) * sizeof *pens))
        return -2;
    // Slots from count on keep the default pen and stay disabled.
    penSet.penCount = count;
    for (int i = 0; i < count; ++i) {
        const KestrinPen& from = pens[i];
        PenEntry& pen = penSet.pens[i];
        pen.enabled = 1;
        // The number stored in the file, which need not be the slot's position.
        pen.penNumber = from.number;
        // The file counts whole pixels, while the pens made by CreateEmptyPenTable hold
        // millimetres.
        pen.width = static_cast<float>(from.width * GetUnitFactor(kUnitPixel, kUnitMillimetre));
        // Values above 16 wrap, so 20 becomes 4 while 16 stays. Negative ones pass here, and
        // MakeUsable below turns those under -1 into 0.
        pen.greyIndex = from.greyIndex <= 16 ? from.greyIndex : from.greyIndex % 16;
        pen.lineStyle = from.lineStyle;
        pen.effect = from.effect == 0 ? kEffectTransparent : from.effect == 2 ? kEffectXor : kEffectOpaque;
        // Red goes into the lowest byte: red 255, green 128 and blue 0 give 0x0080FF.
        pen.colour = static_cast<uint32_t>(from.red | from.green << 8 | from.blue << 16);
        MakeUsable(pen);
    }
    return 0;
}

int LoadPlotStyleTable(const std::string& path, _tagStructPenSet& penSet) {
    // Gives LoadStyles a complete record to write into, so that fields it leaves alone hold
    // defaults.
    CreateEmptyPenTable(penSet);
    const auto library = Module::Load("ctbreader.dll");
    if (!library) return -1;
    // The function is found by name and gets a bare pointer to the record, so the library must
    // agree on the layout of _tagStructPenSet and on this signature.
    auto* const loadStyles = library.Value()->Find<int(const char*, _tagStructPenSet*)>("LoadStyles");
    if (!loadStyles) return -1;
    loadStyles(path.c_str(), &penSet);
    // The library writes straight into the caller's record, so the check runs on that record
    // itself; after -2 its contents must not be used.
    return MakeUsable(penSet) ? 0 : -2;
}
