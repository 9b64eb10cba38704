#include "windows/controls/file_choosers.h"

#include <QDir>
#include <QRegularExpression>

#include "core/archiver.h"
#include "core/finished_files.h"
#include "core/operator.h"

namespace {

QString Text(const std::string& text) { return QString::fromStdString(text); }

QStringList NameFilters(const std::string& filter) {
    const QStringList parts = Text(filter).split('|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size() && !parts[i].isEmpty(); i += 2) {
        // The description mostly names the patterns itself; the dialog does that too.
        static const QRegularExpression patternsInText("\\s*\\([^()]*\\*[^()]*\\)\\s*$");
        QString name = parts[i].trimmed();
        name.remove(patternsInText);
        QStringList patterns;
        for (const QString& each : parts[i + 1].split(';', Qt::SkipEmptyParts)) {
            const QString pattern = each.trimmed() == "*.*" ? "*" : each.trimmed();
            patterns << pattern;
            // Names from older stations are often in capitals.
            if (pattern.toUpper() != pattern) patterns << pattern.toUpper();
        }
        filters << name + " (" + patterns.join(' ') + ")";
    }
    return filters;
}

std::string FirstFile(const QFileDialog& dialog) {
    return QDir::cleanPath(dialog.selectedFiles().value(0)).toStdString();
}

}  // namespace

CFileDialogEx::CFileDialogEx(bool open, const std::string& filter, const std::string& title, QWidget* parent)
    : QFileDialog(parent, Text(title)) {
    setAcceptMode(open ? AcceptOpen : AcceptSave);
    setFileMode(open ? ExistingFile : AnyFile);
    setOption(HideNameFilterDetails);
    if (const QStringList filters = NameFilters(filter); !filters.isEmpty()) setNameFilters(filters);
}

int CFileDialogEx::FilterIndex() const {
    const QStringList filters = nameFilters();
    const QString selected = selectedNameFilter();  // some dialogs give it back without its patterns
    for (int i = 0; i < filters.size(); ++i)
        if (filters[i] == selected || filters[i].startsWith(selected + " (")) return i;
    return -1;
}

void CFileDialogEx::SetFilterIndex(int index) {
    if (index >= 0 && index < nameFilters().size()) selectNameFilter(nameFilters()[index]);
}

void CFileDialogEx::ProposeFile(const QString& path) {
    const QFileInfo file(path);
    if (!path.isEmpty()) selectFile(file.isAbsolute() && !file.dir().exists() ? file.fileName() : path);
}

bool ShowSaveFileDialog(const std::string& filter, const std::string& title, QWidget* parent, std::string& path,
                        int& filterIndex, const std::string& initialFolder) {
    CFileDialogEx dialog(false, filter, title, parent);
    if (!initialFolder.empty()) dialog.setDirectory(Text(initialFolder));
    dialog.ProposeFile(Text(path));
    dialog.SetFilterIndex(filterIndex);
    if (dialog.exec() != QDialog::Accepted) return false;
    path = FirstFile(dialog);
    filterIndex = dialog.FilterIndex();
    return true;
}

bool ShowOpenFilesDialog(const std::string& filter, const std::string& title, QWidget* parent,
                         std::vector<std::string>& paths, const std::string& initialFolder, bool multiSelect,
                         bool open) {
    paths.clear();
    CFileDialogEx dialog(open, filter, title, parent);
    if (open && multiSelect) dialog.setFileMode(QFileDialog::ExistingFiles);
    if (!initialFolder.empty()) dialog.setDirectory(Text(initialFolder));
    if (dialog.exec() != QDialog::Accepted) return false;
    for (const QString& file : dialog.selectedFiles()) paths.push_back(QDir::cleanPath(file).toStdString());
    return true;
}

bool BrowseForFolder(std::string& path, const std::string& title, QWidget* owner, const std::string& initialFolder,
                     const std::string& rootFolder) {
    QFileDialog dialog(owner, Text(title));
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    const std::string& start = initialFolder.empty() ? rootFolder : initialFolder;
    if (!start.empty()) dialog.setDirectory(Text(start));
    const std::string root = QDir(Text(rootFolder)).canonicalPath().toStdString();
    while (dialog.exec() == QDialog::Accepted) {
        const std::string chosen = FirstFile(dialog);
        const std::string real = QDir(Text(chosen)).canonicalPath().toStdString();
        if (rootFolder.empty() || real == root || real.starts_with(root == "/" ? root : root + "/")) {
            path = chosen;
            return true;
        }
        ShowMessage("Please select a folder inside " + rootFolder + ".");
    }
    path.clear();
    return false;
}

std::string ChooseUnzipFolder(const std::string& archive, const std::string& title, QWidget* owner) {
    std::vector<std::string> names;
    CArchiver::GetFilesInZip(archive, names);  // one that can't be read is told of by the unpacking
    std::string folder;
    do BrowseForFolder(folder, title, owner);
    while (!folder.empty() && !MayReplaceFiles(folder, names));
    return folder;
}

int ShowMessage(const std::string& text) { return AskOperator(kBoxOk, text); }
