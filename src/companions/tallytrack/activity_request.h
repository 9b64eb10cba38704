#pragma once

#include <map>
#include <string>

#include "companions/tallytrack/activity.h"

class CLogFile;

/// One exchange with the accounting service.
struct _tagActivityRequest {
    std::string server;
    int32_t port = 80;
    int32_t processed = 0;                        // 1: the service took the request
    std::map<std::string, std::string> statuses;  // by the id of the activity, in folded letters; "1": stored
};

/// Sends activities in one request and reads what became of each.
class CAddActivityClientReqHandler {
public:
    CAddActivityClientReqHandler(_tagActivityRequest& request, const _tagActivityList& list, CLogFile& log)
        : m_request(request), m_list(list), m_log(log) {}

    /// Waits for the answer, a minute at most. Tells whether the service took the request; nothing is sent without
    /// activities.
    int Execute();
    std::string BuildURL() const;
    std::string BuildRequestXML() const;
    /// 1 when the answer names an activity.
    int ParseResponse(const std::string& response);

private:
    _tagActivityRequest& m_request;
    const _tagActivityList& m_list;
    CLogFile& m_log;
};
