#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

class CRasterConvertor;

/// How a device takes coloured sheets.
struct ColorOutput {
    enum Kind {
        kNone = 0, kCanon = 1, kDesignJet = 2, kTiff = 3, kDroplet720 = 4, kByhx720 = 5, kDroplet = 6, kByhx = 7, kPageWide = 8
    };
    int kind = kNone;
    int bitsPerPixel = 24;
    std::string maker = {}, model = {};
    int printerType = kNone;
    bool colorRender = false, grayOutput = false;
};

/// Draws a file in colours and writes it in the form that the device takes.
Status WriteColorSheet(CRasterConvertor& convertor, const std::string& path, const std::string& outputPath,
                       const CJobFileDef& file, const ColorOutput& output);
