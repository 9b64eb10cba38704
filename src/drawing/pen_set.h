#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// A pen set says how each of the 256 pens of a drawing is rendered. The record is the one form of it in memory, and a
// ".ppn" file holds it byte for byte. Fields named "reserved" are carried along unchanged.

/// Set: the property comes from the drawing, not from the pen set. Bit 6 is a switch of its own.
enum PenSetOption : uint32_t {
    kWidthFromDrawing = 1,
    kColourFromDrawing = 2,
    kFillFromDrawing = 4,
    kLineTypeFromDrawing = 8,
    kCapsFromDrawing = 16,
    kMergeFromDrawing = 32,
    kShadedHalftone = 64,
};

enum PenEffect : int32_t { kEffectTransparent = 168, kEffectXor = 204, kEffectOpaque = 252 };

struct PenEntry {
    uint8_t enabled;       // the pen is in use; in the template: the set is
    uint8_t reserved1[3];
    int32_t penNumber;     // in the template: the pen drawn with last
    uint8_t drawn;         // 0 = strokes of this pen are left out
    uint8_t reserved9[3];
    uint32_t colour;       // 0x00BBGGRR
    int32_t widthUnit;     // LengthUnit
    float width;
    int32_t endCap;        // as MarkerLineEnd: round, square, flat
    int32_t effect;        // PenEffect
    uint32_t flags;        // PenSetOption; those of the template hold for the whole set
    int32_t greyIndex;     // 0 to 16, -1 none
    int32_t reserved40;
    char patternName[32];
    int32_t lineStyle;     // 0 solid, 1 dash, 2 dot, 3 dash-dot, 4 dash-dot-dot
    int32_t reserved80;
    int16_t reserved84;
    uint8_t reserved86[2];
    int32_t join;          // as MarkerLineJoin: round, bevel, miter
    float miterLimit;
    uint8_t reserved96[12];
};
static_assert(sizeof(PenEntry) == 108);
static_assert(offsetof(PenEntry, penNumber) == 4 && offsetof(PenEntry, drawn) == 8 && offsetof(PenEntry, colour) == 12);
static_assert(offsetof(PenEntry, widthUnit) == 16 && offsetof(PenEntry, width) == 20);
static_assert(offsetof(PenEntry, endCap) == 24);
static_assert(offsetof(PenEntry, effect) == 28 && offsetof(PenEntry, flags) == 32);
static_assert(offsetof(PenEntry, greyIndex) == 36);
static_assert(offsetof(PenEntry, patternName) == 44 && offsetof(PenEntry, lineStyle) == 76);
static_assert(offsetof(PenEntry, reserved80) == 80 && offsetof(PenEntry, reserved84) == 84);
static_assert(offsetof(PenEntry, join) == 88 && offsetof(PenEntry, miterLimit) == 92);

struct _tagStructPenSet {
    static constexpr int kPens = 256;

    char tag[8];               // "00DV0028", without a zero
    int32_t penCount;          // 0 to 256
    float minimumWidth;        // device pixels, 0 none
    float maximumWidth;
    uint8_t scaleWidths;
    uint8_t reserved21;
    int16_t rasterDither;      // 1 error diffusion, 2 ordered, 3 clustered
    int32_t intensity;         // 1 to 100
    int16_t vectorDither;      // 0 shades of grey, 1 error diffusion, 2 fine dots, 3 GS type, 4 custom
    uint8_t whiteAsBlack;
    uint8_t fineShades;        // 0 = 16 shades, 1 = 64
    uint8_t rasterScaling;     // 0 line drawings, 1 photos and screens
    uint8_t colourDither;      // render in colour, then dither to black and white
    uint8_t reserved34[30];
    PenEntry defaultPen;       // the template; also carries the options and the state of the whole set
    PenEntry pens[kPens];
    int16_t trailingRecords;   // in a file: records of 168 bytes after this one
    uint8_t reserved27822[2];

    /// The options of the set.
    bool FromDrawing(PenSetOption option) const { return (defaultPen.flags & option) != 0; }
    /// Pen 0 for a number outside 0 to 255.
    const PenEntry& Pen(int number) const { return pens[number >= 0 && number < kPens ? number : 0]; }
    PenEntry& Pen(int number) { return pens[number >= 0 && number < kPens ? number : 0]; }
};
static_assert(sizeof(_tagStructPenSet) == 27824);
static_assert(offsetof(_tagStructPenSet, penCount) == 8 && offsetof(_tagStructPenSet, minimumWidth) == 12);
static_assert(offsetof(_tagStructPenSet, maximumWidth) == 16 && offsetof(_tagStructPenSet, scaleWidths) == 20);
static_assert(offsetof(_tagStructPenSet, rasterDither) == 22 && offsetof(_tagStructPenSet, intensity) == 24);
static_assert(offsetof(_tagStructPenSet, vectorDither) == 28 && offsetof(_tagStructPenSet, whiteAsBlack) == 30);
static_assert(offsetof(_tagStructPenSet, fineShades) == 31 && offsetof(_tagStructPenSet, rasterScaling) == 32);
static_assert(offsetof(_tagStructPenSet, colourDither) == 33 && offsetof(_tagStructPenSet, defaultPen) == 64);
static_assert(offsetof(_tagStructPenSet, pens) == 172 && offsetof(_tagStructPenSet, trailingRecords) == 27820);

/// The colour 0x00BBGGRR of pens 0 to 255 where nothing else is said, in pen sets and in drawings.
extern const uint32_t kDefaultPenColours[256];
/// What a plotter draws with a pen of that colour when the drawing gave none: it has no white pen.
constexpr uint32_t DefaultInk(uint32_t colour) { return colour == 0xFFFFFF ? 0 : colour; }

/// Fills the record with the values of a new pen set, and gives it back.
_tagStructPenSet& CreateEmptyPenTable(_tagStructPenSet& penSet);

/// 0 ".ppn", 1 ".pen", 2 ".ctb" and ".stb", -1 any other name.
int GetPenFileType(const std::string& path);
/// 0 done; -1 unknown name, unreadable file or no plot-style library; -2 not a whole pen set, or more than 256 pens;
/// -3 cut off behind the pen set. What can't be used in a value is replaced by its default.
int LoadPenTable(const std::string& path, _tagStructPenSet& penSet);
/// By that result: one that is cut off behind its pens does its work.
constexpr bool IsPenSetUsable(int result) { return result == 0 || result == -3; }
/// Only ".ppn". 0 done; -1 another name, or the file can't be made; -2 not written, the old file is kept.
int SavePenTable(const std::string& path, const _tagStructPenSet& penSet);
// The readers that LoadPenTable chooses from.
int LoadKestrinPenFile(const std::string& path, _tagStructPenSet& penSet);
int LoadPlotStyleTable(const std::string& path, _tagStructPenSet& penSet);
