/*
 * Keeps the job of an editor as a tree of owned nodes, with a map from lasting row ids to those
 * nodes beside it. Nodes enter through SetJob or Insert, where Adopt gives them an id, applies the
 * job's colour rules and separates copies from their source; Remove takes them out and Forget
 * drops their ids. Edits are detected by hashing the record before and after. News goes to one
 * watcher, at once or, while a Bulk lives, gathered and sent by EndBulk. The tree and the map must
 * change together, as most lookups go from one to the other.
 */
#include "windows/editor/job_model.h"

#include <algorithm>
#include <random>
#include <string_view>
#include <utility>

#include "core/settings.h"
#include "jobs/file_crop.h"
#include "jobs/file_record.h"
#include "jobs/job_defaults.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

/// Far apart for every model, so that an id names one row of the whole program.
JobRowId FirstId() {
    std::random_device random;
    // The mask keeps the top bit clear, so ids stay far from kAtStart, and the final 1 keeps them
    // off kNoRow. A random 0x80000005 becomes 5 and gives 0x500000001; 2^32 ids lie between
    // neighbouring starts.
    return (JobRowId{random()} & 0x7FFFFFFF) << 32 | 1;
}

uint8_t ColorMode(bool color) { return color ? kJobColorColor : kJobColorBlackWhite; }

}  // namespace

JobModel::JobModel() : m_nextId(FirstId()) { ClearJob(); }

JobModel::~JobModel() { m_watcher = nullptr; }

// ---- The job as a whole -------------------------------------------------------------------------------------------

void JobModel::SetJob(CJobDef job) {
    CJobDef fresh = CreateJobRecords();
    if (!job.header) job.header = std::move(fresh.header);
    if (!job.address) job.address = std::move(fresh.address);
    if (!job.settings) job.settings = std::move(fresh.settings);
    if (!job.appInfo) job.appInfo = std::move(fresh.appInfo);
    const auto dropEmpty = [](JobFileList& files) {
        // Later code reads node->record without a test, so nodes lacking one must not get in. The
        // files are cleared first because the loop below dereferences each of them.
        std::erase_if(files, [](const auto& node) { return !node || !node->record; });
    };
    dropEmpty(job.files);
    for (const auto& file : job.files) dropEmpty(file->overlays);

    {
        const Bulk bulk(*this);
        // The old job now sits in the parameter and lives to the end of this method, which lets
        // onRemoved see its nodes after the rows are replaced.
        std::swap(m_job, job);
        m_rows.clear();
        m_selected.clear();
        m_fileIds.clear();
        for (size_t place = 0; place < m_job.files.size(); ++place) Adopt(*m_job.files[place], kNoRow, place);
        // Has to empty the pending list before the Bulk ends: EndBulk calls the same method
        // without the opening flag and would write colours for a job that was merely opened.
        CopyPendingColors(true);
        StructureChanged();
        SelectionChanged();
        // Not held back by the Bulk: the watcher hears ModifiedChanged before Rebuilt.
        SetModified(false);
    }
    if (onRemoved && !job.files.empty()) onRemoved(job.files);
}

CJobDef JobModel::CopyJob(bool withDisabled) const {
    CJobDef copy(m_job);
    if (!withDisabled) {
        const auto dropDisabled = [](JobFileList& files) {
            std::erase_if(files, [](const auto& node) { return node->record->enabled == 0; });
        };
        // Files go first, taking their overlays along; then only the overlays of the remaining
        // files need a look.
        dropDisabled(copy.files);
        for (const auto& file : copy.files) dropDisabled(file->overlays);
    }
    // The header's count has 16 bits: 40000 files are written as 32767 instead of wrapping to a
    // negative number.
    copy.header->fileCount = static_cast<int16_t>(std::min<size_t>(copy.files.size(), INT16_MAX));
    return copy;
}

void JobModel::SetModified(bool modified) {
    if (m_modified == modified) return;
    m_modified = modified;
    if (m_watcher) m_watcher->ModifiedChanged(modified);
}

// ---- Rows ---------------------------------------------------------------------------------------------------------

