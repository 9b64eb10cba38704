/*
 * Rearranges the job's tree of files and their overlays: moving by one place, dropping a dragged
 * selection, sorting, and removing overlays. Moves take nodes out with Take and put them back with
 * PutAt, so an index found before a Take may be stale after it. m_rows keeps the place of each row
 * beside the tree and has to change together with it. Changed lists are reported through
 * StructureChanged and SetModified.
 */
#include <algorithm>

#include "jobs/overlay_places.h"
#include "platform/text.h"
#include "windows/editor/job_model.h"

namespace {

/// Name and page, folded in ASCII only.
std::string SortKey(const _tagJobFileInfo& record) {
    // The padding to five digits lets a text comparison follow the page numbers: "Plan" with page
    // 2 gives "plan-00002", which comes before "plan-00010".
    std::string key = ReadField(record.name) + Format("-%.5d", record.page);
    for (char& c : key)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    return key;
}

}  // namespace

// A selection with gaps closes up: with B and D chosen in A B C D, moving up gives B D A C. When
// the outermost chosen row is already at the edge, nothing moves and the result is false.
bool JobModel::MoveSelected(int direction) {
    std::vector<JobRowId> rows = Topmost(SelectedRows());
    if (rows.empty()) return false;
    // Rows of one level, so that a button never turns a file into an overlay.
    const bool files = std::ranges::any_of(rows, [this](JobRowId row) { return !IsOverlay(row); });
    const JobRowId parent = files ? kNoRow : ParentOf(rows.front());
    std::erase_if(rows, [&](JobRowId row) { return ParentOf(row) != parent; });

    const JobRowId anchor = Sibling(direction < 0 ? rows.front() : rows.back(), direction);
    if (anchor == kNoRow) return false;
    const Bulk bulk(*this);
    std::vector<std::unique_ptr<CJobFileDef>> nodes;
    for (const JobRowId row : rows) nodes.push_back(Take(row));
    // Looked up only now, because taking the rows out shifts the anchor. When A moves down in A B
    // C, B has come to 0 and A goes in at 1.
    size_t place = IndexOf(m_rows.at(anchor)) + (direction < 0 ? 0 : 1);
    for (auto& node : nodes) PutAt(std::move(node), parent, place++);
    StructureChanged();
    SetModified(true);
    return true;
}

bool JobModel::DropSelected(JobRowId target, bool copy) {
    if (!Find(target) || IsSelected(target)) return false;
    const JobRowId targetFile = IsOverlay(target) ? ParentOf(target) : target;
    const bool asOverlays = target != targetFile;

    std::vector<JobRowId> selected = SelectedRows();
    if (asOverlays) std::erase(selected, targetFile);  // a file can't lie on itself
    // Comes after the target file was struck out, so that its chosen overlays still count as
    // topmost.
    selected = Topmost(selected);
    if (selected.empty()) return false;

    // An overlay follows the sheet on which it comes to lie.
    const auto follow = [this](CJobFileDef& overlay, JobRowId parent, JobRowId owner) {
        MoveToSheet(*overlay.record, *Record(parent), *Record(owner));
    };
    const Bulk bulk(*this);
    if (copy) {
        // The copies are made before the first one is put anywhere.
        JobFileList copies;
        std::vector<JobRowId> parents;
        for (const JobRowId row : selected) {
            copies.push_back(std::make_unique<CJobFileDef>(*Find(row)));
            parents.push_back(ParentOf(row));
        }
        // Copied files go in before the target file. A copied overlay goes to the file copied
        // last, or to the target file as long as there is none.
        JobRowId owner = targetFile, after = Sibling(targetFile, -1);
        if (after == kNoRow) after = kAtStart;
        for (size_t i = 0; i < copies.size(); ++i) {
            const bool isFile = parents[i] == kNoRow;
            if (isFile && !asOverlays) {
                owner = after = Insert(std::move(copies[i]), kNoRow, after);
                continue;
            }
            JobFileList below;
            // Overlays have none of their own here: a file that becomes one passes its overlays on
            // to the same owner.
            if (isFile) below = std::move(copies[i]->overlays);
            else follow(*copies[i], parents[i], owner);
            Insert(std::move(copies[i]), owner);
            for (auto& overlay : below) Insert(std::move(overlay), owner);
        }
        return true;
    }

    JobRowId owner = targetFile;
    for (const JobRowId row : selected) {
        const JobRowId parent = ParentOf(row);
        const bool isFile = parent == kNoRow;
        std::unique_ptr<CJobFileDef> node = Take(row);
        if (isFile && !asOverlays) {
            owner = row;
            // Each file put here pushes the target down by one, so the index is read anew and the
            // files keep their order.
            PutAt(std::move(node), kNoRow, IndexOf(m_rows.at(targetFile)));
            continue;
        }
        JobFileList below;
        if (isFile) below = std::move(node->overlays);
        else follow(*node, parent, owner);
        node->overlays.clear();
        JobFileList& overlays = Siblings(owner);
        PutAt(std::move(node), owner, overlays.size());
        for (auto& overlay : below) PutAt(std::move(overlay), owner, overlays.size());
    }
    Select({});
    StructureChanged();
    SetModified(true);
    return true;
}

void JobModel::SortFiles(bool ascending) {
    struct Keyed {
        std::string key;
        size_t place;
    };
    std::vector<Keyed> order;
    order.reserve(m_job.files.size());
    for (const auto& file : m_job.files) order.push_back({SortKey(*file->record), order.size()});
    // Swapping the operands instead of reversing the result keeps files with equal keys in their
    // present order in both directions.
    std::ranges::stable_sort(order, [ascending](const Keyed& a, const Keyed& b) {
        return ascending ? a.key < b.key : b.key < a.key;
    });
    // Places that still ascend mean that nothing would move, so the job doesn't become modified.
    if (std::ranges::is_sorted(order, {}, &Keyed::place)) return;
    JobFileList sorted;
    sorted.reserve(order.size());
    for (const Keyed& entry : order) {
        // The row's place is set before its node is moved away, since the id is read through the
        // old list.
        m_rows.at(m_job.files[entry.place]->runtimeId).place = sorted.size();
        sorted.push_back(std::move(m_job.files[entry.place]));
    }
    m_job.files = std::move(sorted);
    StructureChanged();
    SetModified(true);
}

void JobModel::RemoveAllOverlays() {
    std::vector<JobRowId> overlays;
    for (const auto& file : m_job.files)
        for (const auto& overlay : file->overlays) overlays.push_back(overlay->runtimeId);
    // The ids are collected first, so that Remove doesn't change the lists while they are walked.
    Remove(overlays);
}
