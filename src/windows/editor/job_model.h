#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "jobs/file_colors.h"
#include "records/job_tree.h"
#include "windows/editor/file_settings.h"
#include "windows/editor/job_kinds.h"

/// Names a row (a file or an overlay) wherever it moves, until it is removed; never used again while the program runs.
/// It is the runtimeId of the row's node.
using JobRowId = uint64_t;
inline constexpr JobRowId kNoRow = 0;
/// In place of the row after which something is inserted.
inline constexpr JobRowId kAtEnd = 0, kAtStart = ~JobRowId{0};

/// The files that a setting is given to. Only enabled files change.
enum JobScope {
    kScopeAllFiles = -1,  // as kScopeAll
    kScopeNone = 0,
    kScopeSelected = 1,
    kScopeDown = 2,  // the files below the first selected one; with an overlay selected, the overlays from its file on
    kScopeAll = 3    // every file; with an overlay selected, every overlay
};

/// Where a row stands. For a file overlay is -1; for a row that is gone both are.
struct JobRowPlace {
    int file = -1;
    int overlay = -1;
    auto operator<=>(const JobRowPlace&) const = default;
};

/// Hears of changes of the model. Nothing of it may change the rows from inside these calls.
class JobModelWatcher {
public:
    virtual ~JobModelWatcher() = default;
    /// Around the insertion of one row at this place.
    virtual void BeginInsert(JobRowPlace place) = 0;
    virtual void EndInsert() = 0;
    /// Rows came, went or moved; everything is to be read again. Once at the end of a bulk change.
    virtual void Rebuilt() = 0;
    virtual void RowsChanged(const std::vector<JobRowId>& rows) = 0;
    virtual void SelectionChanged() = 0;
    virtual void ModifiedChanged(bool modified) = 0;
};

/// The job of one editor window: its records, its files in order with their overlays, which rows are selected, and
/// whether there is unsaved work. It knows no windows; the commands of the editor are written against it. UI thread
/// only.
///
/// Every change of the order or of a record through this class marks the job modified. Change records with Change,
/// which also shows them; whoever got a record by pointer calls RowChanged afterwards.
class JobModel {
public:
    JobModel();
    ~JobModel();
    JobModel(const JobModel&) = delete;
    JobModel& operator=(const JobModel&) = delete;

    // ---- The job as a whole ----

    /// Takes the place of the whole job and is unmodified. Load into a CJobDef of your own first, so that a failure
    /// leaves the shown job as it is. Missing records are made new; nodes without a record are left out.
    void SetJob(CJobDef job);
    /// A new job without files.
    void ClearJob() { SetJob({}); }
    /// The live records and files. Never add, remove or move files through it.
    CJobDef& Job() { return m_job; }
    const CJobDef& Job() const { return m_job; }
    /// A deep copy for saving and sending, with the number of files in its header. Without disabled files their
    /// overlays are left out too.
    CJobDef CopyJob(bool withDisabled) const;
    _tagJobSettings& Settings() { return *m_job.settings; }

    /// The job file; empty for a new job.
    const std::string& Path() const { return m_path; }
    int SaveKind() const { return m_saveKind; }
    /// The hash of the file as it was read or written tells later whether another program changed it; 0: not known.
    void SetPath(const std::string& path, int saveKind, size_t fileHash = 0) {
        m_path = path;
        m_saveKind = saveKind;
        m_fileHash = fileHash;
    }
    size_t FileHash() const { return m_fileHash; }

    bool IsModified() const { return m_modified; }
    void SetModified(bool modified);

    // ---- Rows ----

    const JobFileList& Files() const { return m_job.files; }
    int FileCount() const { return static_cast<int>(m_job.files.size()); }
    /// Files and overlays.
    int RowCount() const { return static_cast<int>(m_rows.size()); }
    /// Null for a row that is gone.
    CJobFileDef* Find(JobRowId row) const;
    /// The same for its record.
    _tagJobFileInfo* Record(JobRowId row) const;
    JobRowPlace PlaceOf(JobRowId row) const;
    /// kNoRow where there is none.
    JobRowId At(JobRowPlace place) const;
    JobRowId FileAt(int file) const { return At({file, -1}); }
    /// The file of an overlay; kNoRow for a file.
    JobRowId ParentOf(JobRowId row) const;
    bool IsOverlay(JobRowId row) const { return ParentOf(row) != kNoRow; }
    /// The row after (1) or before (-1) it on its level.
    JobRowId Sibling(JobRowId row, int distance) const;
    /// The position in the list as the operator counts it: each file followed by its overlays.
    int ListIndex(JobRowId row) const;
    /// Every file, each followed by its overlays.
    std::vector<JobRowId> AllRows() const;
    std::vector<JobRowId> OverlaysOf(JobRowId file) const;
    /// The Nth file from 0, of the enabled ones when asked to.
    JobRowId NthFile(int number, bool enabledOnly) const;

