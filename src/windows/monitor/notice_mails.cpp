/*
 * Composes the mails about arrived jobs, work orders and written jobs, and sends them in the
 * background. The three public methods decide whether a mail is due and who it is from, then pass
 * it to Send, which reads the server settings and posts the work. A shared counter, raised when a
 * mail is posted and lowered when its attempt is over, limits how many can pile up. Failures go to
 * the log and to the monitor's window, or to a notice when that window can't be reached.
 */
#include "windows/monitor/notice_mails.h"

#include "core/email.h"
#include "core/settings.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_handler.h"
#include "queues/queue_info.h"

namespace {

/// A server that doesn't answer must not collect the mails of a whole day.
constexpr int kMostWaiting = 200;

bool LooksLikeAddress(const std::string& text) {
    const size_t at = text.find('@'), dot = text.find('.');
    return at != std::string::npos && dot != std::string::npos && at > 0 && dot > 0;
}

// Also called from the background work, so it takes a window handle and doesn't use the
// NoticeMails object.
void TellFailure(const WindowHandle& monitor, const std::string& text) {
    TraceLog("%s", text.c_str());
    if (!PostMessage(monitor, WindowMessage::With(WM_QUEUE_NEWS, text))) Notice(text);
}

}  // namespace

void NoticeMails::Send(const std::string& from, const std::string& to, const std::string& subject,
                       const std::string& body) {
    const CSettingsManager settings;
    const std::string server = settings.GetNotifyEmailServer();
    // Without a server or a recipient the mail is dropped silently; JobArrived tells the operator
    // about a missing server before it gets here.
    if (server.empty() || to.empty()) return;
    // The count includes the mail being sent just now, as it is lowered only after SendEmail
    // returns. With 200 waiting, the next one is refused and reported.
    if (*m_waiting >= kMostWaiting)
        return TellFailure(m_monitor, "Too many mails wait for " + server + ". Not sent: " + subject);
    ++*m_waiting;
    // Everything is captured by value, including the shared counter, so the work doesn't reach
    // back into this object. Server, user and password are those of the moment of posting; a later
    // change of the settings doesn't affect mails that already wait.
    m_work.Post(
        [=, monitor = m_monitor, waiting = m_waiting, user = settings.GetSmtpUser(), password = settings.GetSmtpPwd()] {
            if (const int code = SendEmail(server, from, to, subject, body, user, password); code != 0)
                TellFailure(monitor,
                            Format("The mail \"%s\" to %s could not be sent (%d); the log has the server's answer.",
                                   subject.c_str(), to.c_str(), code));
            --*waiting;
        });
}

void NoticeMails::JobArrived(const CQueueInfo& queue, const std::string& path) {
    const std::string& to = queue.descriptor.emailAddress;
    if (!queue.descriptor.sendEmail || to.empty()) return;
    if (CSettingsManager().GetNotifyEmailServer().empty()) {
        // exchange sets the flag and gives its old value, so only the first job of this object
        // without a server is reported.
        if (!std::exchange(m_isServerMissing, true))
            TellFailure(m_monitor,
                        "No mails are sent to " + to + ": the preferences name no mail server (Application, General).");
        return;
    }
    const std::string job = GetFilePart(path, FilePart::BareName), name = queue.GetQueuName();
    // Names and paths may hold characters such as "&" or "<", which would break the HTML body. The
    // subject is plain text and takes the name unescaped.
    const std::string jobText = EscapeXml(job), queueText = EscapeXml(name), pathText = EscapeXml(path);
    const std::string sender = CSettingsManager().GetDefaultEmailAddress();
    // Without a default sender the mail comes from the recipient's own address.
    Send(sender.empty() ? to : sender, to, "Dravik-New Job:" + job + " received on " + name,
         "<html><body><b>Dravik Notification on " + EscapeXml(GetComputerNameString()) + "</b><BR><BR>New Job:<B>" +
             jobText + "</b> received on <B>" + queueText + "</b> Queue.<BR>Location:<BR><a href=\"file://" + pathText +
             "\">" + pathText + "</a></body></html>");
}

void NoticeMails::OrderReceived(const std::string& orderNumber, const std::string& address) {
    Send(CSettingsManager().GetDefaultEmailAddress(), address, "Work Order " + orderNumber + " received",
         "<b>Your Order has been received.</b>\r\n<BR><BR>Order#:<B>" + EscapeXml(orderNumber) +
             "</B><br><br>Thank you.");
}

void NoticeMails::JobWritten(const CQueueInfo& queue, const std::string& path, const std::string& address,
                             bool success) {
    // The address belongs to the job rather than the queue, so it may be empty or any text; such a
    // job simply gets no mail.
    if (!LooksLikeAddress(address)) return;
    const std::string job = GetFilePart(path, FilePart::BareName), sender = CSettingsManager().GetDefaultEmailAddress();
    // The place in the queue's output folder, named in the mail only on success.
    const std::string result = JoinPath({queue.options.outputFolder, job});
    Send(sender.empty() ? address : sender, address,
         (success ? "RIP Successfull for Job: " : "RIP Failed for Job: ") + job,
         success ? "RIP Successfull<br>" + EscapeXml(result) : "RIP Failed");
}