JobFileList& JobModel::Siblings(JobRowId parent) const {
    // The cast lets const lookups and changing methods share this one way to the list. An unknown
    // parent makes at() throw.
    return parent == kNoRow ? const_cast<JobFileList&>(m_job.files) : m_rows.at(parent).node->overlays;
}

size_t JobModel::IndexOf(const Row& row) const {
    const JobFileList& siblings = Siblings(row.parent);
    const size_t size = siblings.size();
    // From place 5 of 8 the search looks at 5, then 6 and 4, then 7 and 3, and so on. The place
    // found is stored in the mutable field as the next start. With an empty list size - 1 wraps,
    // but the loop doesn't run.
    const size_t start = std::min(row.place, size - 1);
    // Rows seldom move far: look around the last place.
    for (size_t distance = 0; distance < size; ++distance) {
        if (start + distance < size && siblings[start + distance].get() == row.node)
            return row.place = start + distance;
        if (distance <= start && siblings[start - distance].get() == row.node) return row.place = start - distance;
    }
    return row.place = size;  // never: a row is among its siblings
}

CJobFileDef* JobModel::Find(JobRowId row) const {
    const auto found = m_rows.find(row);
    return found == m_rows.end() ? nullptr : found->second.node;
}

_tagJobFileInfo* JobModel::Record(JobRowId row) const {
    CJobFileDef* node = Find(row);
    return node ? node->record.get() : nullptr;
}

JobRowPlace JobModel::PlaceOf(JobRowId row) const {
    const auto found = m_rows.find(row);
    if (found == m_rows.end()) return {};
    const int index = static_cast<int>(IndexOf(found->second));
    if (found->second.parent == kNoRow) return {index, -1};
    // An overlay needs two searches: its own among the overlays and its file's among the files.
    return {static_cast<int>(IndexOf(m_rows.at(found->second.parent))), index};
}

JobRowId JobModel::At(JobRowPlace place) const {
    if (place.file < 0 || place.file >= FileCount()) return kNoRow;
    const CJobFileDef& file = *m_job.files[static_cast<size_t>(place.file)];
    if (place.overlay < 0) return file.runtimeId;
    return static_cast<size_t>(place.overlay) < file.overlays.size()
               ? file.overlays[static_cast<size_t>(place.overlay)]->runtimeId
               : kNoRow;
}

JobRowId JobModel::ParentOf(JobRowId row) const {
    const auto found = m_rows.find(row);
    return found == m_rows.end() ? kNoRow : found->second.parent;
}

JobRowId JobModel::Sibling(JobRowId row, int distance) const {
    JobRowPlace place = PlaceOf(row);
    if (place.file < 0) return kNoRow;
    int& index = place.overlay < 0 ? place.file : place.overlay;
    index += distance;
    // Must be tested before At: going back from overlay 0 gives -1, which At would read as the
    // file itself.
    return index < 0 ? kNoRow : At(place);
}

int JobModel::ListIndex(JobRowId row) const {
    const JobRowPlace place = PlaceOf(row);
    if (place.file < 0) return -1;
    // For a file the overlay is -1 and cancels the 1. With 2 overlays on file 0 and none on file
    // 1, file 2 starts at 2 + 1 - 1 = 2 and ends at 4, counted from 0.
    int index = place.file + 1 + place.overlay;
    for (int file = 0; file < place.file; ++file)
        index += static_cast<int>(m_job.files[static_cast<size_t>(file)]->overlays.size());
    return index;
}

std::vector<JobRowId> JobModel::AllRows() const {
    std::vector<JobRowId> rows;
    rows.reserve(m_rows.size());
    for (const auto& file : m_job.files) {
        rows.push_back(file->runtimeId);
        for (const auto& overlay : file->overlays) rows.push_back(overlay->runtimeId);
    }
    return rows;
}

std::vector<JobRowId> JobModel::OverlaysOf(JobRowId file) const {
    std::vector<JobRowId> rows;
    const CJobFileDef* node = Find(file);
    if (node && !IsOverlay(file))
        for (const auto& overlay : node->overlays) rows.push_back(overlay->runtimeId);
    return rows;
}

