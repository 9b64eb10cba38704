#include "dispatch/device_tickets.h"

#include "Include/LogFile.h"

namespace {

bool NotAvailable(const char* ticket) {
    TraceLog("The %s job ticket is not available.", ticket);
    return false;
}

}  // namespace

bool CPJLJobTicket::WriteTicket(_tagJobSettings&, const JobFileList&, const JobTicketContext&, std::vector<std::string>&) {
    return NotAvailable("Xerox");
}
bool COjtJobTicket::WriteTicket(_tagJobSettings&, const JobFileList&, const JobTicketContext&, std::vector<std::string>&) {
    return NotAvailable("Oce OJT");
}
bool CRcfJobTicket::WriteTicket(_tagJobSettings&, const JobFileList&, const JobTicketContext&, std::vector<std::string>&) {
    return NotAvailable("Oce RCF");
}
