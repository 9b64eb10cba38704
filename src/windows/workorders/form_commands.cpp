/*
 * Carries out what the operator does in the work order form. The page reports each action as an
 * "event:" address, which ParseFormEvent takes apart and OnEvent matches with kCommands, by name
 * and by the kind of task. The methods answer by changing fields through m_helper, or by changing
 * m_rows and building the recipient table again. As the page holds newer entries than m_rows,
 * TakeRows comes before such a change.
 */
#include <QDesktopServices>
#include <QGuiApplication>
#include <QMimeDatabase>
#include <QUrl>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/property_sheet.h"
#include "windows/workorders/contacts_import_page.h"
#include "windows/workorders/html_work_order.h"
#include "windows/workorders/people_windows.h"
#include "workorders/work_order_generator.h"

namespace {

// The last two count on from 658: kRemoveQueue is 659 and kBrowseQueue is 660.
enum Text { kNotAccessible = 633, kTomorrowNoon = 636, kSelectPeople = 658, kRemoveQueue, kBrowseQueue };
constexpr char kDestinations[] = "fldLargePrinterList";
constexpr int kLastHourForToday = 13, kEndOfWork = 17, kNoon = 12;
constexpr char kBrowse[] = "-6";

// Gives the full hour on a later day, in local time. Overflowing days are left to mktime: 31
// January plus one day is set as the 32nd and comes back as 1 February.
std::tm At(std::tm day, int daysLater, int hour) {
    day.tm_mday += daysLater;
    day.tm_hour = hour;
    day.tm_min = day.tm_sec = 0;
    // -1 lets mktime find out whether summer time applies on the new day; the flag of the old day
    // could shift the hour.
    day.tm_isdst = -1;
    std::mktime(&day);
    return day;
}

/// What an order brings is looked at, never run or installed.
bool IsProgram(const std::string& path) {
    const QMimeType type = QMimeDatabase().mimeTypeForFile(QString::fromStdString(path));
    constexpr const char* kPrograms[] = {"application/x-executable",
                                         "application/x-sharedlib",
                                         "application/x-desktop",
                                         "application/x-msdownload",
                                         "application/x-ms-dos-executable",
                                         "application/x-msi",
                                         "application/vnd.microsoft.portable-executable",
                                         "application/x-java-archive",
                                         "application/x-java-jnlp-file",
                                         "application/x-bat",
                                         "application/vnd.debian.binary-package",
                                         "application/x-rpm",
                                         "application/vnd.flatpak",
                                         "application/vnd.flatpak.ref",
                                         "application/vnd.flatpak.repo",
                                         "application/vnd.snap",
                                         "application/vnd.appimage",
                                         "application/x-iso9660-appimage"};
    // inherits() also accepts types derived from a listed one, so the table needs only the base
    // types.
    return std::ranges::any_of(kPrograms, [&](const char* program) { return type.inherits(program); });
}

void OpenAttached(const std::string& stored, const _tagWorkOrderData& order) {
    // Only the file name of the stored path is used, and the file is looked for beside the order:
    // "/home/a/list.pdf" in an order under "/orders/77/" means "/orders/77/list.pdf". A path
    // without a name does nothing.
    const std::string name = GetFilePart(stored, FilePart::Name);
    if (name.empty()) return;
    const std::string path = FindPathNoCase(GetFilePart(order.FormFilePath, FilePart::Folder) + name);
    // The checks build on each other: the type is determined only for an existing file, and only
    // what isn't a program goes to the desktop. A folder counts as not accessible.
    if (!FileExists(path) || IsDirectory(path))
        AskOperator(kBoxOk | kBoxWarning, path + " " + LoadResString(kNotAccessible));
    else if (IsProgram(path))
        AskOperator(kBoxOk | kBoxWarning,
                    path + "\nThis is a program. Programs that come with a work order are not started.");
    else if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path))))
        AskOperator(kBoxOk | kBoxError, path + "\nNo application of the desktop opens this file.");
}

}  // namespace

// Returns the command's name followed by its arguments: "event:DELRECIPIENT:2" gives
// "DELRECIPIENT" and "2". The result is empty for any address that doesn't begin with "event", in
// whatever case.
std::vector<std::string> ParseFormEvent(const std::string& address) {
    std::vector<std::string> pieces;
    SplitString(address, ":", pieces);
    // Decoded only after splitting, so a colon inside an argument survives as %3A: "event:X:a%3Ab"
    // gives "X" and "a:b".
    for (std::string& piece : pieces) piece = QUrl::fromPercentEncoding(QByteArray::fromStdString(piece)).toStdString();
    if (pieces.empty() || !SameNoCase(pieces.front(), "event")) return {};
    pieces.erase(pieces.begin());
    return pieces;
}

