/*
 * Asks for pen set files, reads them and writes them, with a message to the operator when reading
 * or writing fails. The functions that choose a path return an empty one when the operator gives
 * up. ChoosePathForDrawing runs ChoosePathToSave until the path may be used for a single drawing.
 */
#include "windows/viewers/pen_set_files.h"

#include <filesystem>
#include <vector>

#include "core/operator.h"
#include "core/settings.h"
#include "core/shipped_files.h"
#include "core/strings.h"
#include "drawing/pen_set.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/rights.h"
#include "windows/controls/file_choosers.h"

namespace {
constexpr int kTextSelectPenFile = 130, kTextSaveFailed = 361, kTextReadFailed = 363, kTextSaveAs = 499,
              kTextSaveAsDravik = 500;

/// Where new ones go: the program's own folder belongs to the administrator.
std::string FolderToSave() {
    const std::string folder = CSettingsManager().GetDefaultPenPath();
    return MayWrite(JoinPath({folder, "new.ppn"})) ? folder : MadeFolder(JoinPath({SiteFolder(), "pensets"}));
}

bool IsForOneDrawing(const std::string& path) {
    // Compares the files themselves, not the spelling of their paths. With the error code, a file
    // that doesn't exist yet gives false and no exception.
    std::error_code none;
    return MayWrite(path) && !std::filesystem::equivalent(path, ShippedPenSet(), none);
}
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
            // A positive type has its extension replaced, a negative one gets ".ppn" added.
            path = (type > 0 ? GetPathWithoutExtension(path) : path) + ".ppn";
            // The operator has not confirmed this changed name, so if the file exists, the dialog
            // has to ask.
            if (!FileExists(path)) return path;
        }
        if (path.empty()) path = naming.proposed;
        // Asks before a file is replaced.
        if (!ShowSaveFileDialog(naming.filter, LoadResString(naming.title), owner, path, filter, FolderToSave()))
            return {};
    }
}

std::string ChoosePathForDrawing(std::string path, const std::string& drawing, QWidget* owner) {
    const PenSetNaming naming{kTextSaveAs, "Dravik Penset (*.ppn)|*.ppn;||",
                              GetFilePart(drawing, FilePart::BareName) + ".ppn"};
    if (!IsForOneDrawing(path)) path.clear();
    while (!(path = ChoosePathToSave(path, naming, owner)).empty() && !IsForOneDrawing(path)) {
        AskOperator(kBoxOk | kBoxWarning,
                    path + "\nThis pen set can't be changed. Please choose another name or folder.");
        // Cleared so that the next round proposes the drawing's name and not the refused path
        // again.
        path.clear();
    }
    return path;
}

bool WritePenSet(const std::string& path, const _tagStructPenSet& penSet) {
    // SavePenTable reports success as 0.
    if (SavePenTable(path, penSet) == 0) return true;
    AskOperator(kBoxOk | kBoxError, LoadResString(kTextSaveFailed) + "\n" + path);
    return false;
}
