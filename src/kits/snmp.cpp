/*
 * Reads a subtree of an SNMP agent by asking, again and again, for the value after the last name.
 * Open has to succeed first: it finds the host and makes the Session that Walk uses. For each
 * value Walk calls Next, which sends a request and waits while net-snmp calls TakeAnswer; that
 * fills the session's Answer, from which Walk takes name and value. A failed Next closes the
 * session, so another Open is needed before the next Walk.
 */
#include "kits/snmp.h"

#include <net-snmp/net-snmp-config.h>
#include <net-snmp/net-snmp-includes.h>
#include <net-snmp/library/large_fd_set.h>

#include <algorithm>
#include <charconv>
#include <span>

#include "platform/tcp.h"
#include "platform/text.h"

namespace {

// The first is the wait for one try, the second the longest wait before the stop test is asked
// again.
constexpr long kAnswerMicroseconds = 2000000, kSliceMicroseconds = 100000;
constexpr int kRetries = 3;

using Identifier = std::vector<oid>;

/// Empty for a text that names nothing.
Identifier ParseIdentifier(std::string_view text) {
    Identifier parts;
    if (text.starts_with('.')) text.remove_prefix(1);
    const char *at = text.data(), *const end = at + text.size();
    // from_chars stops at the dot and the loop's own step passes over it: "1.3.6" gives 1, 3 and
    // 6.
    for (oid part = 0; at < end && parts.size() < MAX_OID_LEN; ++at) {
        const auto read = std::from_chars(at, end, part);
        // Refuses "1..3", "1.x" and a dot at the end, as in "1.3.".
        if (read.ec != std::errc() || (read.ptr != end && (*read.ptr != '.' || read.ptr + 1 == end))) return {};
        parts.push_back(part);
        at = read.ptr;
    }
    // Text left over means more than MAX_OID_LEN parts. A single part is refused as well, since
    // SNMP encodes the first two together.
    return parts.size() < 2 || at < end ? Identifier() : parts;
}

std::string DottedText(std::span<const oid> parts) {
    std::string text;
    for (const oid part : parts) text += (text.empty() ? "" : ".") + std::to_string(part);
    return text;
}

OutputOID Convert(const netsnmp_variable_list& variable) {
    OutputOID value;
    value.name = DottedText({variable.name, variable.name_length});
    switch (variable.type) {
        case ASN_INTEGER:
        case ASN_COUNTER:
        case ASN_UINTEGER:
            value.kind = OutputOID::kInteger;
            value.integer = static_cast<int32_t>(*variable.val.integer);
            break;
        case ASN_TIMETICKS:
            value.kind = OutputOID::kInteger;
            value.integer = -1;
            break;
        case ASN_OCTET_STR: {
            const std::string_view bytes(reinterpret_cast<const char*>(variable.val.string), variable.val_len);
            value.kind = OutputOID::kText;
            // The length comes from the agent and a closing zero is not required. Without one,
            // find gives npos and the whole text is kept.
            value.text = FromStored(bytes.substr(0, bytes.find('\0')));
            break;
        }
        case ASN_OBJECT_ID:
            value.kind = OutputOID::kIdentifier;
            // The library gives the length in bytes, not in parts.
            value.text = DottedText({variable.val.objid, variable.val_len / sizeof(oid)});
            break;
        // Other types keep their name with kNone, so the walk goes on past them.
        default: break;
    }
    return value;
}

/// The answer to one request, filled by the library.
struct Answer {
    bool ended = false, received = false;
    long error = SNMP_ERR_NOERROR;
    Identifier name;
    OutputOID value;
};

// Called by the library from within Next's reading or timeout step. A resend leaves the request
// open; every other operation ends it, and without a usable response received stays false, which
// Next reports as no answer.
int TakeAnswer(int operation, netsnmp_session*, int, netsnmp_pdu* pdu, void* target) {
    Answer& answer = *static_cast<Answer*>(target);
    if (operation == NETSNMP_CALLBACK_OP_RESEND) return 1;
    answer.ended = true;
    if (operation != NETSNMP_CALLBACK_OP_RECEIVED_MESSAGE || pdu == nullptr || pdu->command != SNMP_MSG_RESPONSE)
        return 1;
    answer.error = pdu->errstat;
    if (answer.error == SNMP_ERR_NOERROR && pdu->variables == nullptr) return 1;
    // An error told by the agent counts as received, so that Walk can tell it from silence.
    answer.received = true;
    if (answer.error != SNMP_ERR_NOERROR) return 1;
    // Name and value are copied because the library frees the message after this call.
    answer.name.assign(pdu->variables->name, pdu->variables->name + pdu->variables->name_length);
    answer.value = Convert(*pdu->variables);
    return 1;
}

/// The library writes what it notices to the standard error output and makes its tables at the first use.
void PrepareLibrary() {
    // A static local runs this once, even when several threads come here first.
    static const bool prepared = [] {
        snmp_disable_log();
        netsnmp_session first;
        snmp_sess_init(&first);
        return true;
    }();
    static_cast<void>(prepared);
}

}  // namespace

