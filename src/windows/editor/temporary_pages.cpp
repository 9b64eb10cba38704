/*
 * Decides which page files outlive the editor that made them, by going through all editors of the
 * application. Keep and LetGo strike paths from every list; what is still listed when EndWith runs
 * goes to another editor or is deleted.
 */
#include "windows/editor/temporary_pages.h"

#include <QApplication>
#include <algorithm>
#include <cstdio>

#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

namespace {

std::vector<CPlotListView*> AllEditors() {
    std::vector<CPlotListView*> editors;
    for (QWidget* widget : QApplication::allWidgets())
        if (auto* editor = qobject_cast<CPlotListView*>(widget)) editors.push_back(editor);
    return editors;
}

}  // namespace

void TemporaryPages::Keep(const CJobDef& job) {
    const auto named = PathsOf(job.files);
    for (CPlotListView* editor : AllEditors())
        std::erase_if(editor->Pages().m_paths, [&named](const std::string& path) { return named.contains(path); });
}

void TemporaryPages::LetGo(const std::string& path) {
    for (CPlotListView* editor : AllEditors()) std::erase(editor->Pages().m_paths, path);
}

void TemporaryPages::EndWith(const CPlotListView& editor) {
    if (m_paths.empty()) return;
    for (CPlotListView* other : AllEditors()) {
        if (other == &editor) continue;
        const auto named = PathsOf(other->Model().Files());
        // The partition gathers the paths that the other job names at the end of the list, where
        // they can be moved on and erased together. A path goes to the first editor that names it.
        const auto left =
            std::ranges::stable_partition(m_paths, [&named](const std::string& path) { return !named.contains(path); });
        std::ranges::move(left, std::back_inserter(other->Pages().m_paths));
        m_paths.erase(left.begin(), left.end());
    }
    for (const std::string& path : m_paths)
        if (!path.empty()) (void)std::remove(path.c_str());
}
