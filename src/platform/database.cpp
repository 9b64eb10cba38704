#include "platform/database.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/database_backend.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

using Entries = std::vector<std::pair<std::string, std::string>>;

/// "key=value;…"; a value may stand in braces or quotes, the closing one doubled inside.
Entries ParseConnectionText(std::string_view text) {
    Entries entries;
    size_t at = 0;
    while (at < text.size()) {
        const size_t equals = text.find('=', at);
        const size_t end = text.find(';', at);
        if (equals == std::string_view::npos || end < equals) {  // nothing but a separator or a stray word
            if (end == std::string_view::npos) break;
            at = end + 1;
            continue;
        }
        const std::string key = TrimBlanks(text.substr(at, equals - at));
        at = std::min(text.find_first_not_of(' ', equals + 1), text.size());
        std::string value;
        const char open = at < text.size() ? text[at] : '\0';
        if (open == '{' || open == '"' || open == '\'') {
            const char close = open == '{' ? '}' : open;
            for (++at; at < text.size(); ++at) {
                if (text[at] == close && (at + 1 >= text.size() || text[++at] != close)) break;
                value += text[at];
            }
            at = text.find(';', at);
        } else {
            const size_t stop = text.find(';', at);
            value = TrimBlanks(text.substr(at, stop == std::string_view::npos ? stop : stop - at));
            at = stop;
        }
        entries.emplace_back(key, std::move(value));
        if (at == std::string_view::npos) break;
        ++at;
    }
    return entries;
}

std::string Take(const Entries& entries, std::initializer_list<std::string_view> names) {
    for (const auto& [key, value] : entries)
        for (const auto name : names)
            if (SameNoCase(key, name)) return value;
    return {};
}

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return SameNoCase(text.substr(0, start.size()), start);
}

/// This driver ends a value in braces at "};" and knows no doubled ones.
std::string FreeTdsValue(const std::string& value) { return "{" + value.substr(0, value.find("};")) + "}"; }

/// The entries of the SQL Server provider as its ODBC driver wants them.
std::string SqlServerText(const Entries& entries, const std::string& user, const std::string& password) {
    std::string server = Take(entries, {"Server", "Data Source", "Address"});
    std::string port = "1433";
    if (const size_t comma = server.find(','); comma != std::string::npos) {
        port = TrimBlanks(server.substr(comma + 1));
        server.resize(comma);
    }
    std::string login = Take(entries, {"UID", "User ID", "User"});
    std::string secret = Take(entries, {"PWD", "Password"});
    if (login.empty()) login = user;
    if (secret.empty()) secret = password;
    std::string text = "Driver={FreeTDS};TDS_Version=7.4;ClientCharset=UTF-8;Server=" + FreeTdsValue(server);
    if (server.find('\\') == std::string::npos) text += ";Port=" + FreeTdsValue(port);  // an instance has its own
    return text + ";UID=" + FreeTdsValue(login) + ";PWD=" + FreeTdsValue(secret) +
           ";Database=" + FreeTdsValue(Take(entries, {"Database", "Initial Catalog"})) + ";";
}

bool ParseNumber(const std::string& text, double& number) {
    const std::string trimmed = TrimBlanks(text);
    const char* end = trimmed.data() + trimmed.size();
    const auto [stop, code] = std::from_chars(trimmed.data() + (trimmed.starts_with('+') ? 1 : 0), end, number);
    return code == std::errc{} && stop == end && std::isfinite(number);
}

std::string Describe(const std::vector<DatabaseError>& errors) {
    std::string text;
    for (const auto& error : errors) text += (text.empty() ? "" : "\n") + error.description;
    return text.empty() ? "The database gave no reason." : text;
}

}  // namespace

bool DbValue::IsNumber() const {
    double number;
    const auto* text = std::get_if<std::string>(&m_value);
    return text ? ParseNumber(*text, number) : !IsNull();
}

int64_t DbValue::ToInt64() const {
    if (const auto* whole = std::get_if<int64_t>(&m_value)) return *whole;
    if (const auto* text = std::get_if<std::string>(&m_value)) {  // whole numbers beyond 2^53 stay exact
        const std::string trimmed = TrimBlanks(*text);
        int64_t whole = 0;
        const char* end = trimmed.data() + trimmed.size();
        const auto [stop, code] = std::from_chars(trimmed.data(), end, whole);
        if (code == std::errc{} && stop == end) return whole;
    }
    const double number = std::round(ToDouble());
    if (number >= 0x1p63) return std::numeric_limits<int64_t>::max();
    if (number < -0x1p63) return std::numeric_limits<int64_t>::min();
    return std::isnan(number) ? 0 : static_cast<int64_t>(number);
}

