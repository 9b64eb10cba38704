/*
 * Keeps the list of destinations for work orders and reads and writes each as one section of an
 * INI file. Loading and saving both walk the table kKeys, which ties a key to its member. A logo
 * changes its form between them: loading leaves Base64 text in the member, while saving takes the
 * member as a path and encodes that file. A loaded destination therefore needs its logos written
 * out with WriteLogoFile, and the paths put in their place, before it is saved again. The free
 * functions support the setting up of a destination, from the check of its fields to the archive
 * for clients.
 */
#include "workorders/client_destinations.h"

#include "core/archiver.h"
#include "core/base64.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

using Info = _tagClientDestInfo;
using Upload = _tagFTPLocation;

constexpr char kSection[] = "DravikDestination";
constexpr size_t kTextLength = 1023;  // of a value but a logo
// 1,048,576 bytes, for an INI file as for a logo's file. Logos count in the INI file as Base64,
// four characters for three bytes: one of 300,000 bytes takes 400,000 of them.
constexpr uint64_t kLargestFile = 1 << 20;

/// One key of the file in the order of writing; it belongs to the one member that is set.
struct DestinationKey {
    const char* key;
    std::string Info::*text = nullptr;
    bool Info::*flag = nullptr;
    std::string Upload::*uploadText = nullptr;
    std::string Info::*logo = nullptr;
};
// UseFTPPassive names no member, because IsPassive is a number and fits none of the pointer types.
// Loading and saving take an entry without a pointer to mean IsPassive, so there can be only one
// of that kind.
constexpr DestinationKey kKeys[] = {
    {.key = "Zip", .text = &Info::Zip},
    {.key = "Address1", .text = &Info::Address1},
    {.key = "Address2", .text = &Info::Address2},
    {.key = "City", .text = &Info::City},
    {.key = "Company", .text = &Info::Company},
    {.key = "ConfigName", .text = &Info::ConfigName},
    {.key = "ContactPerson", .text = &Info::ContactPerson},
    {.key = "Email", .text = &Info::Email},
    {.key = "Fax", .text = &Info::Fax},
    {.key = "ProjectRequired", .flag = &Info::ProjectRequired},
    {.key = "PORequired", .flag = &Info::PORequired},
    {.key = "FTPFolder", .uploadText = &Upload::FtpFolder},
    {.key = "FTPPassword", .uploadText = &Upload::FtpPassword},
    {.key = "FTPServer", .uploadText = &Upload::FtpAddress},
    {.key = "FTPUser", .uploadText = &Upload::FtpUserName},
    {.key = "Phone", .text = &Info::Phone},
    {.key = "State", .text = &Info::State},
    {.key = "UseFTPPassive"},
    {.key = "Logo1", .logo = &Info::Logo1},
    {.key = "Logo2", .logo = &Info::Logo2},
};

}  // namespace

bool CClientDestManager::LoadClientDestinations() {
    // Pointers that GetDestination gave out end here, even if the function then returns false.
    FreeDestinations();
    const CSettingsManager settings;
    std::string folder = ToNativePath(settings.GetDestinationsPath());
    // The folder from the settings comes first, then "Destinations" below the installation. Only
    // when both paths are empty does loading fail; a folder without INI files gives an empty list
    // and true.
    if (folder.empty()) {
        const std::string installed = ToNativePath(settings.GetInstallPath());
        if (installed.empty()) return false;
        folder = JoinPath({installed, "Destinations"});
    }
    std::vector<std::string> files;
    FindFiles(folder, "*.ini", kFileNormal | kFileArchive, files);
    for (const std::string& file : files) {
        auto destination = std::make_unique<Info>();
        if (LoadDestination(file, *destination)) m_destinations.push_back(std::move(destination));
    }
    return true;
}

const _tagClientDestInfo* CClientDestManager::GetDestination(int index) const {
    // With three destinations, 0 to 2 are known, while -1 and 3 give null. The list still owns
    // what is returned.
    const bool known = index >= 0 && static_cast<size_t>(index) < m_destinations.size();
    return known ? m_destinations[static_cast<size_t>(index)].get() : nullptr;
}

bool CClientDestManager::LoadDestination(const std::string& path, _tagClientDestInfo& destination) {
    const auto bytes = ReadWholeFile(path, kLargestFile);
    if (!bytes) TraceLog("client destination: %s", bytes.Failure().text.c_str());
    // After a failed read an empty text is parsed, so the loop still sets each member of the
    // table, instead of leaving what the caller had in it.
    const IniText file = IniText::Parse(bytes ? bytes.Value() : std::string());
    for (const DestinationKey& key : kKeys) {
        const std::string value = file.Get(kSection, key.key);
        if (key.text) {
            destination.*key.text = CutText(value, kTextLength);
        } else if (key.flag) {
            // Only "1" is true; "yes" or "true" counts as false.
            destination.*key.flag = value == "1";
        } else if (key.uploadText) {
            destination.Upload.*key.uploadText = CutText(value, kTextLength);
        } else if (key.logo) {
            // Not cut like the other texts, as shortened Base64 would lose a part of the image.
            destination.*key.logo = value;
        } else {
            destination.Upload.IsPassive = value == "1" ? 1 : 0;
        }
    }
    return true;
}

