#include "windows/editor/package_unzipping.h"

#include <algorithm>

#include "core/archiver.h"
#include "core/operator.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/progress_bar.h"

namespace {

/// Lets the windows live between the files of the package; Escape ends the work.
class UnzipProgress : public Progress {
public:
    explicit UnzipProgress(QWidget& owner) : m_busy(owner), m_bar(QString::fromStdString(LoadResString(313))) {}
    void SetText(const std::string& text) override { m_bar.SetText(text); }
    void SetPosition(int position) override { m_busy.GoOn(&m_bar, position); }
    void Step() override { m_bar.Step(); }
    bool Cancelled() const override { return m_busy.IsStopped(); }

private:
    BusyWork m_busy;
    CProgressBar m_bar;
};

}  // namespace

std::optional<UnzippedPackage> UnzipPackage(QWidget* owner, const std::string& package) {
    if (AskOperator(kBoxOkCancel | kBoxQuestion, Format(LoadResString(311).c_str(), package.c_str())) != kAnswerOk)
        return std::nullopt;
    const std::string folder = ChooseUnzipFolder(package, LoadResString(312), owner);
    if (folder.empty()) return std::nullopt;

    UnzippedPackage unzipped;
    {
        UnzipProgress progress(*owner);
        if (!UnZipArchive(package, folder, "", unzipped.files, true, &progress)) {
            if (!progress.Cancelled()) AskOperator(kBoxOk | kBoxError, LoadResString(315));
            return std::nullopt;
        }
    }
    const auto job = std::ranges::find_if(unzipped.files, IsJobFile);
    if (job == unzipped.files.end()) return unzipped;
    switch (AskOperator(kBoxAbortRetryIgnore | kBoxQuestion, Format(LoadResString(314).c_str(), package.c_str()))) {
        case kAnswerRetry: unzipped.jobFile = *job; break;
        case kAnswerIgnore: unzipped.files.erase(job); break;
        default: return std::nullopt;
    }
    return unzipped;
}
