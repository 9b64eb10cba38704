// An ODBC driver for tests. It answers to the name of SQL Server's, takes that one's connection texts and calls of
// procedures, and has PostgreSQL's driver do the work. What it doesn't define is found there directly.

#include <dlfcn.h>
#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>

#include <cctype>
#include <string>

#include "platform/text.h"

// Unmangled and exported, since the ODBC driver manager finds a driver's functions by name.
#define DRIVER extern "C" [[gnu::visibility("default")]]

namespace {

// The first argument only lends its type. The lookup goes through the handle of PostgreSQL's
// driver, as a plain call by name would come back to this file's own function.
template <class Function>
Function* Real(Function*, const char* name) {
    static void* const driver = dlopen(POSTGRES_ODBC, RTLD_LAZY);
    return reinterpret_cast<Function*>(dlsym(driver, name));
}

// SQL_NTS means the text ends at a zero; otherwise the length counts characters, not bytes.
std::string FromWide(const SQLWCHAR* text, SQLINTEGER length) {
    const auto* wide = reinterpret_cast<const char16_t*>(text);
    return ToUtf8(length == SQL_NTS ? std::u16string_view(wide)
                                    : std::u16string_view(wide, static_cast<size_t>(length)));
}

/// "exec Name @a='x',@b=1" as "select * from Name( a=>'x',b=>1)".
std::string AsSelect(std::string_view call) {
    if (!SameNoCase(call.substr(0, 5), "exec ")) return std::string(call);
    // A blank must follow the procedure's name, as the arguments are cut from there.
    const size_t end = call.find(' ', 5);
    std::string sql = "select * from " + std::string(call.substr(5, end - 5)) + "(";
    bool quoted = false, name = false;
    for (const char c : call.substr(end)) {
        // Between apostrophes each character is copied, so an = within a condition survives; a
        // doubled apostrophe flips the state twice and changes nothing. Outside them @ is dropped
        // and the = after a name becomes =>, PostgreSQL's sign for a named argument.
        if (c == '\'') quoted = !quoted;
        if (quoted || (c != '@' && c != '=')) sql += c;
        else if (c == '@') name = true;
        else if (name) sql += "=>", name = false;
    }
    return sql + ")";
}

/// Its values stand in braces that end at "};".
std::string Value(const std::string& text, const std::string& key) {
    // The leading semicolon keeps a key from matching the end of a longer one.
    const size_t at = text.find(";" + key + "={");
    if (at == text.npos) return {};
    // Skips the semicolon, the = and the brace: with ";UID={abc};" found at 0 the value begins at
    // 6.
    const size_t begin = at + key.size() + 3;
    return text.substr(begin, text.find("};", begin) - begin);
}

// ODBC ends a braced value at a single closing brace, so one inside is doubled: a}b gives {a}}b}.
std::string Braced(const std::string& value) {
    std::string braced = "{";
    for (char c : value) braced += c == '}' ? "}}" : std::string(1, c);
    return braced + "}";
}

}  // namespace

DRIVER SQLRETURN SQL_API SQLDriverConnectW(SQLHDBC connection, SQLHWND window, SQLWCHAR* text, SQLSMALLINT length,
                                           SQLWCHAR* out, SQLSMALLINT room, SQLSMALLINT* outLength,
                                           SQLUSMALLINT completion) {
    const std::string given = FromWide(text, length);
    std::u16string own = ToUtf16("Server=" + Value(given, "Server") + ";Port=" + Value(given, "Port") +
                                 ";Database=" + Value(given, "Database") + ";UID=" + Value(given, "UID") +
                                 ";PWD=" + Braced(Value(given, "PWD")) + ";CommLog=0;");
    // The out buffers are handed through, so the caller gets the connection text that PostgreSQL's
    // driver reports.
    return Real(SQLDriverConnectW, "SQLDriverConnectW")(connection, window, reinterpret_cast<SQLWCHAR*>(own.data()),
                                                        static_cast<SQLSMALLINT>(own.size()), out, room, outLength,
                                                        completion);
}

DRIVER SQLRETURN SQL_API SQLExecDirectW(SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
    // Rewriting changes the length, so the new text's own size is passed on, not the caller's.
    std::u16string own = ToUtf16(AsSelect(FromWide(text, length)));
    return Real(SQLExecDirectW, "SQLExecDirectW")(statement, reinterpret_cast<SQLWCHAR*>(own.data()),
                                                  static_cast<SQLINTEGER>(own.size()));
}
