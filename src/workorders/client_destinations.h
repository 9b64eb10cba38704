#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/ftp_locations.h"
#include "platform/result.h"

/// One print shop to which client workstations send their work orders. Its file is read by the workstations and holds
/// the password as it is: only its owner and group may read it.
struct _tagClientDestInfo {
    std::string Address1, Address2, City, Company;
    std::string ConfigName;  // the destination's name for the operator
    std::string ContactPerson, Email, Fax;
    std::string Folder;  // where the file is saved; not stored
    std::string Phone, State;
    std::string Logo1, Logo2;  // left and right: loaded, the Base64 text of an image; to be saved, the path of its file
    std::string Zip;
    bool ProjectRequired = false, PORequired = false;
    bool Encrypt = false;  // not stored
    _tagFTPLocation Upload;
};

/// The site's destinations, read once at the start of the program and not changed after.
class CClientDestManager {
public:
    virtual ~CClientDestManager() = default;

    /// False when the settings name no folder for them.
    bool LoadClientDestinations();
    void FreeDestinations() { m_destinations.clear(); }
    /// Null for a place outside the list.
    const _tagClientDestInfo* GetDestination(int index) const;
    const std::vector<std::unique_ptr<_tagClientDestInfo>>& GetDestinations() const { return m_destinations; }

    /// Keys that the file doesn't have leave their texts empty.
    static bool LoadDestination(const std::string& path, _tagClientDestInfo& destination);
    /// A logo that can't be read is stored empty.
    static bool SaveDestination(const std::string& path, const _tagClientDestInfo& destination);
    static std::string ReadFileAsBase64(const std::string& path);
    static bool WriteLogoFile(const std::string& base64, const std::string& path);

private:
    std::vector<std::unique_ptr<_tagClientDestInfo>> m_destinations;
};

/// The site's own logo, which lies with the installation or beside the program. Empty when it has none.
std::string FindSiteLogo();
/// What to tell the operator about the first field that has to be filled in and is empty; an empty text when there is
/// none.
std::string MissingDestinationField(const _tagClientDestInfo& destination, bool isOpenedFile);
/// In the destination's folder, named after it.
std::string NewDestinationPath(const _tagClientDestInfo& destination);
/// The setup program of the workstations and the destination's file in one archive, which lies beside the latter.
bool MakeClientZip(const std::string& destinationFile, const std::string& setupProgram);
