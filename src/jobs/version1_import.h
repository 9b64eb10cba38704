#pragma once

#include <string>

#include "jobs/job_ticket.h"
#include "jobs/xml_util.h"
#include "platform/result.h"

// Job tickets of version 1.0: enciphered XML documents whose file begins with "DVTXML".

class CDVTFileEncryptor {
public:
    /// Deciphers one file into another. The cipher is not known to this program: always false, with the reason.
    bool DecryptFileA(const std::string& key, const std::string& input, const std::string& output, std::string& error);
};

/// The key of the tickets: the machine's setting "Version1JobKey", or the one that all stations used.
std::string Version1Key();

/// Reads the ticket and writes it as a current one. The writer is closed when all of it was written. A ticket without
/// files fails when it needs some.
Status ImportVersion1Job(const std::string& path, CJobTicketArchiveSave& writer, bool needsFiles = false);
/// The part behind the cipher; relative files count from the folder.
Status ImportVersion1Document(const XMLUtil& document, const std::string& folder, CJobTicketArchiveSave& writer);

/// Converts the ticket over itself, or into a copy in the temporary folder whose path replaces the given one. After a
/// failure the ticket and the path are as they were.
Status ConvertOlderJobTicket(std::string& path, bool overwrite);