    /// Puts a file (or, with a parent, an overlay) after the given row, kAtStart or kAtEnd. The row's id; kNoRow
    /// without a record or when the parent is no file of the job: the caller then still owns the node.
    JobRowId Insert(std::unique_ptr<CJobFileDef>&& node, JobRowId parent = kNoRow, JobRowId after = kAtEnd);
    /// Files go with their overlays. Rows that are gone already are no mistake.
    void Remove(const std::vector<JobRowId>& rows);

    /// Changes records, marks the job modified when one differs afterwards and shows the rows.
    void Change(const std::vector<JobRowId>& rows, const std::function<void(_tagJobFileInfo&)>& change);
    /// The same for the settings of the enabled rows of a scope, or all; every scope but kScopeNone marks the job
    /// modified.
    void ChangeScope(int scope, const std::function<void(FileSettings&)>& change, bool withDisabled = false);
    /// Another drawing took the place of the row's file: where the job decides the colour it does so again.
    void FollowColor(JobRowId row, uint8_t bitsPerPixel);
    /// The record may have been changed by pointer: marks the job modified when it was, and shows the row.
    void RowChanged(JobRowId row);

    // ---- Selection ----

    /// In list order.
    std::vector<JobRowId> SelectedRows() const;
    JobRowId FirstSelected() const;
    bool HasSelection() const { return !m_selected.empty(); }
    bool IsSelected(JobRowId row) const { return m_selected.contains(row); }
    void Select(const std::vector<JobRowId>& rows);
    /// Every file; overlays stay as they are.
    void SelectAllFiles();
    /// The rows without those whose file is among them too.
    std::vector<JobRowId> Topmost(const std::vector<JobRowId>& rows) const;
    /// The rows of a scope, disabled ones included when asked to.
    std::vector<JobRowId> RowsInScope(int scope, bool withDisabled = false) const;
    /// Commands from a column's header act on every file instead of the selected rows.
    void SetWholeJob(bool wholeJob) { m_wholeJob = wholeJob; }
    bool IsWholeJob() const { return m_wholeJob; }
    /// What a command acts on: the selected rows or every file.
    std::vector<JobRowId> CommandRows() const;

    // ---- Arranging ----

    /// One place up (-1) or down (1), as one block. With files selected the files move, else overlays within their
    /// file. False when there is nowhere to go.
    bool MoveSelected(int direction);
    /// Moves or copies the selected rows before a file, or to the end of an overlay's file. Overlays dropped on a file
    /// become its own. False on a selected row and without one.
    bool DropSelected(JobRowId target, bool copy);
    /// Files by name and page, without regard to case.
    void SortFiles(bool ascending);
    void RemoveAllOverlays();

    // ---- Changes ----

    /// While one lives the list is not redrawn; afterwards it is redrawn once. They may be nested.
    class Bulk {
    public:
        explicit Bulk(JobModel& model) : m_model(model) { ++m_model.m_bulk; }
        ~Bulk() { m_model.EndBulk(); }
        Bulk(const Bulk&) = delete;
        Bulk& operator=(const Bulk&) = delete;

    private:
        JobModel& m_model;
    };

    /// One at a time; null for none.
    void SetWatcher(JobModelWatcher* watcher) { m_watcher = watcher; }
    /// Gets every removed node while it still lives; the model is whole again by then.
    std::function<void(const JobFileList&)> onRemoved;
    /// Tells whether a PDF file has colour; for jobs that are prepared for PageWide devices. Nothing: not known.
    std::function<std::optional<bool>(const std::string& path)> testPdfColor;

private:
    struct Row {
        CJobFileDef* node = nullptr;
        JobRowId parent = kNoRow;
        mutable size_t place = 0;  // where it was last seen; looked up from there
        size_t recordHash = 0;     // of the record as last shown: tells whether a pointer's owner changed it
    };

    JobFileList& Siblings(JobRowId parent) const;
    size_t IndexOf(const Row& row) const;
    void Adopt(CJobFileDef& node, JobRowId parent, size_t place);
    void Forget(CJobFileDef& node);
    void ApplyJobColor(_tagJobFileInfo& record, bool isFile);
    void SeparateFromSource(CJobFileDef& node);
    void CopyPendingColors(bool opening = false);
    bool NoteRecord(JobRowId row);
    /// For moves: the row keeps its id, its selection and whatever is bound to it.
    std::unique_ptr<CJobFileDef> Take(JobRowId row);
    void PutAt(std::unique_ptr<CJobFileDef> node, JobRowId parent, size_t place);
    void StructureChanged();
    void SelectionChanged();
    void EndBulk();

    CJobDef m_job;
    std::string m_path;
    int m_saveKind = kJobKindTicket;
    size_t m_fileHash = 0;
    bool m_modified = false, m_wholeJob = false;
    std::unordered_map<JobRowId, Row> m_rows;
    std::unordered_set<JobRowId> m_selected;
    JobRowId m_nextId;
    std::unordered_map<std::string, JobRowId> m_fileIds;          // who had the identifier last
    std::vector<std::pair<JobRowId, ColorCopy>> m_pendingColors;  // of new rows, written in one go

    JobModelWatcher* m_watcher = nullptr;
    int m_bulk = 0;
    bool m_rebuildPending = false, m_selectionPending = false;
};
