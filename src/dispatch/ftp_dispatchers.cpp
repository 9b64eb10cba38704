#include <cstdio>

#include "devices/device_record.h"
#include "dispatch/family_dispatchers.h"
#include "dispatch/ftp_job_ticket.h"
#include "dispatch/printer_job.h"
#include "jobs/late_progress.h"
#include "kits/ftp.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

class ItemFtpClient : public CFTPClient {
public:
    explicit ItemFtpClient(const CDispatchInfo& item) : m_item(item) {}

protected:
    bool OnSendProgress(uint64_t) override { return !m_item.Cancelled(); }

private:
    const CDispatchInfo& m_item;
};

}  // namespace

Status CFTPJobDispatcher::Check() { return {}; }

bool CFTPJobDispatcher::Dispatch() {
    const QueueOptions& target = m_item.target;
    ReportStatus("Packing the job");
    CFtpJobTicket package(m_item);
    if (!package.CreatePackage()) return Finish(Error{package.m_strError});
    ReportStatus("Sending the job to " + target.ftpAddress);
    ItemFtpClient client(m_item);
    client.SetPassive(target.ftpPassive);
    const std::string name = GetFilePart(package.m_strZipPath, FilePart::Name);
    const auto failed = [&](const std::string& what) {
        return Finish(Error{target.ftpAddress + ": " + what + ": " + client.GetLastErrorText()});
    };
    if (!client.Connect(target.ftpAddress, target.ftpUserName, target.ftpPassword)) return failed(name);
    if (!target.ftpFolder.empty() && !client.ChangeFolder(target.ftpFolder)) return failed(target.ftpFolder);
    return client.SendFile(package.m_strZipPath, name) || failed(name);
}

bool CXEROXFujiDispatcher::Dispatch() {
    m_item.settings.dispatchPrinterType = kPrinterXeroxFuji;
    const CDeviceInfo& device = *m_item.device;
    const auto folder = m_item.WorkFolder();
    if (!folder) return Finish(folder.Failure());
    const std::string jobName = CFtpJobTicket::MakeJobName(ReadField(m_item.settings.jobName));
    ItemFtpClient printer(m_item);
    int number = 0;
    return Finish(SendRuns(m_item, PlanRuns(m_item), [&](const PrintRun& run, const std::string& name) -> Status {
        const std::string fileName = Format("%s_%d.prn", jobName.c_str(), ++number),
                          path = JoinPath({folder.Value(), fileName});
        if (Status saved = FramedByPjl(m_item, run).Save(path); !saved) return saved;
        const bool sent = (number > 1 || printer.Connect(device.IPAddress, device.UserName, device.Pasword)) &&
                          printer.SendToPrinter(path, fileName);
        std::remove(path.c_str());
        if (sent) return {};
        return m_item.Cancelled() ? CancelledByOperator()
                                  : Error{device.DeviceName + ": " + name + ": " + printer.GetLastErrorText()};
    }));
}