// Owns the library's handle; a copy would close it twice. The library keeps a pointer to answer
// during a request, so a session must not move in memory.
struct CSnmpManager::Session {
    Session(void* opened, std::string name) : handle(opened), agent(std::move(name)) {}
    ~Session() { snmp_sess_close(handle); }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    /// Gets the value that follows the name.
    Status Next(const Identifier& name, const std::function<bool()>& stopped) {
        // Clears ended as well; otherwise the loop below would take the previous answer for this
        // one.
        answer = {};
        netsnmp_pdu* const request = snmp_pdu_create(SNMP_MSG_GETNEXT);
        snmp_add_null_var(request, name.data(), name.size());
        if (snmp_sess_async_send(handle, request, TakeAnswer, &answer) == 0) {
            // After a failed send the request still belongs to the caller; after a successful one
            // the library frees it.
            snmp_free_pdu(request);
            return Error{agent + ": the request can't be sent."};
        }
        while (!answer.ended) {
            // Asked before the socket set is made, so that leaving here has nothing to clean up.
            if (stopped && stopped()) return Error{agent + ": the reading was ended."};
            netsnmp_large_fd_set sockets;
            netsnmp_large_fd_set_init(&sockets, FD_SETSIZE);
            int count = 0, block = 0;
            timeval wait{0, kSliceMicroseconds};
            // With block at 0 the library may only shorten the wait, when the next try is due
            // sooner than the slice ends.
            snmp_sess_select_info2(handle, &count, &sockets, &wait, &block);
            if (netsnmp_large_fd_set_select(count, &sockets, nullptr, nullptr, &wait) > 0)
                snmp_sess_read2(handle, &sockets);
            else snmp_sess_timeout(handle);
            netsnmp_large_fd_set_cleanup(&sockets);
        }
        if (!answer.received) return Error{agent + " doesn't answer."};
        return {};
    }

    void* const handle;
    const std::string agent;
    Answer answer;  // here because the closing session ends the request that is under way
};

CSnmpManager::CSnmpManager() = default;
CSnmpManager::~CSnmpManager() = default;
void CSnmpManager::Close() { m_session.reset(); }
bool CSnmpManager::IsOpen() const { return m_session != nullptr; }

Status CSnmpManager::Open(const std::string& agent, const std::string& community) {
    // The old session goes first, so a failed Open leaves none.
    Close();
    PrepareLibrary();
    // A port follows a single colon; more of them are an address.
    const size_t colon = std::ranges::count(agent, ':') == 1 ? agent.find(':') : agent.npos;
    std::string address = agent.empty() ? agent : FindHostAddress(agent.substr(0, colon), m_stopped);
    if (address.empty()) return Error{agent + ": the address is unknown."};
    // The brackets keep the colons of an IPv6 address apart from the one before the port.
    address = address.find(':') == address.npos ? "udp:" + address : "udp6:[" + address + "]";
    if (colon != agent.npos) address += agent.substr(colon);

    netsnmp_session settings;
    snmp_sess_init(&settings);
    // The settings only point to address and name, so both have to live until snmp_sess_open,
    // which makes its own copies.
    std::string name = community;
    settings.version = SNMP_VERSION_1;
    settings.peername = address.data();
    settings.community = reinterpret_cast<u_char*>(name.data());
    settings.community_len = name.size();
    settings.timeout = kAnswerMicroseconds;
    settings.retries = kRetries;
    void* const handle = snmp_sess_open(&settings);
    if (handle == nullptr) return Error{agent + ": " + snmp_api_errstring(settings.s_snmp_errno)};
    m_session = std::make_unique<Session>(handle, agent);
    return {};
}

Status CSnmpManager::Walk(const std::string& root, std::vector<OutputOID>& values, size_t most) {
    values.clear();
    const Identifier prefix = ParseIdentifier(root);
    if (prefix.empty()) return Error{root + " is no identifier."};
    if (!m_session) return Error{"There is no connection to an agent."};
    // Starts with the root itself, so the first answer is the value right behind it. Reaching the
    // limit counts as success.
    for (Identifier name = prefix; values.size() < most;) {
        if (const Status told = m_session->Next(name, m_stopped); !told) {
            Close();  // a late answer must not reach the next request
            return told;
        }
        Answer& next = m_session->answer;
        if (next.error == SNMP_ERR_NOSUCHNAME) return {};  // there is nothing behind it
        if (next.error != SNMP_ERR_NOERROR)
            return Error{m_session->agent + ": " + snmp_errstring(static_cast<int>(next.error))};
        // The first name outside the root ends the walk: after 1.3.6 that is 1.3.7.1. The size is
        // tested first because equal would read past a shorter name.
        if (next.name.size() < prefix.size() || !std::equal(prefix.begin(), prefix.end(), next.name.begin())) return {};
        if (next.name <= name) return {};  // a faulty agent would go on for ever
        values.push_back(std::move(next.value));
        name = std::move(next.name);
    }
    return {};
}
