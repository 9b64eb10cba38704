#pragma once

#include <functional>
#include <string>

/// The name may carry a port ("mail.shop.example:587"). Without a user nobody logs in.
struct MailServer {
    std::string name, user, password;
};

/// In UTF-8. Each address is "a@b.example" or "Name <a@b.example>"; `to` holds one or several, with "," or ";" between
/// them.
struct Mail {
    std::string from, to, subject, body;
    bool html = false;
};

struct MailResult {
    int code = 0;            // 0: the server has taken the mail
    bool connected = false;  // it has greeted
    std::string text;        // why it failed
    std::string refused;     // who of several recipients didn't get the mail, and why; a line for each
};

/// Waits for the server, with up to three attempts to reach it. The connection is encrypted when the server can do
/// that, and then its certificate is checked. The function is asked several times a second; false gives up.
MailResult SendMail(const MailServer& server, const Mail& mail, const std::function<bool()>& goOn = {});