JobRowId JobModel::NthFile(int number, bool enabledOnly) const {
    // The number only falls for files that count, since && stops early. For a disabled file
    // followed by two enabled ones, number 1 with enabledOnly finds the third.
    for (const auto& file : m_job.files)
        if ((!enabledOnly || file->record->enabled != 0) && number-- == 0) return file->runtimeId;
    return kNoRow;
}

// ---- Adding and removing ------------------------------------------------------------------------------------------

/// The rules of the job for the colour of a new row.
void JobModel::ApplyJobColor(_tagJobFileInfo& record, bool isFile) {
    const _tagJobSettings& settings = *m_job.settings;
    if (settings.colorMode == kJobColorColor) record.colorMode = kJobColorColor;
    // What follows overrides the line above, and only for files in jobs for the PageWide engine.
    if (!isFile || settings.processingEngine != kJobPageWideEngine) return;
    // A TIFF with 1 bit per pixel becomes black and white, one with 2 or more becomes colour.
    if (record.fileType == kFileTiff) record.colorMode = ColorMode(record.bitsPerPixel >= 2);
    // The callback may be unset, and calling an empty std::function throws. It comes last, after
    // the tests that need no look into the PDF.
    if (record.fileType != kFilePdf || !testPdfColor || !CSettingsManager().GetAutoDetectFileColor()) return;
    if (const std::optional<bool> color = testPdfColor(GetFilePath(record))) record.colorMode = ColorMode(*color);
}

/// A copy brings the identifier of its source: both would have the same colours for ever.
void JobModel::SeparateFromSource(CJobFileDef& node) {
    // The first row with an identifier is entered as its holder and needs nothing more.
    const auto [known, isNew] = m_fileIds.try_emplace(ReadField(node.record->fileId), node.runtimeId);
    if (isNew) return;
    const _tagJobFileInfo* const other = Record(known->second);
    // The entry is out of date when its row was removed or has another identifier by now; the new
    // row then takes it over without a copy of colours.
    if (!other || !std::ranges::equal(other->fileId, node.record->fileId)) {
        known->second = node.runtimeId;
        return;
    }
    m_pendingColors.emplace_back(node.runtimeId, SeparateColors(*node.record));
    m_fileIds[ReadField(node.record->fileId)] = node.runtimeId;
}

/// Opening a job changes no file: where its rows share their settings they go on doing so, as when they can't be
/// written.
void JobModel::CopyPendingColors(bool opening) {
    if (m_pendingColors.empty()) return;
    // Emptied before any work, so that no entry is handled twice.
    const auto pending = std::exchange(m_pendingColors, {});
    const std::string path = ColorSetOfJob(*m_job.settings, m_path);
    std::vector<ColorCopy> copies;
    for (const auto& [row, copy] : pending) copies.push_back(copy);
    // The new identifiers stay when there is nothing to share (opening, and no colour file exists)
    // or when the copy succeeded. Otherwise the loop below puts the old ones back.
    if (opening ? !FileExists(path) : bool(CopyColors(path, path, copies))) return;
    for (const auto& [row, copy] : pending) {
        // The row may have been removed while the entry waited for the end of a Bulk.
        if (!Record(row)) continue;
        WriteField(Record(row)->fileId, copy.from);
        // Takes the restored identifier into the hash; otherwise the next RowChanged would count
        // it as an edit and mark the job modified.
        NoteRecord(row);
    }
}

/// Gives the node and its overlays rows of their own; copies bring the id of their source.
void JobModel::Adopt(CJobFileDef& node, JobRowId parent, size_t place) {
    node.runtimeId = m_nextId++;
    // The entry must exist before the calls below, as NoteRecord looks the row up with at().
    // NoteRecord itself comes last so that its hash covers the colour and identifier set just
    // before.
    m_rows[node.runtimeId] = {&node, parent, place, 0};
    ApplyJobColor(*node.record, parent == kNoRow);
    SeparateFromSource(node);
    NoteRecord(node.runtimeId);
    // The tree has two levels: whatever hangs below an overlay gets no rows.
    if (parent != kNoRow) return;
    for (size_t i = 0; i < node.overlays.size(); ++i) Adopt(*node.overlays[i], node.runtimeId, i);
}

