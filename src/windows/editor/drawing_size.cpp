#include "windows/editor/drawing_size.h"

#include <algorithm>

#include "core/settings.h"
#include "jobs/file_checker.h"
#include "platform/paths.h"
#include "readers/factory/create_vector_file.h"

Result<std::vector<Sides>> MeasureDrawing(const std::string& path, int fileType,
                                          const std::function<bool()>& isStopped) {
    const Error unreadable{path + ": this kind of file can't be measured."};
    const int option = CSettingsManager().GetDWFUsePaperSettings() ? loadParamBlk_t::kUsePaperSettings : 0;
    if (const auto reader = CreateVectorFile(fileType)) {
        reader->progress = [&isStopped](int, int64_t, bool& cancel) { cancel = isStopped(); };
        loadParamBlk_t load{.options = option};
        if (!reader->LoadFile(path, load)) return Error{reader->Failure()};
        std::vector<Sides> pages(static_cast<size_t>(std::max(1, load.pages)));
        _tagQueryFileParams loaded;
        reader->QueryFile(loaded);
        for (size_t page = 0; page < pages.size(); ++page) {
            load.page = static_cast<int>(page);
            if (page > 0 && loaded.pages < load.pages && !reader->LoadFile(path, load))
                continue;  // it reads sheet by sheet
            IntSize size;
            reader->GetLogicalSize(size, static_cast<int>(page));
            pages[page] = {static_cast<float>(size.cx) / kPlotUnitsPerInch,
                           static_cast<float>(size.cy) / kPlotUnitsPerInch};
        }
        return pages;
    }
    if (fileType != kFilePicture) return unreadable;
    tagFileCheckInfo info;
    if (CFileChecker().CheckFile(path, info) != 0 || info.fileType == kFileUnknown) return unreadable;
    const Sides size{static_cast<float>(info.width / info.xResolution),
                     static_cast<float>(info.height / info.yResolution)};
    return std::vector(static_cast<size_t>(std::max(1, info.pageCount)), size);
}
