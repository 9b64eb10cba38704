#include "kits/mail.h"

#include <QByteArray>
#include <algorithm>
#include <vector>

#include "kits/curl_parts.h"
#include "platform/text.h"

namespace {

constexpr int kAttempts = 3;
constexpr long kConnectSeconds = 30, kReplySeconds = 60;
constexpr char kOwnDomain[] = "dravik.localdomain";  // for the greeting
constexpr size_t kLineLength = 76, kBytesOfAWord = 45;

std::string Base64(const std::string& bytes) { return QByteArray::fromStdString(bytes).toBase64().toStdString(); }

std::string InLines(const std::string& text) {
    std::string lines;
    for (size_t i = 0; i < text.size(); i += kLineLength) lines += text.substr(i, kLineLength) + "\r\n";
    return lines;
}

/// The value of a header: on one line, and in encoded words when it isn't plain ASCII.
std::string HeaderText(std::string text) {
    const auto isControl = [](unsigned char c) { return c < ' ' || c == 127; };
    std::ranges::replace_if(text, isControl, ' ');
    if (text.size() <= kLineLength && std::ranges::all_of(text, [](unsigned char c) { return c < 128; })) return text;
    std::string words;
    while (!text.empty()) {
        std::string word = CutText(text, kBytesOfAWord);
        if (word.empty()) word = text.substr(0, kBytesOfAWord);  // no UTF-8
        words += (words.empty() ? "=?UTF-8?B?" : "\r\n =?UTF-8?B?") + Base64(word) + "?=";
        text.erase(0, word.size());
    }
    return words;
}

struct Address {
    std::string mailbox, header;
};

/// Without a mailbox when the text is no address.
Address ParseAddress(const std::string& text) {
    const size_t open = text.find('<'), close = text.find('>');
    std::string mailbox = TrimBlanks(text), name;
    if (open != std::string::npos && close != std::string::npos && open < close) {
        mailbox = TrimBlanks(text.substr(open + 1, close - open - 1));
        name = text.substr(0, open);
        std::erase(name, '"');
        name = TrimBlanks(name);
    }
    const bool usable =
        std::ranges::none_of(mailbox, [](unsigned char c) { return c <= ' ' || c == 127 || c == '<' || c == '>'; });
    if (mailbox.empty() || !usable) return {};
    const std::string shown = HeaderText(name);
    return {mailbox, name.empty() ? mailbox : (shown == name ? "\"" + name + "\"" : shown) + " <" + mailbox + ">"};
}

void AddLineTo(std::string& lines, const std::string& line) { lines += (lines.empty() ? "" : "\n") + line; }

/// One attempt; everything that the callbacks need.
struct Delivery {
    const std::function<bool()>& goOn;
    const std::string& message;
    size_t sent = 0;
    bool greeted = false;
    std::string command = {}, reply = {};
    bool isAboutRecipient = false;  // the reply
    std::string refused = {};       // recipients, each with the server's reason

