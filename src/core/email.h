#pragma once

#include <string>

/// Sends a page of HTML by e-mail and waits for the server. 0 when it has taken the mail, else the code of the step
/// that failed; the log has the rest. An empty user doesn't log in. When only some of the recipients are refused, the
/// others get it and a notice names them.
int SendEmail(const std::string& server, const std::string& from, const std::string& to, const std::string& subject,
              const std::string& body, const std::string& user, const std::string& password);
