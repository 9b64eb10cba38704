#include "windows/editor/page_conversion.h"

#include <QCoreApplication>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/text.h"
#include "windows/editor/conversion_options_dialog.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

namespace {

/// Ends with the program.
struct KeptConversion : QObject {
    PageConversion conversion;
};

/// One message for all of them.
void TellFaultyPages(const std::string& path, const ConvertedPages& pages) {
    const std::string text = LoadResString(317), line = text.substr(0, text.find('\n'));
    const int count = static_cast<int>(pages.files.size());
    std::vector<std::string> faults;
    for (int page = 1; page <= count; ++page) {
        if (std::ranges::binary_search(pages.missing, page)) faults.push_back(Format(line.c_str(), page, count));
        else if (std::ranges::binary_search(pages.incomplete, page))
            faults.push_back(Format(line.c_str(), page, count) + ": something on it could not be drawn");
    }
    if (pages.torn) faults.emplace_back("The file is incomplete: its end is missing.");
    if (!faults.empty()) AskOperator(kBoxOk | kBoxError, ListForMessage(faults).substr(1) + "\n" + path);
}

}  // namespace

PageConversion& LastPageConversion() {
    for (QObject* child : qApp->children())
        if (auto* kept = dynamic_cast<KeptConversion*>(child)) return kept->conversion;
    auto* kept = new KeptConversion;
    kept->setParent(qApp);
    return kept->conversion;
}

PagesOfFile ConvertPagesToTiff(CPlotListView& view, const std::string& path, int pageCount, bool ask) {
    using Dialog = CPostscriptConvertionOptionsDlg;
    PageConversion& state = LastPageConversion();
    if (ask || !state.options.sameSettings) {
        const bool color = view.Model().Settings().colorMode == kJobColorColor;
        state.answer = Dialog(path, color, state.options, &view).exec();
    }
    if (state.answer == Dialog::kSkip)
        return {state.options.sameSettings ? PagesOfFile::kRestSkipped : PagesOfFile::kSkipped, {}, {}};
    if (state.answer == Dialog::kAddUnconverted) return {PagesOfFile::kAddAsItIs, {}, {}};

    // Also where a file of the job is missing: a page of another drawing must not stand in for it.
    const auto isInUse = [files = PathsOf(view.Model().Files())](const std::string& page) {
        return files.contains(page);
    };
    const auto isKept = [&](const std::string& page) {
        return state.options.besideSource || view.Pages().IsFrom(page, path);
    };
    const auto made = ConvertFileToPages(path, pageCount, state.options, nullptr, isInUse, isKept);
    if (!made) return {PagesOfFile::kFailed, {}, made.Failure().text};
    const ConvertedPages& pages = made.Value();
    if (!state.options.besideSource)
        for (size_t i = 0; i < pages.files.size(); ++i)
            if (!std::ranges::binary_search(pages.missing, static_cast<int>(i) + 1))
                view.Pages().Add(pages.files[i], path);
    TellFaultyPages(path, pages);
    return {PagesOfFile::kConverted, pages.files, {}};
}
