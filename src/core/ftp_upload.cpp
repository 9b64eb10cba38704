#include "core/ftp_upload.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

#include "kits/ftp.h"
#include "platform/operator.h"

namespace {

/// Shows how far each file is, and stops when the operator cancels.
class CFTPClientWithStatus : public CFTPClient {
public:
    explicit CFTPClientWithStatus(Progress& progress) : m_progress(progress) {}

    bool Send(const std::string& file, const std::string& remoteName) {
        std::error_code error;  // sending tells
        m_size = std::max<uint64_t>(std::filesystem::file_size(file, error), 1);
        m_progress.SetText("Sending Job to Remote Ftp Location\n" + remoteName);
        return SendFile(file, remoteName);
    }

protected:
    bool OnSendProgress(uint64_t sent) override {
        m_progress.SetPosition(static_cast<int>(static_cast<double>(sent) * 100 / static_cast<double>(m_size)));
        return !m_progress.Cancelled();
    }

private:
    Progress& m_progress;
    uint64_t m_size = 1;
};

}  // namespace

int32_t SendFilesToFtp(const std::vector<std::string>& files, const std::vector<std::string>& remoteNames,
                       const _tagFTPLocation& location, Progress& progress) {
    constexpr int32_t kFailed = -1;
    progress.SetText("Sending Job to Remote Ftp Location");
    progress.SetPosition(0);
    CFTPClientWithStatus client(progress);
    client.SetPassive(location.IsPassive != 0);
    client.SetEncrypted(true);
    if (remoteNames.size() < files.size() ||
        !client.Connect(location.FtpAddress, location.FtpUserName, location.FtpPassword))
        return kFailed;
    if (!location.FtpFolder.empty()) {
        client.MakeFolder(location.FtpFolder);
        if (!client.ChangeFolder(location.FtpFolder)) return kFailed;
    }
    for (size_t i = 0; i < files.size(); ++i)
        if (!client.Send(files[i], remoteNames[i])) return kFailed;
    return 0;
}