int DbValue::ToInt() const {
    return static_cast<int>(std::clamp<int64_t>(ToInt64(), std::numeric_limits<int>::min(),
                                                std::numeric_limits<int>::max()));
}

double DbValue::ToDouble() const {
    if (const auto* whole = std::get_if<int64_t>(&m_value)) return static_cast<double>(*whole);
    if (const auto* real = std::get_if<double>(&m_value)) return *real;
    double number = 0;
    const auto* text = std::get_if<std::string>(&m_value);
    return text && ParseNumber(*text, number) ? number : 0;
}

bool DbValue::ToBool() const {
    if (const auto* text = std::get_if<std::string>(&m_value); text && !IsNumber())
        return SameNoCase(*text, "true") || SameNoCase(*text, "t");
    return ToDouble() != 0;
}

std::string DbValue::ToText() const {
    if (const auto* text = std::get_if<std::string>(&m_value)) return *text;
    if (const auto* whole = std::get_if<int64_t>(&m_value)) return std::to_string(*whole);
    if (const auto* real = std::get_if<double>(&m_value)) {
        char digits[400];
        const auto end = std::to_chars(digits, std::end(digits), *real, std::chars_format::fixed).ptr;
        return {digits, end};
    }
    return {};
}

int Recordset::FindField(std::string_view name) const {
    for (size_t i = 0; i < m_names.size(); ++i)
        if (m_names[i] == name) return static_cast<int>(i);
    for (size_t i = 0; i < m_names.size(); ++i)
        if (SameNoCase(m_names[i], name)) return static_cast<int>(i);
    return -1;
}

const DbValue& Recordset::Field(int column) const {
    static const DbValue kNull;
    if (column < 0 || column >= FieldCount() || m_row < 0 || IsEOF()) return kNull;
    return m_values[static_cast<size_t>(m_row) * m_names.size() + static_cast<size_t>(column)];
}

Connection::Connection() = default;

Connection::~Connection() {
    if (m_transaction.owns_lock()) {
        m_backend->End(false);
        m_transaction.release();  // the mutex ends with the object
    }
}

Status Connection::Open(const std::string& connectionText, const std::string& user, const std::string& password) {
    const auto hold = Hold();
    m_errors.clear();
    if (m_backend) {
        m_errors.push_back({0, "The connection is already open.", "Database", 0, "08002"});
        return Failed();
    }
    const Entries entries = ParseConnectionText(connectionText);
    const std::string provider = Take(entries, {"Provider"});
    if (StartsWithNoCase(provider, "Microsoft.Jet") || StartsWithNoCase(provider, "SQLite")) {
        // The file's name is not quoted by those who build the text, so it reaches to the closing ";".
        std::string path = Take(entries, {"Data Source"});
        constexpr std::string_view kSource = ";Data Source=";
        if (const size_t at = connectionText.find(kSource); at != std::string::npos) {
            path = connectionText.substr(at + kSource.size());
            if (path.ends_with(';')) path.pop_back();
        }
        m_backend = OpenLocalDatabase(ToNativePath(path), MakesFile, m_errors);
    } else if (!provider.empty()) {
        m_backend =
            OpenOdbcDatabase(SqlServerText(entries, user, password), ConnectionTimeout, CommandTimeout, m_errors);
    } else {
        std::string text = connectionText;
        if (!text.empty() && !text.ends_with(';')) text += ';';
        if (!user.empty() && Take(entries, {"UID"}).empty()) text += "UID=" + QuoteConnectionValue(user) + ";";
        if (!password.empty() && Take(entries, {"PWD"}).empty()) text += "PWD=" + QuoteConnectionValue(password) + ";";
        m_backend = OpenOdbcDatabase(text, ConnectionTimeout, CommandTimeout, m_errors);
    }
    return m_backend ? Status{} : Failed();
}

Status Connection::Close() {
    const auto hold = Hold();
    if (!Ready()) return Failed();
    if (m_transaction.owns_lock()) {
        m_backend->End(false);
        m_transaction.unlock();
    }
    m_backend.reset();
    return {};
}

