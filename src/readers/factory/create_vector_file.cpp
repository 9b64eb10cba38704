#include "readers/factory/create_vector_file.h"

#include <algorithm>

#include "readers/hpgl/hpgl2_reader.h"
#include "readers/pdf/pdf_file_render.h"

namespace {

template <class Reader>
std::unique_ptr<CVectorFile> Make() {
    return std::make_unique<Reader>();
}

struct ReaderType {
    int fileType;
    std::unique_ptr<CVectorFile> (*make)();
};
constexpr ReaderType kReaders[] = {
    {2, Make<CHPGL2>},          {3, Make<CHPGL2>},          {17, Make<CHPGL2>},
    {5, Make<CPDFFileRender>}, {16, Make<CPDFFileRender>}, {27, Make<CPDFFileRender>},
};

}  // namespace

std::unique_ptr<CVectorFile> CreateVectorFile(int fileType) {
    const auto* const found = std::ranges::find(kReaders, fileType, &ReaderType::fileType);
    return found == std::end(kReaders) ? nullptr : found->make();
}
