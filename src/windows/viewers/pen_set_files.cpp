#include "windows/viewers/pen_set_files.h"

#include <vector>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "drawing/pen_set.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "windows/controls/file_choosers.h"

namespace {
constexpr int kTextSelectPenFile = 130, kTextSaveFailed = 361, kTextReadFailed = 363, kTextSaveAsDravik = 500;
}  // namespace

bool ReadPenSet(const std::string& path, _tagStructPenSet& penSet) {
    if (IsPenSetUsable(LoadPenTable(path, penSet))) return true;
    AskOperator(kBoxOk | kBoxError, LoadResString(kTextReadFailed) + "\n" + path);
    return false;
}

std::string ChoosePenSet(QWidget* owner) {
    std::vector<std::string> files;
    ShowOpenFilesDialog(kPenSetFilter, LoadResString(kTextSelectPenFile), owner, files,
                        CSettingsManager().GetDefaultPenPath(), false, true);
    return files.empty() ? std::string() : files[0];
}

std::string ChoosePathToSave(std::string path, const PenSetNaming& naming, QWidget* owner) {
    for (int filter = -1;;) {
        if (!path.empty()) {
            const int type = GetPenFileType(path);
            if (type == 0) return path;
            if (type > 0 && AskOperator(kBoxYesNo | kBoxQuestion, LoadResString(kTextSaveAsDravik)) != kAnswerYes)
                return {};
            path = (type > 0 ? GetPathWithoutExtension(path) : path) + ".ppn";
            if (!FileExists(path)) return path;
        }
        // Asks before a file is replaced.
        if (!ShowSaveFileDialog(naming.filter, LoadResString(naming.title), owner, path, filter,
                                CSettingsManager().GetDefaultPenPath()))
            return {};
    }
}

bool WritePenSet(const std::string& path, const _tagStructPenSet& penSet) {
    if (SavePenTable(path, penSet) == 0) return true;
    AskOperator(kBoxOk | kBoxError, LoadResString(kTextSaveFailed) + "\n" + path);
    return false;
}
