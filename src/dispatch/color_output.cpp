#include "dispatch/color_output.h"

Status WriteColorSheet(CRasterConvertor&, const std::string& path, const std::string&, const CJobFileDef&, const ColorOutput&) {
    return Error{path + ": colour output is not available."};
}
