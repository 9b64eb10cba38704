/*
 * Posts activities to the accounting service and reads its verdict. Execute builds address and
 * body, sends them and gives the answer to ParseResponse; the results land in the caller's request
 * record.
 */
#include "companions/tallytrack/activity_request.h"

#include <chrono>

#include "kits/http.h"
#include "platform/log_file.h"
#include "platform/text.h"

int CAddActivityClientReqHandler::Execute() {
    using Clock = std::chrono::steady_clock;
    m_request.processed = 0;
    HttpRequest request{.method = "POST", .url = BuildURL(), .body = BuildRequestXML()};
    if (request.body.empty()) return 0;
    // The deadline is set once, before sending, so data that trickles in doesn't extend it.
    request.onReceive = [end = Clock::now() + std::chrono::seconds(60)](uint64_t, uint64_t) {
        return Clock::now() < end;
    };
    if (const auto answer = SendHttp(request))
        ParseResponse(answer.Value().body);
    else
        m_log.Trace("--F: Failed to send request error(%s)", answer.Failure().text.c_str());
    return m_request.processed;
}

std::string CAddActivityClientReqHandler::BuildURL() const {
    // Port 0 stands for 80.
    return Format("http://%s:%d/TelloxWebServices/TelloxWebServicesExt.dll?AddTelloxActivity", m_request.server.c_str(),
                  m_request.port == 0 ? 80 : m_request.port);
}

std::string CAddActivityClientReqHandler::BuildRequestXML() const {
    if (m_list.empty()) return {};
    std::string text = "<activities>";
    for (const _tagActivityInfo& activity : m_list) text += CTelloxActivityParser::BuildActivityXML(activity);
    return text + "</activities>";
}

int CAddActivityClientReqHandler::ParseResponse(const std::string& response) {
    m_request.statuses.clear();
    pugi::xml_document document;
    // An answer that isn't XML leaves processed at 0, as if the request had been refused.
    if (!document.load_buffer(response.data(), response.size())) return 0;
    const pugi::xml_node root = document.document_element();
    const std::string status = root.attribute("status").value();
    m_request.processed = status == "1" || SameNoCase(status, "success");
    // Folded to match the ids that the manager compares. If an id occurs twice, its last status
    // counts.
    for (const pugi::xml_node activity : root.children("activity"))
        m_request.statuses[FoldCase(activity.attribute("id").value())] = activity.attribute("status").value();
    // Independent of processed: a service may accept the request without naming activities.
    return !m_request.statuses.empty();
}
