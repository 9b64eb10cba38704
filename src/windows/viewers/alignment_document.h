#pragma once

#include <optional>

#include "windows/controls/plot_list_iterator.h"
#include "windows/viewers/display_renderer.h"
#include "windows/viewers/job_layers.h"

class IMainFrame;

/// The alignment viewer's document: a file of a job with its overlays as the job prints it, or loose files. It works on
/// copies of the job's records, writes into the job what the operator changed, and steps through its files.
class CAlignmentViewerDoc : public IJobViewer {
public:
    /// The files of the job whose iterator the main window has. `viewer` gets the job editor's messages for the shown
    /// file; without one the file's viewer may be another.
    CAlignmentViewerDoc(IMainFrame& frame, CDisplayRenderer& renderer, WindowHandle viewer);
    ~CAlignmentViewerDoc() override;
    CAlignmentViewerDoc(const CAlignmentViewerDoc&) = delete;
    CAlignmentViewerDoc& operator=(const CAlignmentViewerDoc&) = delete;

    /// Asked before another sheet replaces the shown one; false: it stays.
    std::function<bool()> onLeaving;
    /// Pens were edited or saved.
    std::function<void()> onPens;
    /// The shown sheet took what was changed in the job between two PrintedStates.
    std::function<void(const std::vector<CImageCommandState>& before, const std::vector<CImageCommandState>& after)>
        onFollowed;
    /// Called before and after the files of each new sheet are loaded.
    std::function<void()> onLoading, onLaidOut;
    bool colour = false, gamutCheck = false, hairline, antialias;  // for all files

    /// The iterator's current file. False when one of its files can't be opened, which then shows as an empty sheet.
    /// Nothing is shown while another file is being loaded.
    bool ShowCurrentFile(bool keepInput = false);
    /// Beeps, and answers false, when there is none.
    bool ShowNextFile() { return Step(&ZAzarListIterator::GetNext); }
    bool ShowPreviousFile() { return Step(&ZAzarListIterator::GetPrevious); }
    bool ShowFirstFile() { return Step(&ZAzarListIterator::GetFirst); }
    bool HasNext() const { return CanMove(false) == 0; }
    bool HasPrevious() const { return CanMove(true) == 0; }
    /// Shows what somebody else changed in how the drawings lie on the sheet and look. False when others have to be
    /// read.
    bool FollowPlacement();
    /// Reads them, too. Edited pens that would be gone are asked about, or stay for now with their drawings.
    void FollowJob(bool mayAsk = false);
    /// The shown file is no longer in the job.
    bool IsGone() const { return m_current != 0 && m_iterator && !CurrentItem(); }
    /// Adds them to the sheet, for looking only.
    void ViewLooseFiles(const std::vector<std::string>& paths);

    /// Writes the changes of all layers into the job.
    void ApplySettings();
    void ApplyDown();
    void DisableFile();
    void AddStamp(const std::string& path);
    bool HasJobFile() const { return CurrentItem() != nullptr; }
    /// The row of the shown file has ended: nothing is written any more.
    void Release();

    /// The path of the job file.
    const std::string& Path() const { return m_path; }
    const std::string& Title() const { return m_title; }

    /// The layer that is worked on; null while files are loaded.
    CImageDrawState* Layer() const;
    /// The pens of its source were changed: shows it.
    void OnPensChanged(bool redraw);
    /// Before edited pens are gone: asks, and saves them when told so. False after Cancel or a failed save, and when the
    /// viewer was closed meanwhile.
    bool KeepPens(bool mayCancel = true);
    /// See ChoosePathForDrawing; the drawing then has that pen set. False when the operator cancelled or it failed.
    bool SavePens(std::shared_ptr<CImageSource> source);
    std::vector<std::string> EditedPens() const override;
    bool SaveEditedPens() override;
    void UpdatePenPane();
    void ClearPenPane();

private:
    using Mover = int (ZAzarListIterator::*)(PlotListGroup&, int&);
    bool Step(Mover mover);
    bool MayLeave() const { return !onLeaving || onLeaving(); }
    int CanMove(bool backward) const;
    bool ViewFile(const PlotListGroup& group, int index, bool keepInput = false);
    void BuildLayers(const CJobFileDef& jobFile, uint64_t current);
    void LayoutLayers(bool keepInput);
    void Leave();
    const CJobFileDef* ChangedFile() const;
    _tagPlotListItemData* CurrentItem() const;

    IMainFrame& m_frame;
    CDisplayRenderer& m_renderer;
    const WindowHandle m_viewer;
    PlotListIteratorPointer m_iterator;
    uint64_t m_current = 0;            // runtimeId of the file or overlay that is worked on; 0: none
    std::optional<CJobFileDef> m_file;   // copies: the layers' records
    std::optional<CJobFileDef> m_known;  // as the job had it when it was last read or written
    _tagJobSettings m_settings;
    std::vector<CImageCommandState> m_layers;
    FilePages m_pages;
    std::string m_path, m_title;
    bool m_penPane = false;  // shows the pens of this document
};
