#pragma once

#include "readers/core/vector_file.h"

/// Reads one sheet of a DWF package, or a W2D drawing without a package.
class CDwfFile : public CVectorFile {
public:
    bool LoadFile(const std::string& path, loadParamBlk_t& params) override;

private:
    Status ReadInto(const std::string& path, loadParamBlk_t& params);
};

struct DwfFileInfo {
    int pages = 1;
    double width = 0, height = 0;  // of the page's paper, inches
    bool isSheet = false;          // the paper is surely the sheet: other programs often name any
};
/// Looks at the paper without reading the drawing.
Result<DwfFileInfo> GetDwfFileInfo(const std::string& path, int page, const std::string& password = {});
