/*
 * Reaches databases through the ODBC driver manager and gives their answers back as Recordset
 * rows, parameter lists or error entries. OpenOdbcDatabase connects a backend; after that each
 * call makes its own statement handle, runs the SQL and frees the handle when it leaves. Rows go
 * through Fetch and Read, procedure parameters through Bind before the run and Value after it.
 * Texts are UTF-8 outside and UTF-16 towards the driver. Driver failures end in Fail, which turns
 * the diagnostics into entries of errors and returns false, so that a caller can return it
 * directly.
 */
#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstring>

#include "platform/database_backend.h"
#include "platform/text.h"

namespace {

// The casts between char16_t and SQLWCHAR below hold only for two-byte units; where SQLWCHAR is
// wider, the build has to stop here.
static_assert(sizeof(SQLWCHAR) == 2);
// Has to stay even: Read takes two bytes off for the closing zero of a text, and the rest must be
// whole UTF-16 units.
constexpr SQLLEN kPiece = 4096;              // bytes of one part of a long value
constexpr SQLLEN kOutputCharacters = 32768;  // of a procedure's output text

/// A text as the driver manager takes it.
class WideText {
public:
    // The driver gets a pointer into this object, so it has to live until the ODBC call returns;
    // hence the named locals at the callers.
    explicit WideText(std::string_view text) : m_text(ToUtf16(text)) {}
    SQLWCHAR* Data() { return reinterpret_cast<SQLWCHAR*>(m_text.data()); }
    // Counts UTF-16 units, not bytes and not characters: one beyond the basic plane counts twice.
    SQLINTEGER Length() const { return static_cast<SQLINTEGER>(m_text.size()); }

private:
    std::u16string m_text;
};

// The length is in UTF-16 units and isn't checked here; callers clip it to their buffer first,
// because a driver reports the full length even when it cut the text.
std::string FromWide(const SQLWCHAR* text, size_t length) {
    return ToUtf8({reinterpret_cast<const char16_t*>(text), length});
}

enum class Kind { Whole, Real, Bytes, Text };

// Chooses the C type in which a value travels, for columns in Fetch and for parameters in Bind. A
// type that isn't listed travels as text, which leaves the conversion to the driver.
Kind KindOf(SQLSMALLINT type) {
    switch (type) {
        case SQL_BIT:
        case SQL_TINYINT:
        case SQL_SMALLINT:
        case SQL_INTEGER:
        case SQL_BIGINT: return Kind::Whole;
        case SQL_REAL:
        case SQL_FLOAT:
        case SQL_DOUBLE: return Kind::Real;
        case SQL_BINARY:
        case SQL_VARBINARY:
        case SQL_LONGVARBINARY: return Kind::Bytes;
        default: return Kind::Text;  // decimals and dates too: nothing of them gets lost
    }
}

// The pairs aren't one to one, so a round trip may change a number: 18 gives SQL_INTEGER, but
// SQL_INTEGER gives 3. Likewise 7 gives SQL_TYPE_TIMESTAMP, which comes back as 135. A new pair
// put ahead of others can change what those give.
struct TypePair {
    int number;  // as ProcedureParameter has it
    SQLSMALLINT type;
};
// The first fit counts, in both directions.
constexpr TypePair kTypes[] = {
    {3, SQL_INTEGER},      {2, SQL_SMALLINT},  {20, SQL_BIGINT},      {16, SQL_TINYINT},    {17, SQL_TINYINT},
    {18, SQL_INTEGER},     {19, SQL_BIGINT},   {11, SQL_BIT},         {5, SQL_DOUBLE},      {4, SQL_REAL},
    {5, SQL_FLOAT},        {131, SQL_NUMERIC}, {131, SQL_DECIMAL},    {14, SQL_DECIMAL},    {6, SQL_DECIMAL},
    {133, SQL_TYPE_DATE},  {134, SQL_TYPE_TIME}, {135, SQL_TYPE_TIMESTAMP}, {7, SQL_TYPE_TIMESTAMP},
    {72, SQL_GUID},        {128, SQL_BINARY},  {204, SQL_VARBINARY},  {205, SQL_LONGVARBINARY},
    {129, SQL_CHAR},       {200, SQL_VARCHAR}, {201, SQL_LONGVARCHAR}, {130, SQL_WCHAR},    {202, SQL_WVARCHAR},
    {203, SQL_WLONGVARCHAR}};

// An unknown type becomes 202, the same wide text that TypeOfNumber falls back to.
int NumberOfType(SQLSMALLINT type) {
    const auto* found = std::ranges::find(kTypes, type, &TypePair::type);
    return found == std::end(kTypes) ? 202 : found->number;
}

SQLSMALLINT TypeOfNumber(int number) {
    const auto* found = std::ranges::find(kTypes, number, &TypePair::number);
    return found == std::end(kTypes) ? SQLSMALLINT{SQL_WVARCHAR} : found->type;
}

/// What one parameter is bound to while the procedure runs.
struct BoundValue {
    // The driver keeps the addresses of these fields from Bind until the procedure has finished,
    // so an object must not move or be resized in between.
    SQLBIGINT whole = 0;
    double real = 0;
    std::vector<char> bytes;
    // A byte count or one of ODBC's negative marks. It starts as NULL, so Bind sets it for texts
    // and bytes only when there is a value; the driver overwrites it for output.
    SQLLEN length = SQL_NULL_DATA;
    // What the buffer really holds. It can differ from the declared type, since Bind sends a text
    // that is no number as text even for a number parameter.
    Kind kind = Kind::Text;
};

// Takes no lock of its own, as Connection holds one around each call. After a failed Open the
// object is good only for its errors and for being destroyed.
class OdbcBackend : public DatabaseBackend {
public:
    explicit OdbcBackend(int commandTimeout) : m_commandTimeout(commandTimeout) {}
    ~OdbcBackend() override {
        // The order is fixed: a connection must be disconnected before its handle is freed, and
        // the environment can go only after its connection. The checks let an Open that stopped
        // halfway clean up just what it had made.
        if (m_connected) SQLDisconnect(m_connection);
        if (m_connection) SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
        if (m_environment) SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
    }