    static size_t OnRead(char* buffer, size_t size, size_t count, void* self) {
        auto& delivery = *static_cast<Delivery*>(self);
        const size_t got = delivery.message.copy(buffer, size * count, delivery.sent);
        delivery.sent += got;
        return got;
    }
    static size_t OnReply(char* bytes, size_t size, size_t count, void* self) {
        static_cast<Delivery*>(self)->Take(TrimBlanks(FromStored({bytes, size * count})));
        return size * count;
    }
    void Take(std::string line) {
        if (command.starts_with("QUIT")) return;  // what was said before counts
        reply = std::move(line);
        greeted = greeted || reply.starts_with("220");
        constexpr std::string_view kRecipient = "RCPT TO:<";
        isAboutRecipient = command.starts_with(kRecipient);
        const bool isLast = reply.size() < 4 || reply[3] != '-';
        if (isAboutRecipient && IsRefusal() && isLast)
            AddLineTo(refused, command.substr(kRecipient.size(), command.find('>') - kRecipient.size()) + ": " + reply);
    }
    bool IsRefusal() const { return reply.starts_with('4') || reply.starts_with('5'); }
    static int OnTrace(CURL*, curl_infotype kind, char* bytes, size_t size, void* self) {
        if (kind == CURLINFO_HEADER_OUT) static_cast<Delivery*>(self)->command.assign(bytes, size);
        return 0;
    }
    static int OnProgress(void* self, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
        const auto& goOn = static_cast<Delivery*>(self)->goOn;
        return goOn && !goOn() ? 1 : 0;
    }
};

MailResult Deliver(const std::string& url, const MailServer& server, const Address& from, const CurlLines& recipients,
                   Delivery delivery) {
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl_easy_init(), curl_easy_cleanup);
    CURL* curl = handle.get();
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "smtp,smtps");
    curl_easy_setopt(curl, CURLOPT_PROXY, "");
    curl_easy_setopt(curl, CURLOPT_URL, (url + kOwnDomain).c_str());
    curl_easy_setopt(curl, CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_TRY));
    TrustCertificates(curl);
    if (!server.user.empty()) {
        curl_easy_setopt(curl, CURLOPT_USERNAME, server.user.c_str());
        curl_easy_setopt(curl, CURLOPT_PASSWORD, server.password.c_str());
    }
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, kReplySeconds);
    curl_easy_setopt(curl, CURLOPT_MAIL_FROM, from.mailbox.c_str());
    curl_easy_setopt(curl, CURLOPT_MAIL_RCPT, recipients.get());
    curl_easy_setopt(curl, CURLOPT_MAIL_RCPT_ALLLOWFAILS, 1L);  // the others get it
    curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, Delivery::OnRead);
    curl_easy_setopt(curl, CURLOPT_READDATA, &delivery);
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, Delivery::OnReply);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &delivery);
    curl_easy_setopt(curl, CURLOPT_DEBUGFUNCTION, Delivery::OnTrace);
    curl_easy_setopt(curl, CURLOPT_DEBUGDATA, &delivery);
    curl_easy_setopt(curl, CURLOPT_VERBOSE, 1L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, Delivery::OnProgress);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &delivery);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    char problem[CURL_ERROR_SIZE] = {};
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, problem);
    const CURLcode code = curl_easy_perform(curl);
    if (code == CURLE_OK) return {0, true, {}, delivery.refused};
    // A refusal is told in the server's own words.
    return {code,
            delivery.greeted,
            delivery.IsRefusal() ? delivery.isAboutRecipient ? delivery.refused : delivery.reply
            : problem[0] != '\0' ? problem
                                 : curl_easy_strerror(code),
            {}};
}

}  // namespace

MailResult SendMail(const MailServer& server, const Mail& mail, const std::function<bool()>& goOn) {
    const std::string url = ServerUrl(server.name.ends_with(":465") ? "smtps" : "smtp", server.name);
    if (url.empty()) return {CURLE_URL_MALFORMAT, false, "\"" + server.name + "\" is no mail server.", {}};
    const Address from = ParseAddress(mail.from);
    if (from.mailbox.empty()) return {CURLE_SEND_ERROR, false, "\"" + mail.from + "\" is no mail address.", {}};
    CurlLines recipients(nullptr, curl_slist_free_all);
    std::string to, unusable;
    std::vector<std::string> entered;
    SplitString(mail.to, ",;", entered);
    for (const std::string& each : entered) {
        if (TrimBlanks(each).empty()) continue;
        const Address address = ParseAddress(each);
        if (address.mailbox.empty()) {
            AddLineTo(unusable, "\"" + TrimBlanks(each) + "\" is no mail address.");
            continue;
        }
        AddLine(recipients, address.mailbox);
        to += (to.empty() ? "" : ",\r\n ") + address.header;
    }
    if (to.empty()) return {CURLE_SEND_ERROR, false, unusable.empty() ? "The mail has no recipient." : unusable, {}};

    const std::string message =
        "Date: " + FormatTime(LocalTimeNow(), "%a, %d %b %Y %H:%M:%S %z") + "\r\nFrom: " + from.header +
        "\r\nTo: " + to + "\r\nSubject: " + HeaderText(mail.subject) + "\r\nMIME-Version: 1.0\r\nContent-Type: text/" +
        (mail.html ? "html" : "plain") + "; charset=UTF-8\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
        InLines(Base64(mail.body));
    MailResult result;
    for (int i = 0; i < kAttempts; ++i) {
        result = Deliver(url, server, from, recipients, {.goOn = goOn, .message = message});
        if (result.connected || result.code == CURLE_ABORTED_BY_CALLBACK) break;
    }
    if (!unusable.empty()) AddLineTo(result.code == 0 ? result.refused : result.text, unusable);
    return result;
}
