#pragma once

#include <memory>
#include <string>

#include "platform/files.h"
#include "render/writers/vector_page.h"

/// Writes a sheet of drawings as an HP-GL/2 plot file; pictures lie in it as RTL raster. The file takes its place in
/// Close; dropping the writer earlier leaves what was there.
class CPltWriter {
public:
    Status Open(const std::string& path);
    /// Once.
    Status Write(const _tagVectorPageLayout& sheet);
    Status Close();

private:
    std::unique_ptr<ReplacingFile> m_file;
};