// Each row holds the name, the kinds of task it applies to, the least number of arguments and the
// method. A name may occur more than once as long as its rows share no kind, since the first match
// wins. The methods index their arguments without checking, so the number must cover the highest
// index used: OnSelectUser reads arguments[1] and asks for 2.
const CHTMLWorkOrder::Command CHTMLWorkOrder::kCommands[] = {
    {"ONCLOSE", Command::kNew | Command::kReceived | Command::kAccounting, 0, &CHTMLWorkOrder::OnClose},
    {"ONSELCHANGEUSER", Command::kNew | Command::kAccounting, 2, &CHTMLWorkOrder::OnSelectUser},
    {"SUBMIT", Command::kNew, 0, &CHTMLWorkOrder::Submit},
    {"SUBMIT", Command::kReceived, 0, &CHTMLWorkOrder::PrintReceived},
    {"SUBMIT", Command::kAccounting, 0, &CHTMLWorkOrder::ConfirmAccounting},
    {"SAVEWORKORDER", Command::kNew, 0, &CHTMLWorkOrder::Save},
    {"SAVEWORKORDER", Command::kReceived, 0, &CHTMLWorkOrder::Hold},
    {"PRINTWORKORDER", Command::kNew | Command::kReceived, 0, &CHTMLWorkOrder::Print},
    {"ONOPENDISTFILE", Command::kReceived, 0, &CHTMLWorkOrder::OpenDistribution},
    {"ONOPENTRANSFILE", Command::kReceived, 0, &CHTMLWorkOrder::OpenTransmittal},
    {"SHOWCALENDAR", Command::kNew, 0, &CHTMLWorkOrder::PickDueDate},
    {"SETDUETODAY", Command::kNew, 0, &CHTMLWorkOrder::SetDueToday},
    {"SETDUETOMORROW", Command::kNew, 0, &CHTMLWorkOrder::SetDueTomorrow},
    {"ADDRECIPIENT", Command::kNew, 0, &CHTMLWorkOrder::AddRecipients},
    {"DELRECIPIENT", Command::kNew, 1, &CHTMLWorkOrder::DeleteRecipient},
    {"ONCHANGESETCOUNT", Command::kNew, 4, &CHTMLWorkOrder::ChangeSetCount},
    {"ONCHANGEBIND", Command::kNew, 4, &CHTMLWorkOrder::ChangeBinding},
    {"ONCHANGESHIP", Command::kNew, 4, &CHTMLWorkOrder::ChangeDelivery},
    {"ONBROWSEDISTRIBUTIONFILE", Command::kNew, 0, &CHTMLWorkOrder::BrowseDistribution},
    {"ONBROWSETRANSMITTALFILE", Command::kNew, 0, &CHTMLWorkOrder::BrowseTransmittal},
    {"ONSELCHANGEDESTINATION", Command::kNew, 4, &CHTMLWorkOrder::SelectDestination},
    {"ONDELETEQDESTINATION", Command::kNew, 4, &CHTMLWorkOrder::RemoveQueueDestination},
};

// Runs at most one command. Unknown names, commands for another kind of task and events with too
// few arguments are ignored silently. Unlike the "event" prefix, the name has to match in case.
void CHTMLWorkOrder::OnEvent(const std::string& address) {
    std::vector<std::string> pieces = ParseFormEvent(address);
    if (pieces.empty()) return;
    // The accounting use takes precedence: a task with that mark is handled as such even if it was
    // also received.
    const int use = m_task.accounting ? Command::kAccounting : m_task.received ? Command::kReceived : Command::kNew;
    const std::string name = pieces.front();
    pieces.erase(pieces.begin());
    for (const Command& command : kCommands)
        if (name == command.name && (command.use & use) && pieces.size() >= command.arguments)
            return (this->*command.run)(pieces);
}

// Asks only if the page has set docDirty to "true"; an accounting form closes without a question.
void CHTMLWorkOrder::OnClose(const Arguments&) {
    if (m_task.accounting || Value("docDirty") != "true" ||
        AskOperator(kBoxYesNo | kBoxQuestion | kBoxDefault2, "Close the work order without saving what was entered?") ==
            kAnswerYes)
        Close({});
}

void CHTMLWorkOrder::OnSelectUser(const Arguments& arguments) {
    if (!m_services.users) return;
    const auto& users = m_services.users->GetUsers();
    const auto chosen = std::ranges::find_if(users, [&](const auto& user) { return user->UserId == arguments[1]; });
    if (chosen == users.end()) return;
    // Without an order there are no recipients or earlier offers to bring into line, so applying
    // the user is enough.
    if (!m_task.order) return ApplyUser(**chosen);
    // Has to be read before ApplyUser, as LastOfOrderer goes by the user in the form.
    // FollowOrderer needs both states to tell an untouched offer from an entry.
    const LastUsedValues before = LastOfOrderer();
    ApplyUser(**chosen);
    FollowOrderer(before);
    // Fetches the entries made in the table, which building it anew would otherwise overwrite with
    // older ones.
    TakeRows();
    if (OfferRecipient(**chosen)) BuildRecipientTable();
}

