/*
 * Gathers the lines that a job's viewers report about edited pens, puts them to the operator and
 * has the viewers save them. KeepEditedPens joins both halves: it asks with the list and starts
 * saving only after Yes.
 */
#include "windows/viewers/edited_pens.h"

#include <algorithm>
#include <set>

#include "core/operator.h"
#include "core/strings.h"
#include "windows/controls/plot_list_iterator.h"

namespace {

constexpr int kTextSavePens = 360;

std::vector<std::string> PensOf(const ZAzarListIterator& job) {
    std::vector<std::string> pens;
    for (const IJobViewer* viewer : job.viewers) std::ranges::copy(viewer->EditedPens(), std::back_inserter(pens));
    return pens;
}

/// A drawing may be seen in several viewers.
std::string ListOnce(const std::vector<std::string>& pens) {
    std::string text;
    // The set sorts the lines and drops equal ones. Without pens the text stays empty, which
    // ListEditedPens tests.
    for (const std::string& line : std::set(pens.begin(), pens.end())) text += "\n" + line;
    return text;
}

}  // namespace

int AskAboutPens(const std::vector<std::string>& pens, bool mayCancel) {
    if (pens.empty()) return kAnswerNo;
    return AskOperator((mayCancel ? kBoxYesNoCancel : kBoxYesNo) | kBoxQuestion,
                       LoadResString(kTextSavePens) + ListOnce(pens) + "\nDrawings print with saved pens only.");
}

std::string ListEditedPens(const ZAzarListIterator& job) {
    const std::string pens = ListOnce(PensOf(job));
    return pens.empty() ? pens : "\n\nPens that were edited in its viewers:" + pens;
}

bool SaveEditedPens(ZAzarListIterator& job) {
    // While the operator is asked for a name, viewers may be closed, and the job.
    const PlotListIteratorPointer alive = &job;
    // Walks a copy, since the list may shrink meanwhile. The job is tested before its list is
    // read, and a viewer no longer in that list is passed over, not called.
    for (IJobViewer* const viewer : std::vector(job.viewers))
        if (!alive || (std::ranges::count(job.viewers, viewer) > 0 && !viewer->SaveEditedPens())) return false;
    return bool(alive);
}

bool KeepEditedPens(ZAzarListIterator& job) {
    const PlotListIteratorPointer alive = &job;
    const int answer = AskAboutPens(PensOf(job), true);
    // The job may be gone once the question is answered. An answer other than Yes or No gives
    // false.
    return alive && (answer == kAnswerNo || (answer == kAnswerYes && SaveEditedPens(job)));
}
