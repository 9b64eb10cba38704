/*
 * Each maker takes the same job and passes sole ownership of a sheet writer to its caller, who
 * then works through ColorSheetWriter whichever format was picked.
 */
#pragma once

#include "render/writers/color_sheets.h"

std::unique_ptr<ColorSheetWriter> MakeTiffRgbWriter(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakeTiffGray8Writer(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakeTiffGray2Writer(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakePdfWriter(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakeRtlWriter(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakeCpcaWriter(const ColorJob& job);
std::unique_ptr<ColorSheetWriter> MakeDesignJetWriter(const ColorJob& job);
