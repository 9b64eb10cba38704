#include "core/finished_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr int kTextExists = 32958, kBoxMilliseconds = 10000;

}  // namespace

FinishedFiles::Answer FinishedFiles::Ask(const std::string& target) {
    if (!FileExists(target)) return Answer::FreeName;
    if (m_replacesAll) return Answer::Replace;
    bool isAnswered = true;
    const int answer = TimedMessageBox(kBoxAbortRetryIgnore | kBoxWarning | kBoxDefault2,
                                       Format(LoadResString(kTextExists).c_str(), target.c_str()), m_caption,
                                       kBoxMilliseconds, kAnswerIgnore, &isAnswered);
    if (!isAnswered) return Answer::FreeName;
    m_replacesAll = answer == kAnswerIgnore;
    return answer == kAnswerAbort ? Answer::Stop : Answer::Replace;
}

Result<std::string> FinishedFiles::Place(const std::string& finished, const std::string& target) {
    const Answer answer = Ask(target);
    if (answer == Answer::Stop) return Error{""};
    if (answer == Answer::FreeName) return PlaceBeside(finished, target);
    if (const Status placed = PlaceWholeFile(finished, target); !placed) return placed.Failure();
    return target;
}

Result<std::string> FinishedFiles::ChoosePath(const std::string& target) {
    const Answer answer = Ask(target);
    if (answer == Answer::Stop) return Error{""};
    std::string path = target;
    for (int i = 1; answer == Answer::FreeName && FileExists(path); ++i) path = NumberedPath(target, i);
    return path;
}

Result<std::string> FinishedFiles::PlaceBeside(const std::string& finished, const std::string& target, SameBytes same) {
    // In the same folder first, from where it gets its name in one step.
    const std::string hidden = JoinPath({GetFilePart(target, FilePart::Folder), ".~" + NewUuid() + ".tmp"});
    const auto failed = [&](const Status& reason) {
        std::remove(hidden.c_str());
        std::string text = reason.Failure().text;
        if (text.starts_with(hidden)) text.replace(0, hidden.size(), target);
        return Error{text};
    };
    if (const Status placed = PlaceWholeFile(finished, hidden); !placed) return failed(placed);
    std::string free = target;
    for (int i = 1;; ++i) {
        const Status named = RenameNoReplace(hidden, free);
        if (named) return free;
        if (errno != EEXIST) return failed(named);
        if (same == SameBytes::SameFile && HaveSameBytes(hidden, free)) {
            std::remove(hidden.c_str());
            return free;
        }
        free = NumberedPath(target, i);
    }
}

bool MayReplaceFiles(const std::string& folder, std::vector<std::string> names, const std::string& caption) {
    std::erase_if(names, [&folder](const std::string& name) {
        return !FileExists(folder.empty() ? name : JoinPath({folder, name}));
    });
    if (names.empty()) return true;
    constexpr size_t kNamed = 5;
    std::string text = "These files are in the folder already:\n";
    for (size_t i = 0; i < std::min(names.size(), kNamed); ++i) text += "\n" + names[i];
    if (names.size() > kNamed) text += Format("\n(and %zu more)", names.size() - kNamed);
    text += "\n\nDo you want to replace them?";
    return AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2, text, caption) == kAnswerYes;
}

bool MayReplaceFile(const std::string& path) {
    return !FileExists(path) || AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                                            path + " already exists.\nDo you want to replace it?") == kAnswerYes;
}

std::string NumberedPath(const std::string& path, int number) {
    const std::string extension = GetFilePart(path, FilePart::Extension);
    const std::string end = Format("_%d", number) + (extension.empty() ? "" : "." + extension);
    constexpr size_t kLongestName = 255;
    return GetFilePart(path, FilePart::Folder) +
           CutText(GetFilePart(path, FilePart::BareName), kLongestName - std::min(end.size(), kLongestName)) + end;
}
