#pragma once

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>

#include "kits/pictures.h"

// The readers behind PictureReader. Each takes what PictureSource opened.

using PictureResult = Result<std::unique_ptr<PictureReader>>;

struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

/// A file on disk or in memory, read through one stream.
struct PictureSource {
    std::string name;   // for messages
    std::string bytes;  // of a file in memory; has to outlive the stream
    std::unique_ptr<std::FILE, FileCloser> file;
};

PictureResult OpenTiff(std::unique_ptr<PictureSource> source, int page);
PictureResult OpenPng(std::unique_ptr<PictureSource> source);
PictureResult OpenJpeg(std::unique_ptr<PictureSource> source);
PictureResult OpenBmp(std::unique_ptr<PictureSource> source);
/// By the first 2048 bytes.
bool IsCals(std::string_view head);
PictureResult OpenCals(std::unique_ptr<PictureSource> source);
PictureResult OpenWithQt(std::unique_ptr<PictureSource> source, int page);

/// What cameras and scanners write beside the picture: sets orientation, and the resolution when it is still unknown.
void ReadExif(std::span<const uint8_t> exif, PictureInfo& info);

/// More than this is never held in memory at once.
inline constexpr uint64_t kMaxPictureBuffer = uint64_t{1} << 30;
inline constexpr uint32_t kMaxPictureSide = 1'000'000;

/// A colour with transparency on white paper.
inline uint8_t OnWhite(uint8_t value, uint8_t alpha) {
    return static_cast<uint8_t>((value * alpha + 255 * (255 - alpha) + 127) / 255);
}
