/*
 * Maps a job's file type to the reader that draws it. IsDrawing and CreateVectorFile search the
 * same table, so a type counts as a drawing exactly when it has a reader here.
 */
#include "readers/factory/create_vector_file.h"

#include <algorithm>
#include <iterator>

#include "readers/calcomp/calcomp_reader.h"
#include "readers/dwf/dwf_file.h"
#include "readers/hpgl/hpgl2_reader.h"
#include "readers/interplot/inter_plot.h"
#include "readers/pdf/pdf_file_render.h"
#include "records/job_records.h"

namespace {

template <class Reader>
std::unique_ptr<CVectorFile> Make() {
    return std::make_unique<Reader>();
}

struct ReaderType {
    JobFileType fileType;
    std::unique_ptr<CVectorFile> (*make)();
};
// Several types may share a reader, but each type needs just one row, as Find stops at the first
// match. A new type needs no change to the functions below.
constexpr ReaderType kReaders[] = {
    {kFileHpgl, Make<CHPGL2>},
    {kFileHpgl2, Make<CHPGL2>},
    {kFileRtl, Make<CHPGL2>},
    {kFilePostScript, Make<CPDFFileRender>},
    {kFilePdf, Make<CPDFFileRender>},
    {kFilePdfPages, Make<CPDFFileRender>},
    {kFileCalComp, Make<CCalcomFile>},
    {kFileCalComp907, Make<CCalcomFile>},
    {kFileInterPlot, Make<CInterPlot>},
    {kFileDwf, Make<CDwfFile>},
};

const ReaderType* Find(int fileType) {
    const auto* const found = std::ranges::find(kReaders, fileType, &ReaderType::fileType);
    return found == std::end(kReaders) ? nullptr : found;
}

}  // namespace

bool IsDrawing(int fileType) { return Find(fileType) != nullptr; }

std::unique_ptr<CVectorFile> CreateVectorFile(int fileType) {
    // Points into the static table; the caller owns the new reader alone.
    const ReaderType* const reader = Find(fileType);
    return reader ? reader->make() : nullptr;
}
