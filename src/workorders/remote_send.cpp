#include <algorithm>
#include <filesystem>
#include <system_error>

#include "core/archiver.h"
#include "core/settings.h"
#include "dispatch/send_note.h"
#include "jobs/job_paths.h"
#include "kits/ftp.h"
#include "kits/http.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "workorders/work_order_dispatcher.h"

namespace {

constexpr char kUserAgent[] = "ZED_OVUR_UZUDODEVO_DAVA";
/// The server may have to unpack an order of several GB before it answers; an order given up too early would go out
/// twice.
constexpr std::chrono::minutes kPatience{15};

/// Tells the dispatcher how far a transfer is.
class CFTPClientStatus : public CFTPClient {
public:
    CFTPClientStatus(const CWorkOrderDispatcher& dispatcher, uint64_t totalBytes)
        : m_dispatcher(dispatcher), m_totalBytes(std::max<uint64_t>(totalBytes, 1)) {}

protected:
    bool OnSendProgress(uint64_t bytesSent) override {
        const int percent = static_cast<int>(static_cast<double>(bytesSent) * 100 / static_cast<double>(m_totalBytes));
        if (percent != m_lastPercent) m_dispatcher.ReportStatus(Format("%s... %d %% ", "Transfering", percent));
        m_lastPercent = percent;
        return !m_dispatcher.Cancelled();
    }

private:
    const CWorkOrderDispatcher& m_dispatcher;
    const uint64_t m_totalBytes;
    int m_lastPercent = 0;
};

/// The folder of an FTP location as the beginning of a file's path there.
std::string RemoteFolder(const std::string& entered) {
    std::string folder = TrimBlanks(entered);
    std::ranges::replace(folder, '\\', '/');
    if (folder == "/") return folder;
    while (folder.starts_with('/')) folder.erase(0, 1);
    while (folder.ends_with('/')) folder.pop_back();
    return folder.empty() ? folder : folder + "/";
}

bool IsWebAddress(const std::string& address) {
    const std::string start = FoldCase(address.substr(0, 7));
    return start == "http://" || start == "https:/";
}

}  // namespace

bool CWorkOrderDispatcher::SendRemote(const _tagFTPLocation* location) {
    ReportStatus("Generating work order");
    if (!location) return Fail("Invalid remote destination");
    const std::string folder = FolderOfFile(m_workOrderFile), temporary = CSettingsManager().GetTempPath();
    const auto made = MakeTempFolder(temporary, "WorkOrder_");
    if (!made) return Fail(made.Failure().text);
    const std::shared_ptr<void> removed(nullptr, [&](void*) { DeleteFolder(made.Value()); });
    const std::string archive = JoinPath({made.Value(), SafeComponent(m_order.FormName + ".zip")});

    ReportStatus("Enumerating files");
    std::vector<std::string> files, names;
    const std::string below;
    FindFiles(folder, "*.*", kFileNormal | kFileArchive | kFileReadOnly, names, &below);
    for (const std::string& name : names) files.push_back(JoinPath({folder, name}));
    ReportStatus("Creating work order bundle");
    if (!ZipFiles(archive, files, &names)) return Fail("Failed to create work order remote file");

    const std::string& address = location->FtpAddress;
    SendNote note(m_order.FormName);
    note.Sending(address);
    if (!(IsWebAddress(address) ? SendByHttp(archive, address) : SendByFtp(archive, *location))) return false;

    ReportStatus("Removing temporary files");
    // Only what was made for this send: an order that was opened elsewhere is the operator's own.
    if (folder == JoinPath({temporary, GetFilePart(m_workOrderFile, FilePart::BareName)})) DeleteFolder(folder);
    ReportStatus("Work order dispatched successfully");
    ReportFinished("Work order dispatched successfully");
    return true;
}

bool CWorkOrderDispatcher::SendByFtp(const std::string& archive, const _tagFTPLocation& location) {
    std::error_code ignored;
    CFTPClientStatus client(*this, std::filesystem::file_size(archive, ignored));
    ReportStatus("Connecting to remote queue");
    if (!client.Connect(location.FtpAddress, location.FtpUserName, location.FtpPassword)) {
        TraceLog("%s", client.GetLastErrorText().c_str());
        return Fail("Failed to connect to remote location " + location.FtpAddress + "\n" + client.GetLastErrorText());
    }
    ReportStatus("Dispatching work order to remote queue");
    client.SetPassive(location.IsPassive != 0);
    const std::string path = RemoteFolder(location.FtpFolder) + GetFilePart(archive, FilePart::BareName);
    std::string free = path + ".zip";
    // Another order, which nobody may have fetched yet.
    for (int i = 2; i < 1000 && client.HasFile(free); ++i) free = path + Format(" (%d).zip", i);
    if (client.SendFile(archive, free)) return true;
    TraceLog("%s", client.GetLastErrorText().c_str());
    return Fail("Failed to send work order file to " + location.FtpAddress + "\n" + client.GetLastErrorText());
}

bool CWorkOrderDispatcher::SendByHttp(const std::string& archive, const std::string& url) {
    ReportStatus("Dispatching work order to remote queue");
    ReportStatus("Opening connection");
    const char* joint = url.find('?') == std::string::npos ? "?" : "&";
    HttpRequest request;
    request.method = "POST";
    request.url = url + joint + "filename=" + EncodeUrlPart(GetFilePart(archive, FilePart::Name));
    request.headers = {{"User-Agent", kUserAgent}, {"Accept", "*/*"}};
    request.bodyFile = archive;
    request.unpack = true;
    request.silenceTime = kPatience;
    request.followRedirects = false;  // the order would not go along
    int lastPercent = 0;
    request.onSend = [&](uint64_t sent, uint64_t total) {
        const int percent = static_cast<int>(static_cast<double>(sent) / static_cast<double>(total) * 100);
        if (percent > lastPercent) {
            ReportStatus(Format("%s %.1f of %.1f kb", "Uploading", static_cast<double>(sent / 1024),
                                static_cast<double>(total / 1024)));
        }
        lastPercent = percent;
        return !Cancelled();
    };
    const auto answer = SendHttp(request);
    if (!answer) return Fail("web upload failed: " + answer.Failure().text);
    const int status = answer.Value().status;
    TraceLog("-->wb: %d", status);
    if (status == 200) TraceLog("-->wb: %d, %s", status, answer.Value().body.c_str());
    return (status >= 200 && status < 300) || Fail(Format("web upload failed: the server answered %d", status));
}
