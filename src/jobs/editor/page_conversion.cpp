/*
 * Turns the pages of a file into files of their own for the job, after asking the operator how.
 * The options and the last answer stay in view.pageConversion, so one answer can serve for a
 * series of files. Pages that could not be made are reported one by one, and the others are noted
 * as temporary files unless they are put beside the source.
 */
#include "jobs/editor/page_conversion.h"

#include <algorithm>
#include <unordered_set>

#include "app/core/operator.h"
#include "app/core/strings.h"
#include "jobs/editor/conversion_options_dialog.h"
#include "jobs/editor/plot_list_view.h"
#include "jobs/editor/row_texts.h"
#include "platform/text.h"

namespace {

// The paths of all rows as a set, since the conversion may ask about each page it names.
std::unordered_set<std::string> FilesOf(const JobModel& model) {
    std::unordered_set<std::string> files;
    for (const JobRowId row : model.AllRows()) files.insert(GetFilePath(*model.Record(row)));
    return files;
}

}  // namespace

ConvertedFile ConvertPagesToTiff(CPlotListView& view, const std::string& path, int pageCount, bool ask) {
    using Dialog = CPostscriptConvertionOptionsDlg;
    PageConversion& state = view.pageConversion;
    // Without a question the answer to the previous file counts for this one too. ask brings up
    // the dialog even when the same settings were chosen for all.
    if (ask || !state.options.sameSettings) {
        const bool color = view.Model().Settings().colorMode == kJobColorColor;
        state.answer = Dialog(path, color, state.options, &view).exec();
    }
    // Skipping with the same settings for all means the remaining files as well, and the caller
    // learns this from kRestSkipped.
    if (state.answer == Dialog::kSkip)
        return {state.options.sameSettings ? ConvertedFile::kRestSkipped : ConvertedFile::kSkipped, {}, {}};
    if (state.answer == Dialog::kAddUnconverted) return {ConvertedFile::kAddAsItIs, {}, {}};

    // A page of another drawing with the same name must not take the place of one that is in the job.
    auto made = ConvertFileToPages(path, pageCount, state.options, nullptr,
                                   [files = FilesOf(view.Model())](const std::string& page) { return files.contains(page); });
    if (!made) return {ConvertedFile::kFailed, {}, made.Failure().text};
    const ConvertedPages& pages = made.Value();
    // Pages are numbered from 1 and the files from 0: page 3 is looked up as 3 in missing, but its
    // path is files[2].
    const auto isMissing = [&pages](size_t page) { return std::ranges::count(pages.missing, static_cast<int>(page)) > 0; };
    for (size_t page = 1; page <= pages.files.size(); ++page) {
        if (isMissing(page))
            AskOperator(kBoxOk | kBoxError, Format(LoadResString(317).c_str(), static_cast<int>(page),
                                                   static_cast<int>(pages.files.size()), path.c_str()));
        else if (!state.options.besideSource)
            view.temporaryPageFiles.push_back(pages.files[page - 1]);
    }
    // Missing pages keep their place in files, so the index is still the page number less one.
    return {ConvertedFile::kConverted, pages.files, {}};
}