void JobModel::Forget(CJobFileDef& node) {
    const auto row = m_rows.find(node.runtimeId);
    // The id alone isn't enough: a copied node can still bear the id of its source, whose row must
    // stay.
    if (row == m_rows.end() || row->second.node != &node) return;
    // Read now, because erasing the row makes the iterator invalid.
    const bool isFile = row->second.parent == kNoRow;
    m_rows.erase(row);
    if (m_selected.erase(node.runtimeId)) SelectionChanged();
    if (isFile)
        for (const auto& overlay : node.overlays) Forget(*overlay);
}

JobRowId JobModel::Insert(std::unique_ptr<CJobFileDef>&& node, JobRowId parent, JobRowId after) {
    // Nothing has been moved out of the reference yet, so on refusal the caller's pointer is
    // untouched.
    if (!node || !node->record || (parent != kNoRow && (!Find(parent) || IsOverlay(parent)))) return kNoRow;
    std::erase_if(node->overlays, [](const auto& overlay) { return !overlay || !overlay->record; });
    JobFileList& siblings = Siblings(parent);
    size_t place = siblings.size();
    // An unknown row, or one under another parent, is treated like kAtEnd.
    if (after == kAtStart) place = 0;
    else if (after != kAtEnd && Find(after) && ParentOf(after) == parent) place = IndexOf(m_rows.at(after)) + 1;

    const bool announce = m_watcher && m_bulk == 0;
    const int index = static_cast<int>(place);
    // Has to come before the list grows and EndInsert after Adopt, so that the watcher can already
    // look up the new row by then. Inside a Bulk both are left out and one Rebuilt follows at its
    // end.
    if (announce)
        m_watcher->BeginInsert(parent == kNoRow ? JobRowPlace{index, -1} : JobRowPlace{PlaceOf(parent).file, index});
    CJobFileDef& inserted = **siblings.insert(siblings.begin() + index, std::move(node));
    Adopt(inserted, parent, place);
    // Inside a Bulk the copies wait for EndBulk, which hands them over in a single call.
    if (m_bulk == 0) CopyPendingColors();
    if (announce) m_watcher->EndInsert();
    else StructureChanged();
    SetModified(true);
    return inserted.runtimeId;
}

void JobModel::Remove(const std::vector<JobRowId>& rows) {
    JobFileList removed;
    {
        const Bulk bulk(*this);
        // Overlays whose file is also in the list must be left out: Forget drops them with the
        // file, and Take would throw on their ids.
        for (const JobRowId row : Topmost(rows)) {
            removed.push_back(Take(row));
            Forget(*removed.back());
        }
        if (removed.empty()) return;
        StructureChanged();
        SetModified(true);
    }
    // Called after the block so that the Bulk has ended; the nodes are freed when this method
    // returns.
    if (onRemoved) onRemoved(removed);
}

std::unique_ptr<CJobFileDef> JobModel::Take(JobRowId row) {
    // The row must exist. Its entry stays in the map, and its node pointer stays valid because
    // only the owning pointer moves; PutAt relies on both.
    const Row& entry = m_rows.at(row);
    JobFileList& siblings = Siblings(entry.parent);
    const auto at = siblings.begin() + static_cast<ptrdiff_t>(IndexOf(entry));
    std::unique_ptr<CJobFileDef> node = std::move(*at);
    siblings.erase(at);
    return node;
}

void JobModel::PutAt(std::unique_ptr<CJobFileDef> node, JobRowId parent, size_t place) {
    Row& entry = m_rows.at(node->runtimeId);
    entry.parent = parent;
    // The place counts in the list as it is after Take and may be at most its size.
    entry.place = place;
    JobFileList& siblings = Siblings(parent);
    siblings.insert(siblings.begin() + static_cast<ptrdiff_t>(place), std::move(node));
}

// ---- Changing -----------------------------------------------------------------------------------------------------

