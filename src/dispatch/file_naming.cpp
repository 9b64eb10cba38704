#include "dispatch/file_naming.h"

#include "core/name_patterns.h"
#include "core/window_messages.h"
#include "jobs/page_expansion.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

std::string MakeGuidName(const std::string& suffix) { return NewUuid() + suffix; }

std::string MakeRasterFileName(const std::string& path, int page, int number) {
    const std::string name = GetFilePart(path, FilePart::BareName);
    return name + (page > 0 ? Format("_P%d_%d.tif", page + 1, number) : Format("_%d.tif", number));
}

std::string ExpandNamePattern(const std::string& pattern, const PatternTexts& texts) {
    if (pattern.find('<') == std::string::npos) return SafeComponent(ExpandHashCounter(pattern, texts.N));
    return SafeComponent(CPatternString(pattern).Expand(texts.N, texts.P, texts.F, texts.C, texts.A, texts.J, texts.X,
                                                        LocalTimeNow()));
}

int DigitCount(int value) { return static_cast<int>(std::to_string(value).size()); }

void ExpandFileInstances(JobFileList& files, size_t position, int count, const WindowHandle& owner) {
    const CJobFileDef& file = *files[position];
    _tagJobFileInfo& record = *file.record;
    if (count < 2 || record.pagesExpanded) return;
    record.pageCount = static_cast<int16_t>(count);
    record.pagesExpanded = 1;
    if (file.runtimeId != 0) {
        WindowMessage message = WindowMessage::With(WM_JOB_EXPANDPAGES, ExpandedFile{file.runtimeId, count});
        message.lParam = 1;
        SendMessage(owner, std::move(message));
    }
    JobFileList pages;
    for (int page = 1; page < count; ++page) {
        pages.push_back(std::make_unique<CJobFileDef>(file));
        pages.back()->record->page = static_cast<int16_t>(page);
    }
    files.insert(files.begin() + static_cast<ptrdiff_t>(position) + 1, std::make_move_iterator(pages.begin()),
                 std::make_move_iterator(pages.end()));
}
