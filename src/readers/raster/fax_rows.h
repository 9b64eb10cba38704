#pragma once

#include <vector>

#include "readers/raster/raster_rows.h"

// Rows in the codings of ITU-T T.4 (Group 3) and T.6 (Group 4). Bits are read from the highest of each byte on; set
// bits are black. Damaged rows are white from the fault on. A row that the data cuts off is written, but not counted.

enum class FaxCoding { Group3, Group3TwoD, Group4 };

/// The rows of `width` pixels that follow one another from rows.row on; whole rows of the block are filled. Without
/// bits all rows of the data are counted.
DecodedRows DecodeFaxRows(FaxCoding coding, std::span<const uint8_t> data, uint32_t width, const RasterRows& rows);

// The same with the width in front of the coded rows, in 4 bytes, highest first. Nothing is decoded below 5 bytes.
DecodedRows DecodeFaxG3Rows(std::span<const uint8_t> data, const RasterRows& rows);
DecodedRows DecodeFaxG3TwoDRows(std::span<const uint8_t> data, const RasterRows& rows);
DecodedRows DecodeFaxG4Rows(std::span<const uint8_t> data, const RasterRows& rows);

/// Sets bits, the highest bit of a byte first; what lies beyond the row is left out.
void SetBitRun(std::span<uint8_t> row, size_t start, size_t count);
/// `changes` are the pixels at which white and black runs end, in turn.
void FillBlackRuns(std::span<uint8_t> row, std::span<const uint32_t> changes);