    bool Open(const std::string& connectionText, int timeout) {
        // Without an environment there is no handle to ask for diagnostics, so the reason is a
        // fixed text.
        if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &m_environment)))
            return Fail("HY000", "The ODBC driver manager can't be started.");
        // The version has to be declared before a connection handle is allocated; the driver
        // manager refuses the allocation otherwise.
        SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
        if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection)))
            return Fail(SQL_HANDLE_ENV, m_environment);
        // Counts only for a connection attempt that is still to come, so it stands before
        // SQLDriverConnectW.
        SQLSetConnectAttr(m_connection, SQL_ATTR_LOGIN_TIMEOUT, Number(timeout), 0);
        WideText text(connectionText);
        // With SQL_DRIVER_NOPROMPT an incomplete connection text fails instead of bringing up a
        // dialog that would block the calling thread.
        m_connected = SQL_SUCCEEDED(SQLDriverConnectW(m_connection, nullptr, text.Data(),
                                                      static_cast<SQLSMALLINT>(text.Length()), nullptr, 0, nullptr,
                                                      SQL_DRIVER_NOPROMPT));
        return m_connected || Fail(SQL_HANDLE_DBC, m_connection);
    }

    bool Run(const std::string& sql, Recordset* rows) override {
        Statement statement(*this);
        if (!statement.Get()) return Fail(SQL_HANDLE_DBC, m_connection);
        WideText text(sql);
        // An UPDATE or DELETE that touches no row may answer SQL_NO_DATA here; the loop is then
        // skipped and the call succeeds with no rows.
        SQLRETURN code = SQLExecDirectW(statement.Get(), text.Data(), text.Length());
        // Goes on through the results after the wanted one has been read, because an error of a
        // later statement in the batch shows up only when SQLMoreResults reaches it.
        for (bool found = false; code != SQL_NO_DATA; code = SQLMoreResults(statement.Get())) {
            if (!SQL_SUCCEEDED(code)) return Fail(SQL_HANDLE_STMT, statement.Get());
            SQLSMALLINT columns = 0;
            SQLNumResultCols(statement.Get(), &columns);
            // Results without columns, such as row counts, are passed over, and so is everything
            // after the first result with columns. The continue still runs SQLMoreResults, which
            // drops rows that weren't fetched.
            if (!rows || found || columns < 1) continue;
            found = true;
            if (!Fetch(statement.Get(), columns, *rows)) return false;
        }
        return true;
    }

    bool RunScript(const std::string& sql) override { return Run(sql, nullptr); }

    // ODBC has no call to begin a transaction: with autocommit off, the next statement opens one.
    bool Begin() override { return SetAutoCommit(false); }
    bool End(bool commit) override {
        if (!SQL_SUCCEEDED(SQLEndTran(SQL_HANDLE_DBC, m_connection, commit ? SQL_COMMIT : SQL_ROLLBACK))) {
            // The diagnostics must be collected first, since the next call on the same handle
            // clears them. After a failed commit autocommit stays off, so a rollback can still
            // follow.
            Fail(SQL_HANDLE_DBC, m_connection);
            if (!commit) SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT, Number(SQL_AUTOCOMMIT_ON), 0);
            return false;
        }
        return SetAutoCommit(true);
    }

    bool GetParameters(const std::string& procedure, std::vector<ProcedureParameter>& parameters) override {
        if (!IsProcedureName(procedure)) return false;
        Statement statement(*this);
        if (!statement.Get()) return Fail(SQL_HANDLE_DBC, m_connection);
        const size_t dot = procedure.rfind('.');
        std::string owner = dot == std::string::npos ? "" : procedure.substr(0, dot);
        // Keeps only the last part before the name: "db.dbo.p" has the owner "db.dbo", which
        // becomes "dbo". Without a dot rfind gives npos, npos + 1 is 0, and nothing is erased.
        owner.erase(0, owner.rfind('.') + 1);
        const std::string plainName = dot == std::string::npos ? procedure : procedure.substr(dot + 1);
        WideText schema(owner), name(plainName);
        // A null schema means no restriction, whereas an empty text would ask for procedures
        // without a schema.
        if (!SQL_SUCCEEDED(SQLProcedureColumnsW(statement.Get(), nullptr, 0, owner.empty() ? nullptr : schema.Data(),
                                                static_cast<SQLSMALLINT>(schema.Length()), name.Data(),
                                                static_cast<SQLSMALLINT>(name.Length()), nullptr, 0)))
            return Fail(SQL_HANDLE_STMT, statement.Get());
        SQLSMALLINT columns = 0;
        SQLNumResultCols(statement.Get(), &columns);
        Recordset rows;
        if (!Fetch(statement.Get(), columns, rows)) return false;
        for (; !rows.IsEOF(); rows.MoveNext()) {
            // The search takes "_" for any character; SQL Server adds ";1" to the names.
            const std::string found = rows.Field("PROCEDURE_NAME").ToText();
            // Compares the name before any ";", so "p;1" fits "p". This drops the neighbours that
            // the pattern search lets in: a search for "a_b" also finds "axb".
            if (!SameNoCase(found.substr(0, found.find(';')), plainName)) continue;
            ProcedureParameter parameter;
            parameter.name = rows.Field("COLUMN_NAME").ToText();
            parameter.type = NumberOfType(static_cast<SQLSMALLINT>(rows.Field("DATA_TYPE").ToInt()));
            parameter.size = rows.Field("COLUMN_SIZE").ToInt();
            switch (rows.Field("COLUMN_TYPE").ToInt()) {
                case SQL_PARAM_INPUT_OUTPUT: parameter.direction = kParameterInputOutput; break;
                case SQL_PARAM_OUTPUT: parameter.direction = kParameterOutput; break;
                case SQL_RETURN_VALUE: parameter.direction = kParameterReturn; break;
                // Describes a column of the procedure's rows, not a parameter. The continue
                // belongs to the for loop, so the row is skipped and MoveNext still runs.
                case SQL_RESULT_COL: continue;
                default: parameter.direction = kParameterInput;
            }
            parameters.push_back(std::move(parameter));
        }
        return true;
    }

    bool Call(const std::string& procedure, std::vector<ProcedureParameter>& parameters) override {
        if (!IsProcedureName(procedure)) return false;
        Statement statement(*this);
        if (!statement.Get()) return Fail(SQL_HANDLE_DBC, m_connection);

        // The return value stands before the call, wherever it is in the list.
        std::vector<ProcedureParameter*> order;
        for (auto& parameter : parameters)
            if (parameter.direction == kParameterReturn) order.push_back(&parameter);
        const size_t returns = order.size();
        if (returns > 1) return Fail("HY105", "A procedure has only one return value.");
        for (auto& parameter : parameters)
            if (parameter.direction != kParameterReturn) order.push_back(&parameter);

        // Builds the ODBC call escape with one marker per parameter, in the sequence of order. A
        // return value and two others give "{? = call p(?,?)}"; no parameters at all give "{call
        // p()}".
        std::string text = (returns ? "{? = call " : "{call ") + procedure + "(";
        for (size_t i = returns; i < order.size(); ++i) text += i == returns ? "?" : ",?";
        text += ")}";

        // Made in its full size before the first Bind: growing it later would move the lengths and
        // buffers whose addresses the driver already has.
        std::vector<BoundValue> bound(order.size());
        for (size_t i = 0; i < order.size(); ++i)
            if (!Bind(statement.Get(), static_cast<SQLUSMALLINT>(i + 1), *order[i], bound[i])) return false;

        WideText wide(text);
        SQLRETURN code = SQLExecDirectW(statement.Get(), wide.Data(), wide.Length());
        for (; code != SQL_NO_DATA; code = SQLMoreResults(statement.Get()))  // output values are valid after the last
            if (!SQL_SUCCEEDED(code)) return Fail(SQL_HANDLE_STMT, statement.Get());
        // Runs only after full success, so a failed call leaves the caller's values as they were.
        // Position i in order belongs to marker i + 1 and to bound[i].
        for (size_t i = 0; i < order.size(); ++i)
            if (order[i]->direction != kParameterInput) order[i]->value = Value(bound[i]);
        return true;
    }

    // A driver that can't answer the question counts as not lost.
    bool IsLost() const override {
        SQLUINTEGER dead = SQL_CD_FALSE;
        return SQL_SUCCEEDED(SQLGetConnectAttr(m_connection, SQL_ATTR_CONNECTION_DEAD, &dead, 0, nullptr)) &&
               dead == SQL_CD_TRUE;
    }