// ---- Recipients: row, index, value, text ---------------------------------------------------------------------------

void CHTMLWorkOrder::AddRecipients(const Arguments&) {
    if (!m_services.users || !m_services.contacts) return;
    m_services.users->LoadUsers();
    m_services.contacts->LoadContacts();
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs, QString::fromStdString(LoadResString(kSelectPeople)), this);
    auto* users = new CSelectUsersPage(*m_services.users, sheet);
    auto* contacts = new CContactsSelectionDlg(*m_services.contacts, sheet);
    auto* imported = new CAdvancedContactsPage(sheet);
    for (CDVPropertyPage* page : std::initializer_list<CDVPropertyPage*>{users, contacts, imported})
        sheet.AddPage(page);
    // Cancelling leaves the rows and the dirty mark as they were.
    if (sheet.exec() != QDialog::Accepted) return;
    TakeRows();
    // The selections point to contacts and users rather than holding them, and the imported ones
    // belong to their page. They are turned into rows here, while the sheet and its pages still
    // exist. Picked contacts come first, then imported ones, then users.
    for (const auto* page : {&contacts->Selection(), &imported->Selection()})
        for (const _tagContactInfo* contact : *page) m_rows.push_back(RecipientFromContact(*contact, *m_task.order));
    for (const _tagUserInfo* user : users->Selection()) m_rows.push_back(RecipientFromUser(*user, *m_task.order));
    MarkDirty();
    BuildRecipientTable();
}

// Finds the row by the first argument, counted from 0; null if the number is out of range, for
// instance when the table has become shorter. The pointer leads into m_rows, so adding or erasing
// rows can invalidate it.
_tagRowData* CHTMLWorkOrder::Row(const Arguments& arguments) {
    const int row = ToInt(arguments[0]);
    return row >= 0 && static_cast<size_t>(row) < m_rows.size() ? &m_rows[static_cast<size_t>(row)] : nullptr;
}

void CHTMLWorkOrder::DeleteRecipient(const Arguments& arguments) {
    const _tagRowData* row = Row(arguments);
    if (!row) return;
    TakeRows();
    m_rows.erase(m_rows.begin() + (row - m_rows.data()));
    MarkDirty();
    BuildRecipientTable();
}

/// With the Ctrl key the rows below get the same. Else the page alone knows what was chosen, until it is asked.
void CHTMLWorkOrder::CopyDown(const Arguments& arguments, const char* fields) {
    if (!Row(arguments) || !(QGuiApplication::queryKeyboardModifiers() & Qt::ControlModifier)) return;
    // Passes the index below the changed row and the number of rows: a change in row 2 of 5 calls
    // dv.copyDown('fldSets', 3, 5, ...) with the new value, the third argument of the event. Only
    // the page changes; m_rows learns of it at the next TakeRows.
    m_helper.Run(Format("dv.copyDown('%s', %d, %zu, ", fields, ToInt(arguments[0]) + 1, m_rows.size()) +
                 ToScript(QString::fromStdString(arguments[2])) + ")");
}

void CHTMLWorkOrder::ChangeSetCount(const Arguments& arguments) { CopyDown(arguments, "fldSets"); }
void CHTMLWorkOrder::ChangeBinding(const Arguments& arguments) { CopyDown(arguments, "fldBindList"); }
void CHTMLWorkOrder::ChangeDelivery(const Arguments& arguments) { CopyDown(arguments, "fldShipList"); }

// ---- Destinations: index, kind, key, text --------------------------------------------------------------------------

void CHTMLWorkOrder::SelectDestination(const Arguments& arguments) {
    // Browsing comes first, because it may select another entry, and the header should show the
    // one that is finally chosen.
    if (arguments[1] == kBrowse) BrowseForQueue();
    ShowShopOfDestination();
}

void CHTMLWorkOrder::ShowShopOfDestination() {
    const Destination chosen = ReadDestination();
    const bool isShop = chosen.kind == kWorkOrderToClientDestination;
    // Only a shop is kept with its index. Any other destination is recorded as the FTP kind with
    // -1. Both members are set before UpdateHeader so that it finds them current.
    m_last.SelType = isShop ? chosen.kind : int{kWorkOrderToFtpLocation};
    m_last.SelID = isShop ? chosen.index : -1;
    UpdateHeader();
}

