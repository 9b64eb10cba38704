#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>

#include "records/job_tree.h"

class CPlotListView;

/// The drawings of an editor as they were when the job took their sizes.
class KnownDrawings {
public:
    /// The size of one that is added has just been read. Rows that have the file already may know an older one.
    void Note(const std::string& path) {
        if (!IsChanged(path)) m_stamps[path] = StampOf(path);
    }
    /// All rows with the file have its size.
    void NoteMeasured(const std::string& path) { m_stamps[path] = StampOf(path); }
    /// Rows go on with another path, where the same file may lie or a newer one.
    void NoteMoved(const std::string& from, const std::string& to);
    /// The sizes are as old as the job file; how old a copied one is, its date doesn't tell.
    void NoteOpened(const JobFileList& files, const std::string& jobPath, bool isCopy = false);
    /// Whether it is coloured; read once as long as it stays the same file. Nothing: not known.
    std::optional<bool> HasPdfColor(const std::string& path);
    /// Another file stands in its place since then. Missing files and those that were never noted are not changed.
    bool IsChanged(const std::string& path) const;

private:
    /// Differs for a file that was written, replaced or brought back. Empty without one.
    static std::string StampOf(const std::string& path);
    std::unordered_map<std::string, std::string> m_stamps;
    std::map<std::pair<std::string, std::string>, bool> m_pdfColors;  // by path and stamp
};

/// Measures drawings again whose file changed. A sheet that was simply as large as its drawing follows, and rows for
/// all pages of a file get its new ones; where the operator chose sheet, crop, place or pages he is told. Before
/// sending, pens that were edited in a viewer are asked about. False when he then wants nothing to be sent, and when he
/// stopped the measuring.
bool FollowChangedDrawings(CPlotListView& view, bool beforeSending);

/// Before anything is sent or printed: changed drawings as above, and whether all are there with their pen sets and
/// fold presets. Missing drawings are disabled when the operator wants to send the others.
bool AreDrawingsReady(CPlotListView& view);
