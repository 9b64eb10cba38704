#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

class CRasterConvertor;

/// Writes a file as drawing commands of the type, with its colours. The output has the type's extension.
Status WriteVectorFile(CRasterConvertor& convertor, const std::string& path, const std::string& outputPath,
                       const CJobFileDef& file, int outputType);
