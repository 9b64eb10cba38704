#include "core/email.h"

#include "kits/mail.h"
#include "platform/log_file.h"
#include "platform/notice.h"

int SendEmail(const std::string& server, const std::string& from, const std::string& to, const std::string& subject,
              const std::string& body, const std::string& user, const std::string& password) {
    const MailResult result =
        SendMail({server, user, password}, {.from = from, .to = to, .subject = subject, .body = body, .html = true});
    if (!result.refused.empty()) Notice("The mail \"" + subject + "\" didn't reach everybody.\n" + result.refused);
    if (result.code == 0) {
        TraceLog("SendEmail: Email sent from %s using %s to %s", server.c_str(), from.c_str(), to.c_str());
    } else {
        TraceLog("SendEmail: EMAIL FAILED. Details(%d, %s): %s, %s, %s, %s, %s, xxxxx", result.code,
                 result.text.c_str(), server.c_str(), from.c_str(), to.c_str(), subject.c_str(), user.c_str());
    }
    return result.code;
}
