/*
 * Finds the size of a drawing in inches and its number of pages, from a vector reader when the
 * file type has one and otherwise, for pictures only, from the file check.
 */
#include "jobs/editor/drawing_size.h"

#include <algorithm>

#include "app/core/settings.h"
#include "jobs/files/file_checker.h"
#include "platform/paths.h"
#include "readers/factory/create_vector_file.h"

Result<DrawingSize> MeasureDrawing(const std::string& path, int fileType, const std::function<bool()>& isStopped) {
    const Error unreadable{path + ": this kind of file can't be measured."};
    const int option = CSettingsManager().GetDWFUsePaperSettings() ? loadParamBlk_t::kUsePaperSettings : 0;
    if (const auto reader = CreateVectorFile(fileType)) {
        // Each progress call asks isStopped anew. Keeping a reference is enough, since the reader
        // doesn't outlive this function.
        reader->progress = [&isStopped](int, int64_t, bool& cancel) { cancel = isStopped(); };
        loadParamBlk_t load{.options = option};
        if (!reader->LoadFile(path, load)) return Error{reader->Failure()};
        IntSize size;
        reader->GetLogicalSize(size, 0);
        // The reader gives plot units, so both sides are divided by the units per inch. A load
        // that reports 0 pages still counts as one.
        return DrawingSize{static_cast<float>(size.cx) / kPlotUnitsPerInch, static_cast<float>(size.cy) / kPlotUnitsPerInch,
                           std::max(1, load.pages)};
    }
    if (fileType != kFilePicture) return unreadable;
    tagFileCheckInfo info;
    if (CFileChecker().CheckFile(path, info) != 0 || info.fileType == kFileUnknown) return unreadable;
    return DrawingSize{static_cast<float>(info.width / info.xResolution), static_cast<float>(info.height / info.yResolution),
                       info.pageCount};
}
