#pragma once

#include <string>
#include <vector>

#include "records/job_tree.h"

/// What a ticket needs beside settings and files; members that a writer has no use for stay as they are.
struct JobTicketContext {
    const _tagAddressInfo* address = nullptr;
    const _tagJobAppInfo* appInfo = nullptr;
    std::string folder;  // where files are written, or the colour set lies
};

/// CDeviceInfo::JobSubmitHeaders of Oce controllers that take a ticket for each file.
inline constexpr int kRcfTickets = 2;

/// Writes the ticket that a device wants with a job. The output gets the texts to send, or the names of files written.
class IJobTicket {
public:
    virtual ~IJobTicket() = default;
    virtual bool WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext& context,
                             std::vector<std::string>& output) = 0;
    virtual bool WriteHeader(_tagJobSettings&, const JobFileList&, std::vector<std::string>&) { return true; }
    virtual bool WriteFileEntry(const _tagJobSettings&, const CJobFileDef&, std::vector<std::string>&) { return true; }
    virtual bool WriteTrailer(const _tagJobSettings&, std::vector<std::string>&) { return true; }
};

/// Xerox: XES job header, end of header, end of job.
class CPJLJobTicket : public IJobTicket {
public:
    bool WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext& context,
                     std::vector<std::string>& output) override;
};

/// Oce: one text for the job.
class COjtJobTicket : public IJobTicket {
public:
    bool WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext& context,
                     std::vector<std::string>& output) override;
};

/// Oce controllers of ticket kind 2: one text for each file.
class CRcfJobTicket : public IJobTicket {
public:
    bool WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext& context,
                     std::vector<std::string>& output) override;
};
