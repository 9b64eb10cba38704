/*
 * Gives the editor tests a shown job list whose files exist in a temporary folder. File makes a
 * node together with its file on disk, Show puts the nodes into the model and brings the view up,
 * and the mouse and key helpers then work on the visible list. Show has to come before Cell or
 * Click, as positions are taken from the laid-out rows.
 */
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <fstream>

#include "platform/text.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/row_texts.h"
#include "windows/editor/tests/editor_frame.h"

/// An editor in front with files that exist on disk.
class EditorTest : public testing::Test {
protected:
    std::string Folder() const { return folder.path().toStdString(); }
    std::string PathOf(const std::string& name) const { return Folder() + "/" + name; }

    std::unique_ptr<CJobFileDef> File(const std::string& name, const std::vector<std::string>& overlays = {}) {
        auto node = std::make_unique<CJobFileDef>();
        node->record = std::make_unique<_tagJobFileInfo>();
        WriteField(node->record->folder, Folder());
        WriteField(node->record->name, name);
        node->record->fileType = 3;
        std::ofstream(PathOf(name)) << name;
        // An overlay is built like a file, with its own file on disk, and belongs to the node
        // above it.
        for (const std::string& overlay : overlays) node->overlays.push_back(File(overlay));
        return node;
    }
    void Show(JobFileList files) {
        CJobDef job;
        job.files = std::move(files);
        model.SetJob(std::move(job));
        view.resize(1100, 500);
        BringUp(view);
    }
    // Takes the nodes one by one, because they can be moved but not copied and so cannot stand in
    // an initializer list.
    template <class... Files>
    void Show(Files... files) {
        JobFileList list;
        (list.push_back(std::move(files)), ...);
        // Reaches the overload above: a plain function is preferred to a template that fits
        // equally well.
        Show(std::move(list));
    }
    QTreeView& Tree() { return view.List(); }
    /// The cell of a top-level file.
    QPoint Cell(int file, int column) { return Tree().visualRect(Tree().model()->index(file, column)).center(); }
    void Click(const QPoint& point, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(Tree().viewport(), Qt::LeftButton, modifiers, point);
    }
    void DoKey(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        Press(key, modifiers);
        for (int i = 0; i < 3; ++i) QApplication::processEvents();  // an edit ends in steps
    }
    std::string Names() const {
        std::string names;
        for (const auto& file : model.Files()) names += (names.empty() ? "" : " ") + ReadField(file->record->name);
        return names;
    }

    // The order matters. The view is built on the frame and the model reference on the view, and
    // destruction runs the other way, so the view goes while its frame still exists.
    QTemporaryDir folder;
    AnsweringOperator person;
    EditorFrame frame;
    CPlotListView view{frame};
    JobModel& model = view.Model();
};
