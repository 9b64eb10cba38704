/*
 * Hands a file to the convertor and turns a negative result into an error that carries the
 * convertor's own message.
 */
#include "dispatch/vector_output.h"

#include "render/convert/raster_convertor.h"

Status WriteVectorFile(CRasterConvertor& convertor, const std::string& path, const std::string& outputPath,
                       const CJobFileDef& file, int outputType) {
    if (convertor.ConvertToVectorFormat(path, outputPath, file, outputType) < 0) return Error{convertor.m_strError};
    return {};
}
