#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

struct HpglContext;

/// What the headers of a file said last.
struct PjlJobInfo {
    int resolution = 300;         // dots per inch
    int paperLength = 0, paperWidth = 0;
    std::string language;         // upper case, without blanks
    /// 1 PCL, 2 PCL3GUI, 0 any other.
    int PclMode() const { return Speaks("PCL3GUI") ? 2 : Speaks("PCL") ? 1 : 0; }
    bool Speaks(std::string_view name) const { return language.find(name) != std::string::npos; }
};

/// Reads "@PJL" lines from the position, which ends behind them. 2 when the job goes on in HP-GL/2 and 7 when in TIFF,
/// else 0.
int ParsePjlHeader(std::string_view data, size_t& position, PjlJobInfo& job);

/// True at the escape sequences of a raster or PCL that no "ESC%0A" has announced.
bool StartsPcl(std::string_view data, size_t position);

/// Takes CGM metafiles ("BEGMF" to "ENDMF") out of the data; a TIFF right behind one becomes a section ESC%9A. The
/// answer holds the offsets where something was cut, and the final length.
std::vector<size_t> FindMetafileMarkers(std::string& data);

// A TIFF becomes an image on the current page; the position ends behind it. One that can't be decoded leaves none.
/// From the "II*" at the position to the next ESC%-12345.
void LoadTiffToUel(std::string_view data, size_t& position, HpglContext& context);
/// Behind the "A" of ESC%9A, to the next cut.
void LoadEmbeddedTiff(std::string_view data, size_t& position, const std::vector<size_t>& cuts, HpglContext& context);
