#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

class CPlotListView;
struct CJobDef;

/// The page files that were made for one editor. They end with it, unless a job needs them.
class TemporaryPages {
public:
    void Add(const std::string& path, const std::string& source = {}) {
        if (!IsFrom(path, source)) m_paths.push_back(path);
        m_sources[path] = source;
    }
    bool IsFrom(const std::string& path, const std::string& source) const {
        const auto found = m_sources.find(path);
        return found != m_sources.end() && found->second == source && std::ranges::count(m_paths, path) > 0;
    }
    const std::vector<std::string>& Paths() const { return m_paths; }
    /// The job was saved or sent: the page files that it names stay, whichever editor made them.
    static void Keep(const CJobDef& job);
    /// The page got another name: it is the operator's own now, and so is what gets its old name.
    static void LetGo(const std::string& path);
    /// Deletes the files, or leaves them to another editor that has them in its job.
    void EndWith(const CPlotListView& editor);

private:
    std::vector<std::string> m_paths;
    std::map<std::string, std::string> m_sources;  // by path
};
