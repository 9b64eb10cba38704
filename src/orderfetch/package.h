#pragma once

#include <functional>
#include <string>
#include <vector>

#include "orderfetch/package_file.h"

/// The folder of a sheet: the destination or, by issue and discipline, the folders below it.
std::string FolderOfSheet(const std::string& destination, bool subfolders, const CDnldDoc& sheet);

/// The files that the marked sheets become, below the destination.
std::vector<std::string> FilesOfSheets(const DocumentList& documents, bool subfolders);

/// Selected places of a queue.
struct QueueSelection {
    int count = 0, first = -1, last = -1;
    bool IsBlock() const { return count > 0 && last - first + 1 == count; }
};

/// The queue of documents, from one or more packages, and where they go.
class CFolderPackage {
public:
    /// Asks where the documents of a new package go, and whether they may replace files there, and sets destination and
    /// subfolders; false when the operator cancelled.
    using ChooseDestination = std::function<bool(CFolderPackage& package, const DocumentList& documents)>;
    explicit CFolderPackage(ChooseDestination choose = {}) : m_choose(std::move(choose)) {}

    bool automatic = false;   // nobody is there to ask
    bool replace = false;     // he agreed before such a run
    bool subfolders = true;   // by issue and discipline
    std::string destination;
    OrderSource source = OrderSource::OrderingHub;
    std::string helpUrl;      // of the package read last

    /// Queues the marked documents of a package. A failure without a text: the operator cancelled. The documents then
    /// go to `refused`, if it is given.
    Status Load(const std::string& path, DocumentList* refused = nullptr);

    const DocumentList& Documents() const { return m_documents; }
    int Count() const { return static_cast<int>(m_documents.size()); }
    void Remove(int first, int last);
    /// False as long as a document may have to be downloaded again, also one that failed and left the queue.
    bool IsComplete() const;
    /// Takes the documents from first to last out and puts them before the one that is at `to` now.
    void Move(int first, int last, int to);

    // Where the first document of the selected block gets to, when the block can move: over waiting documents upwards,
    // over any downwards. -1 when it can't.
    int PlaceUp(const QueueSelection& selection, bool farthest) const;
    int PlaceDown(const QueueSelection& selection, bool farthest) const;

private:
    bool IsWaitingBlock(const QueueSelection& selection) const;
    const ChooseDestination m_choose;
    DocumentList m_documents;
    bool m_lostFailed = false;
};
