#pragma once

#include <QFileDialog>
#include <string>
#include <vector>

/// The file dialog of the desktop, with filter texts of the form "Pen Files (*.pen)|*.pen;*.ppn|All files|*.*||".
class CFileDialogEx : public QFileDialog {
public:
    CFileDialogEx(bool open, const std::string& filter, const std::string& title, QWidget* parent);
    /// 0-based; -1 before a filter was chosen.
    int FilterIndex() const;
    void SetFilterIndex(int index);
    /// The name shown at first; with its folder when that exists.
    void ProposeFile(const QString& path);
};

constexpr char kPenSetFilter[] =
    "All Pen Files (*.ppn, *.pen) |*.ppn;*.pen;| Dravik Penset (*.ppn)|*.ppn;|Kestrin Penset (*.pen)|*.pen;||";

/// Asks for the name of a file to save, with a question before one is overwritten. The path is also the proposed name
/// and the index the proposed filter (-1: the first); both change only when the operator confirms.
bool ShowSaveFileDialog(const std::string& filter, const std::string& title, QWidget* parent, std::string& path,
                        int& filterIndex, const std::string& initialFolder);
/// The chosen files' full paths; without the open flag a name to save as.
bool ShowOpenFilesDialog(const std::string& filter, const std::string& title, QWidget* parent,
                         std::vector<std::string>& paths, const std::string& initialFolder, bool multiSelect,
                         bool open);
/// With a root folder only folders inside it are taken. The path is emptied when the operator cancels.
bool BrowseForFolder(std::string& path, const std::string& title, QWidget* owner, const std::string& initialFolder = {},
                     const std::string& rootFolder = {});
/// Where an archive is unpacked: asks again until the files that are there may be replaced. Empty after Cancel.
std::string ChooseUnzipFolder(const std::string& archive, const std::string& title, QWidget* owner);
/// A plain message with an OK button.
int ShowMessage(const std::string& text);
