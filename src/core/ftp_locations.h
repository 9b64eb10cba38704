#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "core/application_database.h"

/// A named destination on an FTP or HTTP(S) server. The password is clear here and sealed in the table.
struct _tagFTPLocation {
    std::string FtpAddress;
    std::string FtpUserName;
    std::string FtpPassword;
    std::string FtpFolder;
    std::string LocationName;
    int IsPassive = 0;
    int LocationID = 0;  // 0: not stored yet
};

/// Stays valid after the list let go of it. To change a location, change a copy and give it to Update.
using FtpLocationPtr = std::shared_ptr<const _tagFTPLocation>;

/// The FTP locations of the database with a copy of them in memory, which is read anew when another program changed
/// the table. Any thread may read the list.
class CFtpLocationList {
public:
    explicit CFtpLocationList(ApplicationDatabase& database) : m_database(database) {}

    /// Reads the table anew; after a failure the list is empty.
    bool Load();
    /// Asks the database, not the list. The id stays as it was when there is none.
    bool FindIdByName(const std::string& name, int& id);
    FtpLocationPtr FindById(int id) const;
    /// A new row with an id of its own; then the list is loaded again unless it is to be kept.
    bool Add(const _tagFTPLocation& location, bool keepList);
    /// Writes only what differs from the location as it was before the operator changed it (null: as it is stored).
    /// Unless the list is to be kept, the location moves to its end.
    bool Update(const _tagFTPLocation& location, bool keepList, const _tagFTPLocation* before = nullptr);
    /// True when the row was deleted and the list had it.
    bool Delete(const _tagFTPLocation& location);
    /// From the list only.
    bool RemoveById(int id);
    void Clear();
    /// The list as it is now.
    std::vector<FtpLocationPtr> GetLocations() const;

private:
    void Refresh() const;
    bool Read() const;

    ApplicationDatabase& m_database;
    mutable std::mutex m_mutex, m_markMutex;
    mutable std::vector<FtpLocationPtr> m_locations;
    mutable int64_t m_mark = 0;  // of the table as it was read; 0: not yet
};
