#include "dispatch/ftp_job_ticket.h"

bool CFtpJobTicket::CreatePackage() {
    m_strError = "Packing a job for an FTP location is not available.";
    return false;
}
