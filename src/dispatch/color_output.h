#pragma once

#include <memory>
#include <string>

#include "dispatch/dispatch_info.h"
#include "render/writers/color_sheets.h"

class CRasterConvertor;

/// How a device takes coloured sheets.
struct ColorOutput {
    enum Kind {
        kNone = 0,
        kCanon = 1,
        kDesignJet = 2,
        kTiff = 3,
        kDroplet720 = 4,
        kByhx720 = 5,
        kDroplet = 6,
        kByhx = 7,
        kPageWide = 8
    };
    int kind = kNone;
    bool grayOutput = false;  // of TIFF files
};

/// Whether the device takes all sheets of a job in the file of the first one.
bool JoinsSheets(int colorKind);

/// Draws a file in colours and writes it in the form that the device takes. `deviceJob` holds the job of sheets that
/// are joined; it has to be ended after the last one. Of these one at a time.
Status WriteColorSheet(CRasterConvertor& convertor, const std::string& path, const std::string& outputPath,
                       const CJobFileDef& file, const ColorOutput& output,
                       std::unique_ptr<ColorSheetWriter>& deviceJob);
