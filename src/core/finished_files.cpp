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

/// The finished file in its target's folder, from where it gets its name in one step. Without one it goes.
class UnnamedFile {
public:
    UnnamedFile(const std::string& finished, std::string target)
        : m_target(std::move(target)),
          m_path(JoinPath({GetFilePart(m_target, FilePart::Folder), ".~" + NewUuid() + ".tmp"})),
          m_isThere(PlaceWholeFile(finished, m_path)) {}
    ~UnnamedFile() { std::remove(m_path.c_str()); }
    UnnamedFile(const UnnamedFile&) = delete;
    UnnamedFile& operator=(const UnnamedFile&) = delete;

    /// False: another file has the name.
    Result<bool> TakeName(const std::string& path) const {
        const Status named = m_isThere ? RenameNoReplace(m_path, path) : m_isThere;
        if (named) return true;
        if (m_isThere && errno == EEXIST) return false;
        std::string text = named.Failure().text;
        if (text.starts_with(m_path)) text.replace(0, m_path.size(), m_target);
        return Error{text};
    }
    const std::string& Path() const { return m_path; }

private:
    const std::string m_target, m_path;
    const Status m_isThere;
};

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
    return m_replacesAll || answer == kAnswerRetry ? Answer::Replace : Answer::Stop;  // closing the question is no yes
}

Result<std::string> FinishedFiles::Place(const std::string& finished, const std::string& target) {
    const Answer answer = Ask(target);
    if (answer == Answer::Stop) return Error{""};
    if (answer == Answer::FreeName) return PlaceBeside(finished, target);
    if (const Status placed = PlaceWholeFile(finished, target); !placed) return placed.Failure();
    return target;
}

Result<std::string> FinishedFiles::PlaceNamed(const std::string& target,
                                              const std::function<Result<std::string>(const std::string& name)>& make) {
    const Answer answer = Ask(target);
    if (answer == Answer::Stop) return Error{""};
    std::string path = target;
    for (int i = 1;; path = NumberedPath(target, i++)) {
        if (answer == Answer::FreeName && FileExists(path)) continue;
        const auto made = make(GetFilePart(path, FilePart::Name));
        if (!made) return made.Failure();
        if (answer == Answer::Replace) {
            if (const Status placed = PlaceWholeFile(made.Value(), path); !placed) return placed.Failure();
            return path;
        }
        // Another station may have taken the name meanwhile.
        const auto named = UnnamedFile(made.Value(), path).TakeName(path);
        if (!named) return named.Failure();
        if (named.Value()) return path;
    }
}

Result<std::string> FinishedFiles::PlaceBeside(const std::string& finished, const std::string& target, SameBytes same) {
    const UnnamedFile file(finished, target);
    std::string free = target;
    for (int i = 1;; ++i) {
        const auto named = file.TakeName(free);
        if (!named) return named.Failure();
        if (named.Value() || (same == SameBytes::SameFile && HaveSameBytes(file.Path(), free))) return free;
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
