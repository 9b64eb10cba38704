#include "jobs/single_pages.h"

#include "platform/text.h"

bool IsSinglePage(const _tagJobFileInfo& record) {
    return record.page != 0 || (record.pagesExpanded != 0 && record.pageCount > 1);
}

Error CantHoldSinglePage(const _tagJobFileInfo& record) {
    return Error{Format("%s: this kind of job file can't hold a single page (%d).", ReadField(record.name).c_str(),
                        record.page + 1)};
}

Status CheckWholeFiles(const JobFileList& files) {
    for (const auto& file : files) {
        if (IsSinglePage(*file->record)) return CantHoldSinglePage(*file->record);
        if (Status overlays = CheckWholeFiles(file->overlays); !overlays) return overlays;
    }
    return {};
}