void CHTMLWorkOrder::BrowseForQueue() {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog("Dravik Queue Files (*.dvq) |*.dvq;||", LoadResString(kBrowseQueue), this, files, {},
                             false, true)) {
        // The operator gave up, so the first entry is selected and the list doesn't stay on the
        // one that opens the dialog.
        m_helper.SetSelectedIndex(kDestinations, 0);
        return;
    }
    // A queue file that is already listed is only selected, not added twice.
    if (m_helper.SelectByText(kDestinations, files.front())) return;
    int count = 0;
    HtmlOption last;
    m_helper.GetOptionCount(kDestinations, count);
    m_helper.GetOptionAt(kDestinations, count - 1, last);
    // Values have the form "kind:number", and the new number is one above that of the last option:
    // after "3:7" it is 8. If the last value has no colon, npos + 1 is 0 and the whole value is
    // read as the number.
    const std::string value =
        Format("%d:%d", kWorkOrderToQueue, ToInt(last.value.substr(last.value.find(':') + 1)) + 1);
    m_helper.AddOption(kDestinations, value, files.front());
    m_helper.SelectByValue(kDestinations, value);
}

void CHTMLWorkOrder::RemoveQueueDestination(const Arguments& arguments) {
    // Other kinds of destination can't be removed; for them the event has no effect, not even a
    // question.
    if (ToInt(arguments[1]) != kWorkOrderToQueue) return;
    if (AskOperator(kBoxYesNo | kBoxQuestion | kBoxDefault2, LoadResString(kRemoveQueue)) != kAnswerYes) return;
    // The first entry is selected only if the removal worked, so that the list doesn't stand on an
    // entry that is gone.
    if (m_helper.RemoveOption(kDestinations, ToInt(arguments[0]))) m_helper.SetSelectedIndex(kDestinations, 0);
}

// ---- Files and the due date ----------------------------------------------------------------------------------------

void CHTMLWorkOrder::BrowseInto(const char* field, const char* title) {
    std::vector<std::string> files;
    // A cancelled dialog changes neither the field nor the dirty mark.
    if (!ShowOpenFilesDialog({}, title, this, files, {}, false, true)) return;
    m_helper.SetInputValue(field, files.front());
    MarkDirty();
}

// Relies on m_task.order being set; kCommands admits this command and the next for received orders
// only.
void CHTMLWorkOrder::OpenDistribution(const Arguments&) {
    OpenAttached(m_task.order->FormDistributionFile, *m_task.order);
}
void CHTMLWorkOrder::OpenTransmittal(const Arguments&) {
    OpenAttached(m_task.order->FormTransmittalFile, *m_task.order);
}

// Writes the format in which PickDueDate reads the field back, so the two must go on using the
// same one.
void CHTMLWorkOrder::ShowDueDate(const std::tm& time) {
    m_helper.SetInputValue("fldDueDate", FormatTime(time, WorkOrderTimeFormat()));
}

void CHTMLWorkOrder::PickDueDate(const Arguments&) {
    // The current time is the starting value for what is parsed from the field.
    std::tm time = LocalTimeNow();
    ParseTime(Value("fldDueDate"), WorkOrderTimeFormat(), time);
    CCalendarDisplayCtrl calendar(this);
    // A tm counts years from 1900 and months from 0, QDate from year 0 and month 1: March 2024 is
    // 124 and 2 in the tm. The sums are undone below.
    calendar.SetDate(QDate(time.tm_year + 1900, time.tm_mon + 1, time.tm_mday));
    if (calendar.exec() != QDialog::Accepted || !calendar.Date().isValid()) return;
    // Only the day is replaced, so the time of day stays: 5 March 17:00 with the 9th picked
    // becomes 9 March 17:00.
    time.tm_year = calendar.Date().year() - 1900;
    time.tm_mon = calendar.Date().month() - 1;
    time.tm_mday = calendar.Date().day();
    ShowDueDate(time);
    MarkDirty();
}

void CHTMLWorkOrder::SetDueToday(const Arguments&) {
    const std::tm now = LocalTimeNow();
    // Only the hour is compared, so 13:59 still gives today at 17:00. From 14:00 on the operator
    // is asked about tomorrow at 12:00, and without a yes the field keeps its value.
    if (now.tm_hour <= kLastHourForToday)
        ShowDueDate(At(now, 0, kEndOfWork));
    else if (AskOperator(kBoxYesNo | kBoxQuestion, LoadResString(kTomorrowNoon)) == kAnswerYes)
        ShowDueDate(At(now, 1, kNoon));
}

// The next calendar day at 17:00, whatever the time is now and whether or not it is a working day.
void CHTMLWorkOrder::SetDueTomorrow(const Arguments&) { ShowDueDate(At(LocalTimeNow(), 1, kEndOfWork)); }
