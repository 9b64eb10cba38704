/*
 * Brings a database file to the point where all tables of the system exist. It counts which of
 * them are there, then returns at once, refuses the file, or runs the whole schema script in one
 * transaction. The script passes over tables that exist, so the same path serves an empty file and
 * a partly filled one. The connection must be open already, and it stays open for the caller.
 */
#include "tableconnect/system_schema.h"

namespace {

// Has to match both the create statements in the script and the names listed in the query below.
// If a table were added to the script alone, files with the present five would return early and
// never get it.
constexpr int kTables = 5;

// Texts compare without regard to case. No index may be sorted by them: other programs order letters beyond ASCII
// differently. Keys are never given twice, since stored jobs name them. The version grows with every change of the
// columns; files of before it was counted have 0 and the columns of 1.
constexpr char kSchema[] = R"sql(
create table if not exists tblFtpLocations (
    LocationID integer primary key autoincrement,
    LocationName text collate nocase,
    FtpAddress text collate nocase,
    FtpUserName text collate nocase,
    FtpPassword text,
    FtpFolder text collate nocase,
    IsPassive integer
);
create table if not exists tblSheetSizes (
    SheetSizeID integer primary key autoincrement,
    SheetSizeX real,
    SheetSizeY real,
    SheetSize text collate nocase,
    SheetCategory integer,
    ShortName text collate nocase,
    SheetSizeMM text collate nocase
);
create table if not exists tblDVDevices (
    DeviceID integer primary key autoincrement,
    DeviceName text collate nocase,
    Manufacturer text collate nocase,
    DeviceModel text collate nocase,
    Enabled integer,
    IsPrinterDevice integer,
    IsScannerDevice integer,
    IsSmallFormatDevice integer,
    IsLargeFormatDevice integer,
    IsColorDevice integer,
    IsController integer,
    UseSNMPMonitoring integer,
    UseLPR integer,
    UseWindowsDriver integer,
    WindowsSharedPrinter text collate nocase,
    UseTwainScanDriver integer,
    IPAddress text collate nocase,
    Port text collate nocase,
    MaxPrintWidth integer,
    Rolls integer,
    Trays integer,
    JobSubmitHeaders integer,
    MaxResolution integer,
    IsProgrammedScanner integer,
    ProgrammedScannerLocation text collate nocase,
    UserName text collate nocase,
    Pasword text,
    [Domain] text collate nocase,
    SupportedPrintFormats text collate nocase,
    PassThruSubmit integer,
    PrinterType integer
);
create table if not exists tblUsersInfo (
    UserId integer primary key autoincrement,
    SystemUserId integer,
    UserName text collate nocase,
    LoginId text collate nocase,
    UserPassword text,
    Permissions text,
    Change_Flag integer,
    Branch text collate nocase,
    Address1 text collate nocase,
    Address2 text collate nocase,
    City text collate nocase,
    State text collate nocase,
    Country text collate nocase,
    PinCode text collate nocase,
    LastName text collate nocase,
    Title text collate nocase,
    Email text collate nocase,
    Phone text collate nocase,
    Fax text collate nocase,
    AccountNum text collate nocase,
    CompanyName text collate nocase
);
create table if not exists tblContacts (
    ContactID integer primary key autoincrement,
    Name text collate nocase,
    Company text collate nocase,
    Address1 text collate nocase,
    Address2 text collate nocase,
    City text collate nocase,
    State text collate nocase,
    Zip text collate nocase,
    Phone text collate nocase,
    Email text collate nocase,
    Fax text collate nocase,
    LocationName text collate nocase,
    LastName text collate nocase,
    Title text collate nocase,
    Country text collate nocase,
    Notes text collate nocase
);
pragma user_version = 1;
)sql";

}  // namespace

Status MakeSystemTables(Connection& connection) {
    // The first number counts the system's tables, the second all tables except SQLite's internal
    // ones, such as the sqlite_sequence that autoincrement brings. Names are lowered because
    // SQLite treats table names without regard to case.
    const auto found = connection.Query(
        "select count(*), (select count(*) from sqlite_master where type = 'table' and name not like 'sqlite_%') from sqlite_master where type = 'table' and lower(name) in "
        "('tblftplocations', 'tblsheetsizes', 'tbldvdevices', 'tblusersinfo', 'tblcontacts')");
    if (!found) return found.Failure();
    // Goes by names alone: columns aren't compared, and user_version isn't written on this path.
    if (found.Value().Field(0).ToInt() == kTables) return {};  // the usual start writes nothing
    // With 0 and 4 the file is refused; with 0 and 0 it is empty and gets everything; with 3 and 5
    // the two missing tables are added beside the others.
    if (found.Value().Field(0).ToInt() == 0 && found.Value().Field(1).ToInt() > 0)
        return Error{"This is the database of another program."};
    // Tables and user_version are written together or not at all, so a failure halfway leaves the
    // file as it was found.
    if (auto begun = connection.BeginTrans(); !begun) return begun;
    Status made = connection.ExecuteScript(kSchema);
    if (made) made = connection.CommitTrans();
    if (made) return {};
    // The caller gets the reason of the script or the commit; the result of the rollback is
    // dropped.
    const Error failure = made.Failure();
    (void)connection.RollbackTrans();
    return failure;
}
