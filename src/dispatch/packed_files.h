#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/result.h"
#include "records/job_tree.h"

/// Finds places below one folder for the files of a job, so that the job can be opened there on another machine. A file
/// that several entries name is taken once; different files of one name go into "_1" and so on.
class PackedFiles {
public:
    /// No file comes to this place.
    void Reserve(const std::string& place);
    /// For the file, its pens, its fold preset and its overlays; the records then name these places.
    Status Add(CJobFileDef& file);
    /// The place of one more file, there under its own name or the given one.
    std::string Add(const std::string& source, std::string name = {});
    /// Each source and its place, in the order of the job.
    const std::vector<std::pair<std::string, std::string>>& Places() const { return m_places; }

private:
    std::vector<std::pair<std::string, std::string>> m_places;
    std::map<std::string, std::string> m_sources;  // folded place -> source
};