/// True when the record differs from the last time.
bool JobModel::NoteRecord(JobRowId row) {
    Row& entry = m_rows.at(row);
    const auto* bytes = reinterpret_cast<const char*>(entry.node->record.get());
    // Hashes the raw bytes of the whole record, so a change in any field is noticed without naming
    // the fields.
    const size_t hash = std::hash<std::string_view>{}({bytes, sizeof(_tagJobFileInfo)});
    return std::exchange(entry.recordHash, hash) != hash;
}

void JobModel::Change(const std::vector<JobRowId>& rows, const std::function<void(_tagJobFileInfo&)>& change) {
    std::vector<JobRowId> changed;
    for (const JobRowId row : rows) {
        _tagJobFileInfo* record = Record(row);
        if (!record) continue;
        change(*record);
        // Rows whose record came out the same are not reported, and if none differs the job isn't
        // marked modified.
        if (NoteRecord(row)) changed.push_back(row);
    }
    if (changed.empty()) return;
    SetModified(true);
    if (m_bulk > 0) m_rebuildPending = true;
    else if (m_watcher) m_watcher->RowsChanged(changed);
}

void JobModel::ChangeScope(int scope, const std::function<void(FileSettings&)>& change, bool withDisabled) {
    // kScopeAllFiles is -1, below the range from kScopeSelected to kScopeAll, and so is tested by
    // itself. kScopeNone ends here.
    if (scope != kScopeAllFiles && (scope < kScopeSelected || scope > kScopeAll)) return;
    Change(RowsInScope(scope, withDisabled), [&change](_tagJobFileInfo& record) {
        FileSettings settings(record);
        change(settings);
        // The exchange stores the new record and hands back the old one, so CarryCrop gets both
        // states.
        CarryCrop(std::exchange(record, settings.Record()), record);
    });
    SetModified(true);
}

void JobModel::FollowColor(JobRowId row, uint8_t bitsPerPixel) {
    Change({row}, [&](_tagJobFileInfo& record) {
        // Must be compared with the old depth, before it is overwritten. A 1-bit drawing in black
        // and white followed its depth and turns to colour with a 24-bit one; a 1-bit drawing set
        // to colour did not and keeps its mode.
        if (m_job.settings->colorMode == kJobColorAuto && record.colorMode == ColorMode(record.bitsPerPixel >= 2))
            record.colorMode = ColorMode(bitsPerPixel >= 2);
        record.bitsPerPixel = bitsPerPixel;
        ApplyJobColor(record, !IsOverlay(row));
    });
}

void JobModel::RowChanged(JobRowId row) {
    _tagJobFileInfo* record = Record(row);
    if (!record) return;
    // Done before the hash is taken, so that a colour job's rule is part of the comparison.
    if (m_job.settings->colorMode == kJobColorColor) record->colorMode = kJobColorColor;
    if (NoteRecord(row)) SetModified(true);
    // Reached even when the record is the same, as the caller asked for the row to be shown.
    if (m_bulk > 0) m_rebuildPending = true;
    else if (m_watcher) m_watcher->RowsChanged({row});
}

void JobModel::StructureChanged() {
    if (m_bulk > 0) m_rebuildPending = true;
    else if (m_watcher) m_watcher->Rebuilt();
}

void JobModel::SelectionChanged() {
    if (m_bulk > 0) m_selectionPending = true;
    else if (m_watcher) m_watcher->SelectionChanged();
}

void JobModel::EndBulk() {
    // Only the outermost Bulk goes on; inner ones leave their news to it.
    if (--m_bulk > 0) return;
    CopyPendingColors();
    // Both flags are cleared before the watcher is called, so news that arises during the calls
    // isn't wiped out afterwards.
    const bool rebuilt = std::exchange(m_rebuildPending, false);
    const bool selected = std::exchange(m_selectionPending, false);
    // Rebuilt goes first, so that the watcher knows the rows when it is told about the selection.
    if (m_watcher && rebuilt) m_watcher->Rebuilt();
    if (m_watcher && selected) m_watcher->SelectionChanged();
}
