#pragma once

#include "readers/core/vector_file.h"

/// Reads CalComp 906 and 907 plots: one page.
class CCalcomFile : public CVectorFile {
public:
    bool LoadFile(const std::string& path, loadParamBlk_t& params) override;
    /// The same for a file that is in memory; `name` is for messages.
    bool LoadData(std::string data, const std::string& name, loadParamBlk_t& params);
};