private:
    class Statement {
    public:
        explicit Statement(OdbcBackend& owner) {
            // A failed allocation leaves the handle null. Callers test Get() and read the reasons
            // from the connection, because there is no statement that could hold them.
            if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_STMT, owner.m_connection, &m_handle))) m_handle = nullptr;
            else SQLSetStmtAttr(m_handle, SQL_ATTR_QUERY_TIMEOUT, Number(owner.m_commandTimeout), 0);
        }
        // Freeing the handle also closes an open cursor and releases the bindings, so each early
        // return leaves the connection ready for the next statement.
        ~Statement() {
            if (m_handle) SQLFreeHandle(SQL_HANDLE_STMT, m_handle);
        }
        Statement(const Statement&) = delete;
        Statement& operator=(const Statement&) = delete;
        SQLHSTMT Get() const { return m_handle; }

    private:
        SQLHSTMT m_handle = nullptr;
    };

    // ODBC takes integer attributes in the pointer argument itself; the result is a number and
    // must not be dereferenced.
    static SQLPOINTER Number(int value) { return reinterpret_cast<SQLPOINTER>(static_cast<intptr_t>(value)); }

    bool SetAutoCommit(bool on) {
        return SQL_SUCCEEDED(SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT,
                                               Number(on ? SQL_AUTOCOMMIT_ON : SQL_AUTOCOMMIT_OFF), 0)) ||
               Fail(SQL_HANDLE_DBC, m_connection);
    }

    /// The name becomes part of the call's text, so nothing but a plain, perhaps qualified name passes.
    bool IsProcedureName(const std::string& name) {
        // Spaces, quotes, parentheses, braces and semicolons are refused, so "p(1)" fails. Bytes
        // from 0x80 on pass, as they belong to UTF-8 letters; the unsigned parameter keeps them in
        // the range that isalnum accepts.
        const bool good = !name.empty() && std::ranges::all_of(name, [](unsigned char c) {
            return std::isalnum(c) || c >= 0x80 || std::string_view("_.$#[]").find(char(c)) != std::string_view::npos;
        });
        return good || Fail("42000", "\"" + name + "\" is not the name of a procedure.");
    }

    // Expects a result that hasn't been fetched from yet. Fills the names completely before the
    // first value, because Recordset finds a value by row and column count.
    bool Fetch(SQLHSTMT statement, SQLSMALLINT columns, Recordset& rows) {
        std::vector<Kind> kinds;
        for (SQLSMALLINT i = 1; i <= columns; ++i) {
            std::array<SQLWCHAR, 512> name{};
            SQLSMALLINT length = 0, type = 0, digits = 0, nullable = 0;
            SQLULEN size = 0;
            if (!SQL_SUCCEEDED(SQLDescribeColW(statement, static_cast<SQLUSMALLINT>(i), name.data(),
                                               static_cast<SQLSMALLINT>(name.size()), &length, &type, &size, &digits,
                                               &nullable)))
                return Fail(SQL_HANDLE_STMT, statement);
            kinds.push_back(KindOf(type));
            // The length can be larger than the buffer when the name was cut; then the 511 units
            // before the closing zero are taken.
            rows.AddField(FromWide(name.data(), std::min<size_t>(static_cast<size_t>(length), name.size() - 1)));
        }
        SQLRETURN code;
        while (SQL_SUCCEEDED(code = SQLFetch(statement)))
            for (size_t i = 0; i < kinds.size(); ++i) {
                DbValue value;
                if (!Read(statement, static_cast<SQLUSMALLINT>(i + 1), kinds[i], value)) return false;
                rows.AddValue(std::move(value));
            }
        // The loop ends on the last row and on an error alike; only SQL_NO_DATA means that the
        // rows are complete.
        return code == SQL_NO_DATA || Fail(SQL_HANDLE_STMT, statement);
    }

    bool Read(SQLHSTMT statement, SQLUSMALLINT column, Kind kind, DbValue& value) {
        SQLLEN length = 0;
        if (kind == Kind::Whole || kind == Kind::Real) {
            SQLBIGINT whole = 0;
            double real = 0;
            const bool isWhole = kind == Kind::Whole;
            // Both targets are eight bytes wide, hence one size for the two. NULL leaves them
            // untouched and shows only in the length.
            if (!SQL_SUCCEEDED(SQLGetData(statement, column, isWhole ? SQL_C_SBIGINT : SQL_C_DOUBLE,
                                          isWhole ? static_cast<void*>(&whole) : &real, 8, &length)))
                return Fail(SQL_HANDLE_STMT, statement);
            if (length != SQL_NULL_DATA) value = isWhole ? DbValue(int64_t{whole}) : DbValue(real);
            return true;
        }
        // Long values come in parts; each part of a text ends in a zero of its own.
        const bool isText = kind == Kind::Text;
        const SQLLEN closing = isText ? 2 : 0;
        std::string bytes;
        alignas(SQLWCHAR) std::array<char, kPiece> part;
        for (;;) {
            const SQLRETURN code =
                SQLGetData(statement, column, isText ? SQL_C_WCHAR : SQL_C_BINARY, part.data(), kPiece, &length);
            if (code == SQL_NO_DATA) break;
            if (!SQL_SUCCEEDED(code)) return Fail(SQL_HANDLE_STMT, statement);
            // Must come before the size test below: the mark for NULL is negative and would pass
            // there as a short value. An empty text has length 0 and becomes "", not NULL.
            if (length == SQL_NULL_DATA) return true;
            // The length is what was left before this call. A text of 3000 units has 6000 bytes:
            // the first part reports 6000, more than 4094, so 4094 bytes are taken and the loop
            // goes on; the second reports 1906 and ends it. SQL_NO_TOTAL means that the driver
            // doesn't know the rest, so the part counts as full.
            const bool whole = length != SQL_NO_TOTAL && length <= kPiece - closing;
            bytes.append(part.data(), static_cast<size_t>(whole ? length : kPiece - closing));
            if (whole) break;
        }
        // Converted only when all parts are joined, since a surrogate pair may be split between
        // two of them. Bytes stay as they are.
        if (isText) {
            std::u16string text(bytes.size() / 2, u'\0');
            std::memcpy(text.data(), bytes.data(), text.size() * 2);
            bytes = ToUtf8(text);
        }
        value = std::move(bytes);
        return true;
    }

    bool Bind(SQLHSTMT statement, SQLUSMALLINT number, const ProcedureParameter& parameter, BoundValue& bound) {
        const SQLSMALLINT type = TypeOfNumber(parameter.type);
        const bool input = parameter.direction == kParameterInput || parameter.direction == kParameterInputOutput;
        const bool output = parameter.direction != kParameterInput;
        // For a pure output or return value the caller's old value isn't sent; the buffer starts
        // as NULL.
        const DbValue value = input ? parameter.value : DbValue();
        bound.kind = KindOf(type);
        // A text that is no number goes as it is: the database then says what is wrong with it.
        if ((bound.kind == Kind::Whole || bound.kind == Kind::Real) && !value.IsNull() && !value.IsNumber())
            bound.kind = Kind::Text;
        void* buffer = nullptr;
        SQLSMALLINT bufferType = SQL_C_WCHAR;
        SQLLEN capacity = 8;
        if (bound.kind == Kind::Whole) {
            bound.whole = value.ToInt64();
            buffer = &bound.whole;
            bufferType = SQL_C_SBIGINT;
            bound.length = value.IsNull() ? SQL_NULL_DATA : 8;
        } else if (bound.kind == Kind::Real) {
            bound.real = value.ToDouble();
            buffer = &bound.real;
            bufferType = SQL_C_DOUBLE;
            bound.length = value.IsNull() ? SQL_NULL_DATA : 8;
        } else {
            const bool isText = bound.kind == Kind::Text;
            const std::string text = value.ToText();
            const std::u16string wide = isText ? ToUtf16(text) : std::u16string();
            const size_t size = isText ? wide.size() * 2 : text.size();
            // Two bytes more than the value leave room for a closing zero, and even an empty value
            // gets a buffer that isn't null. Output gets at least 65536 bytes, because the driver
            // can't enlarge it.
            bound.bytes.resize(std::max(size + 2, output ? size_t{kOutputCharacters} * 2 : size_t{2}));
            std::memcpy(bound.bytes.data(), isText ? static_cast<const void*>(wide.data()) : text.data(), size);
            buffer = bound.bytes.data();
            if (!isText) bufferType = SQL_C_BINARY;
            capacity = static_cast<SQLLEN>(bound.bytes.size());
            if (!value.IsNull()) bound.length = static_cast<SQLLEN>(size);
        }
        const SQLSMALLINT direction = !output ? SQL_PARAM_INPUT : input ? SQL_PARAM_INPUT_OUTPUT : SQL_PARAM_OUTPUT;
        // Without a declared size an input text gives its own length: "abc" is 6 bytes, so 3. For
        // NULL, -1 / 2 is 0 and the maximum makes it 1; output parameters get at least 4000.
        const auto columnSize = static_cast<SQLULEN>(
            parameter.size > 0 ? parameter.size : std::max<SQLLEN>(bound.length / 2, output ? 4000 : 1));
        // Only addresses are handed over here. The driver reads the buffer and bound.length when
        // the call is executed and writes output to the same places.
        return SQL_SUCCEEDED(SQLBindParameter(statement, number, direction, bufferType, type, columnSize, 0, buffer,
                                              capacity, &bound.length)) ||
               Fail(SQL_HANDLE_STMT, statement);
    }

    static DbValue Value(const BoundValue& bound) {
        if (bound.length == SQL_NULL_DATA) return {};
        if (bound.kind == Kind::Whole) return int64_t{bound.whole};
        if (bound.kind == Kind::Real) return bound.real;
        // Bind makes the buffer at least two bytes long, so this can't go below zero.
        const size_t room = bound.bytes.size() - 2;
        // A negative length other than NULL means an unknown total, and a length beyond the room
        // means that the driver cut the value; both give what fits.
        const size_t size = bound.length < 0 ? room : std::min(static_cast<size_t>(bound.length), room);
        if (bound.kind == Kind::Bytes) return std::string(bound.bytes.data(), size);
        std::u16string text(size / 2, u'\0');
        std::memcpy(text.data(), bound.bytes.data(), text.size() * 2);
        return ToUtf8(text);
    }

    bool Fail(const char* state, const std::string& reason) {
        errors.push_back({0, reason, "ODBC", 0, state});
        return false;
    }
    bool Fail(SQLSMALLINT kind, SQLHANDLE handle) {
        // Errors may already hold entries, so the comparison further down tells whether this call
        // added one. That keeps the promise that a false answer comes with a reason.
        const size_t before = errors.size();
        // Records are numbered from 1, and the first that can't be read ends the list; 32 is the
        // upper limit for one failure.
        for (SQLSMALLINT record = 1; record <= 32; ++record) {
            std::array<SQLWCHAR, 6> state{};
            std::array<SQLWCHAR, 2048> text{};
            SQLINTEGER native = 0;
            SQLSMALLINT length = 0;
            if (!SQL_SUCCEEDED(SQLGetDiagRecW(kind, handle, record, state.data(), &native, text.data(),
                                              static_cast<SQLSMALLINT>(text.size()), &length)))
                break;
            errors.push_back({native,
                              FromWide(text.data(), std::min<size_t>(static_cast<size_t>(length), text.size() - 1)),
                              "ODBC", native, FromWide(state.data(), 5)});
        }
        if (errors.size() == before) Fail("HY000", "The driver gave no reason.");
        return false;
    }

    int m_commandTimeout;
    SQLHENV m_environment = nullptr;
    SQLHDBC m_connection = nullptr;
    // Set only when the driver has connected; the destructor must not disconnect a handle that was
    // merely allocated.
    bool m_connected = false;
};

}  // namespace

std::unique_ptr<DatabaseBackend> OpenOdbcDatabase(const std::string& connectionText, int connectionTimeout,
                                                  int commandTimeout, std::vector<DatabaseError>& errors) {
    auto backend = std::make_unique<OdbcBackend>(commandTimeout);
    // On failure the reasons are moved out before the backend is destroyed, and they replace
    // whatever the caller's list held. On success that list stays untouched.
    if (backend->Open(connectionText, connectionTimeout)) return backend;
    errors = std::move(backend->errors);
    return nullptr;
}
