/*
 * Keeps unsent activities in an XML file shared with other programs. Saving, listing and deleting
 * all go through Change, which locks the file, parses it, hands the activities to a callback and
 * writes the tree back if the callback returns true. Reading and writing under one lock keeps a
 * program from overwriting what another one has just added.
 */
#include "companions/tallytrack/activity_file.h"

#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr int kLockWait = 10000;  // milliseconds

// Ids are compared in folded letters, so the sets given to DeleteActivityFromFile have to be
// folded as well.
std::string IdOf(pugi::xml_node activity) { return FoldCase(activity.attribute("id").value()); }

}  // namespace

CActivityFile::CActivityFile(const std::string& folder, CLogFile& log)
    : m_path(JoinPath({folder, "DravikTelloxActivity.xml"})), m_log(log) {}

// Returns 0 so that Change can report and leave in one statement. For a damaged file it is called
// just for the report, and the work goes on.
int CActivityFile::Fail(const std::string& reason) const {
    m_log.Trace("--F: %s", reason.c_str());
    Notice("Unsent accounting activities: " + reason);
    return 0;
}

int CActivityFile::Change(const std::function<bool(pugi::xml_node)>& change) {
    const FileLock lock(m_path, kLockWait);
    if (!lock) return Fail(m_path + (lock.Holder().empty() ? " can't be written" : " is in use by " + lock.Holder()));
    std::string bytes;
    if (FileExists(m_path)) {
        auto read = ReadWholeFile(m_path);
        if (!read) return Fail(read.Failure().text);
        bytes = std::move(read.Value());
    }
    pugi::xml_document document;
    if (bytes.empty()) {
        m_log.Trace("--I: activity file not exisis creating--");
    } else if (const auto parsed = document.load_buffer(bytes.data(), bytes.size()); !parsed) {
        // A failed parse can leave part of a tree, which would otherwise end up in the new file.
        document.reset();
        const std::string aside =
            GetPathWithoutExtension(m_path) + FormatTime(LocalTimeNow(), "-damaged-%Y%m%d-%H%M%S.xml");
        // Stops when the file can't be moved, because the save below would overwrite its contents.
        if (const Status moved = RenameNoReplace(m_path, aside); !moved) return Fail(moved.Failure().text);
        Fail(m_path + " is damaged (" + parsed.description() + ") and now called " + aside);
    }
    pugi::xml_node root = document.document_element();
    if (!root) root = document.append_child("tellox");
    pugi::xml_node activities = root.child("activities");
    if (!activities) activities = root.append_child("activities");
    // Without a change nothing is written, and that is a success too.
    if (!change(activities)) return 1;
    const Status saved = SaveWholeFile(m_path, XmlText(document));
    return saved ? 1 : Fail(saved.Failure().text);
}

int CActivityFile::SaveActivitiesToFile(const _tagActivityList& list) {
    return Change([&](pugi::xml_node activities) {
        std::set<std::string> known;
        for (const pugi::xml_node activity : activities.children("activity")) known.insert(IdOf(activity));
        for (const _tagActivityInfo& activity : list) {
            // The set grows with the list, so an id that occurs twice in it is also stored once.
            if (known.insert(FoldCase(activity.id)).second)
                CTelloxActivityParser::Write(activities, activity, CTelloxActivityParser::Form::Archive);
            else
                m_log.Trace("--I: activity %s is already exisis in file discarding", activity.id.c_str());
        }
        return true;
    });
}

int CActivityFile::GetActivityListFromFile(_tagActivityList& list) {
    return Change([&](pugi::xml_node activities) {
        for (const pugi::xml_node activity : activities.children("activity"))
            if (activity.child("document")) list.push_back(CTelloxActivityParser::Read(activity));
        return false;
    });
}

int CActivityFile::DeleteActivityFromFile(const std::set<std::string>& ids) {
    return Change([&](pugi::xml_node activities) {
        bool changed = false;
        for (pugi::xml_node next, activity = activities.child("activity"); activity; activity = next) {
            // Taken before the removal, which destroys the node and its link to the next one.
            next = activity.next_sibling("activity");
            if (ids.contains(IdOf(activity))) changed |= activities.remove_child(activity);
        }
        // Ids that aren't in the file are no failure: the result is still 1, and Forget can drop
        // them.
        return changed;
    });
}