bool Connection::IsOpen() const {
    const auto hold = Hold();
    return m_backend != nullptr;
}

bool Connection::IsLocal() const {
    const auto hold = Hold();
    return m_backend && m_backend->IsLocal();
}

/// Clears the reasons of the last failure; false when there is no database to ask.
bool Connection::Ready() {
    m_errors.clear();
    if (m_backend) {
        m_backend->errors.clear();
        return true;
    }
    m_errors.push_back({0, "The connection is not open.", "Database", 0, "08003"});
    return false;
}

Status Connection::Failed() {
    if (m_backend && !m_backend->errors.empty()) m_errors = std::move(m_backend->errors);
    if (m_backend && m_backend->IsLost()) {
        m_backend.reset();
        if (m_transaction.owns_lock()) m_transaction.unlock();  // it ended with the connection
    }
    return Error{Describe(m_errors)};
}

Status Connection::Execute(const std::string& sql) {
    const auto hold = Hold();
    return Ready() && m_backend->Run(sql, nullptr) ? Status{} : Failed();
}

Status Connection::ExecuteScript(const std::string& sql) {
    const auto hold = Hold();
    return Ready() && m_backend->RunScript(sql) ? Status{} : Failed();
}

Result<Recordset> Connection::Query(const std::string& sql) {
    const auto hold = Hold();
    Recordset rows;
    if (!Ready() || !m_backend->Run(sql, &rows)) return Failed().Failure();
    return rows;
}

Result<std::vector<ProcedureParameter>> Connection::GetProcedureParameters(const std::string& procedure) {
    const auto hold = Hold();
    std::vector<ProcedureParameter> parameters;
    if (!Ready() || !m_backend->GetParameters(procedure, parameters)) return Failed().Failure();
    return parameters;
}

Status Connection::CallProcedure(const std::string& procedure, std::vector<ProcedureParameter>& parameters) {
    const auto hold = Hold();
    return Ready() && m_backend->Call(procedure, parameters) ? Status{} : Failed();
}

Status Connection::BeginTrans() {
    auto hold = Hold();
    if (!Ready()) return Failed();
    if (m_transaction.owns_lock()) {
        m_errors.push_back({0, "A transaction is already open.", "Database", 0, "25001"});
        return Failed();
    }
    if (!m_backend->Begin()) return Failed();
    m_transaction = std::move(hold);
    return {};
}

Status Connection::CommitTrans() {
    const auto hold = Hold();
    if (!Ready()) return Failed();
    if (!m_transaction.owns_lock()) {
        m_errors.push_back({0, "There is no open transaction.", "Database", 0, "25000"});
        return Failed();
    }
    // A failed commit leaves the transaction open, to be tried again or rolled back.
    if (!m_backend->End(true)) return Failed();
    m_transaction.unlock();
    return {};
}

Status Connection::RollbackTrans() {
    const auto hold = Hold();
    if (!Ready()) return Failed();
    if (!m_transaction.owns_lock()) {
        m_errors.push_back({0, "There is no open transaction.", "Database", 0, "25000"});
        return Failed();
    }
    const bool done = m_backend->End(false);
    m_transaction.unlock();
    return done ? Status{} : Failed();
}

int64_t Connection::LastInsertId() const {
    const auto hold = Hold();
    return m_backend ? m_backend->LastInsertId() : 0;
}

std::vector<DatabaseError> Connection::Errors() const {
    const auto hold = Hold();
    return m_errors;
}

std::string EscapeSql(std::string_view text) {
    std::string escaped;
    escaped.reserve(text.size() + 8);
    for (const char c : text) {
        if (c == '\0') break;  // statements end there
        if (c == '\'') escaped += '\'';
        escaped += c;
    }
    return escaped;
}

std::string QuoteConnectionValue(std::string_view value) {
    std::string quoted = "{";
    for (const char c : value) {
        if (c == '}') quoted += '}';
        quoted += c;
    }
    return quoted + "}";
}

std::string SqlServerConnectionText(std::string_view server, std::string_view user, std::string_view password,
                                    std::string_view database) {
    return "Provider=SQLOLEDB;Server=" + QuoteConnectionValue(server) + "; UID=" + QuoteConnectionValue(user) +
           ";PWD=" + QuoteConnectionValue(password) + ";database=" + QuoteConnectionValue(database) + ";";
}