bool CClientDestManager::SaveDestination(const std::string& path, const _tagClientDestInfo& destination) {
    const auto older = ReadWholeFile(path, kLargestFile);
    // A file that exists but can't be read is left alone, because writing would replace contents
    // that were never seen. A missing file is no failure: the new one starts from an empty text.
    if (!older && FileExists(path)) {
        Notice(Status(older.Failure()));
        return false;
    }
    IniText file = IniText::Parse(older ? older.Value() : std::string());
    for (const DestinationKey& key : kKeys) {
        // Only the last two branches below use this. For an entry with a text, an upload text or a
        // logo it is worked out but ignored.
        const bool set = key.flag ? destination.*key.flag : destination.Upload.IsPassive != 0;
        file.Set(kSection, key.key,
                 key.text         ? destination.*key.text
                 : key.uploadText ? destination.Upload.*key.uploadText
                 : key.logo       ? ReadFileAsBase64(destination.*key.logo)
                 : set            ? "1"
                                  : "0");
    }
    const Status saved = SaveWholeFile(path, file.ToBytes());
    if (!saved) {
        TraceLog("client destination: %s", saved.Failure().text.c_str());
        return false;
    }
    HideFromOthers(path);
    return true;
}

std::string CClientDestManager::ReadFileAsBase64(const std::string& path) {
    const auto bytes = ReadWholeFile(path, kLargestFile);
    if (!bytes) return {};
    CRVBase64Coder coder;
    coder.Encode(bytes.Value().data(), bytes.Value().size());
    // Built from pointer and length, so it needs no closing zero, and copied before the coder and
    // its buffer end.
    return {coder.GetEncoded(), coder.GetEncodedLength()};
}

bool CClientDestManager::WriteLogoFile(const std::string& base64, const std::string& path) {
    CRVBase64Coder coder;
    coder.Decode(base64.data(), base64.size());
    return bool(
        SaveWholeFile(path, std::string_view(reinterpret_cast<const char*>(coder.GetPlain()), coder.GetPlainLength())));
}

std::string FindSiteLogo() {
    for (const std::string& folder : {ToNativePath(CSettingsManager().GetInstallPath()), ProgramFolder()}) {
        // An empty folder stays an empty path. Joined with the file name it could become a
        // relative path, which would be looked up in the current directory.
        const std::string path = folder.empty() ? folder : FindPathNoCase(JoinPath({folder, "DvWorkorder.gif"}));
        if (FileExists(path) && !IsDirectory(path)) return path;
    }
    return {};
}

std::string MissingDestinationField(const _tagClientDestInfo& destination, bool isOpenedFile) {
    // The order decides which message comes first: with City and Email both empty the result is
    // text 615, and 612 follows once City is filled in. The pairs refer to the destination's own
    // strings and copy none.
    const std::pair<const std::string&, int> fields[] = {
        {destination.Address1, 614},          {destination.City, 615},
        {destination.Company, 609},           {destination.ConfigName, 756},
        {destination.ContactPerson, 755},     {destination.Email, 612},
        {destination.Upload.FtpAddress, 754}, {destination.Upload.FtpUserName, 753}};
    for (const auto& [text, message] : fields) {
        if (text.empty()) return LoadResString(message);
    }
    // Folder isn't stored in the file, so a destination that was opened from one may lack it. A
    // new one needs it, since NewDestinationPath builds on it.
    return isOpenedFile || !destination.Folder.empty() ? std::string() : LoadResString(752);
}

std::string NewDestinationPath(const _tagClientDestInfo& destination) {
    // ConfigName is free text for the operator, so it goes through SafeComponent, extension
    // included, before it serves as a file name.
    return JoinPath({destination.Folder, SafeComponent(destination.ConfigName + ".ini")});
}

bool MakeClientZip(const std::string& destinationFile, const std::string& setupProgram) {
    // The names inside the archive, matched by position with the files below. For setup.exe and
    // shop.ini they are setup.exe and Destinations\shop.ini, the same subfolder in which
    // LoadClientDestinations looks when the settings name none.
    const std::vector<std::string> names{GetFilePart(setupProgram, FilePart::Name),
                                         "Destinations\\" + GetFilePart(destinationFile, FilePart::Name)};
    const Status packed =
        ZipFiles(GetFilePart(destinationFile, FilePart::BarePath) + ".zip", {setupProgram, destinationFile}, &names);
    Notice(packed);
    return static_cast<bool>(packed);
}
