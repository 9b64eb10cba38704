#pragma once

#include "readers/core/vector_file.h"

/// Reads a page that was stored as a display list.
class CInterPlot : public CVectorFile {
public:
    bool LoadFile(const std::string& path, loadParamBlk_t& params) override;
    /// The same for a file that is in memory; `name` is for messages.
    bool LoadData(std::string_view data, const std::string& name, loadParamBlk_t& params);
};

/// Fails for anything that isn't whole; the page then holds what stands before the fault.
Status ReadInterPlotPage(_tagPlotPage& page, std::string_view data, const std::string& name);
