#include <algorithm>
#include <cstdlib>

#include "devices/pjl_parser.h"
#include "dispatch/device_tickets.h"
#include "devices/wire_text.h"
#include "records/job_values.h"
#include "platform/text.h"

bool CPJLJobTicket::WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext&,
                                std::vector<std::string>& output) {
    if (!files.empty()) settings.media = files.front()->record->media;
    const XESJobHeaderInfo job{.jobName = WireText(ReadField(settings.jobName)),
                               .owner = WireText(ReadField(settings.userName)),
                               .copies = std::max<int>(settings.copies, 1),
                               .collate = settings.collate != 0,
                               .mediaType = GetMediaName(settings.media),
                               .paper = {},
                               .source = settings.roll,
                               .mediaMode = settings.sizePolicy,
                               .printerType = settings.dispatchPrinterType,
                               .scaling = std::abs(settings.zoom),
                               .rotation = settings.rotation};
    output.push_back(CPJLParser::WriteXESJobHeader(job));
    output.push_back(kUel);
    output.push_back(CPJLParser::BuildNameArgument(job));
    return true;
}
