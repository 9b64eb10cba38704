#include "readers/hpgl/pjl.h"

#include <algorithm>

int ParsePjlHeader(std::string_view, size_t&, PjlJobInfo&) { return 0; }

std::vector<size_t> FindMetafileMarkers(std::string& data) { return {data.size()}; }

void LoadTiffToUel(std::string_view data, size_t& position, HpglContext&) {
    position = std::min(data.find("\x1b%-12345", position), data.size());
}

void LoadEmbeddedTiff(std::string_view data, size_t& position, const std::vector<size_t>& cuts, HpglContext&) {
    for (const size_t cut : cuts)
        if (cut > position) return void(position = std::min(cut, data.size()));
    position = data.size();
}
