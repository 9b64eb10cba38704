#include "jobs/files/single_pages.h"

#include "platform/text.h"

Status CheckWholeFiles(const JobFileList& files) {
    for (const auto& file : files) {
        const _tagJobFileInfo& record = *file->record;
        if (record.page != 0 || (record.pagesExpanded != 0 && record.pageCount > 1))
            return Error{Format("%s: this kind of job file can't hold a single page (%d).", ReadField(record.name).c_str(),
                                record.page + 1)};
        if (Status overlays = CheckWholeFiles(file->overlays); !overlays) return overlays;
    }
    return {};
}
