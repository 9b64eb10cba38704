#pragma once

#include <memory>
#include <string>

#include "platform/gdi/bitmap.h"
#include "render/writers/color_print_options.h"

// Coloured and grey sheets on their way into files and print jobs.

struct ColorSheet {
    std::string path;
    IntSize size;  // pixels
    int dpi = 400;
    _tagColorPrintSettings settings = {};
};

/// Takes the sheets of a job, each in bands from the top down. After a failure, or dropped before its end, it leaves
/// nothing of the file that it was writing.
class ColorSheetWriter {
public:
    virtual ~ColorSheetWriter() = default;
    virtual Status StartSheet(const ColorSheet& sheet) = 0;
    /// 8 (greys) or 24 bits per pixel, as the writer takes them. The pixels change.
    virtual Status WriteBand(DeviceBitmap& band) = 0;
    virtual Status EndSheet() = 0;
    /// All sheets of a job for a printer go into the file of its first one, which is there after this. For the others,
    /// and when it was called before, there is nothing to do.
    virtual Status EndDeviceRasterJob() { return {}; }
    /// What is wrong with the colours of the sheet though it can be printed.
    const std::string& Notice() const { return m_notice; }

protected:
    std::string m_notice;
};

enum class ColorFormat {
    CanonCpca = 1,
    DesignJet = 2,
    TiffRgb = 3,
    TiffGray8 = 6,
    TiffGray2 = 7,
    // One-page files.
    Pdf = 16,
    Rtl = 17,
};
struct ColorJob {
    std::string name = {};
    int roll = 0;
    std::string module = {};  // takes the place of the usual one
};
std::unique_ptr<ColorSheetWriter> CreateColorSheetWriter(ColorFormat format, const ColorJob& job);
