/*
 * Builds the dialogs that add or edit a user or a contact from two tables of fields. AddFields
 * turns each table row into a line edit and notes which member it belongs to; on OK, TakeFields
 * copies the texts into the dialog's own record, which then goes to CUserData or CContactsData to
 * be stored. The dialog closes only when that succeeds, so after a failure the texts are still
 * there for another try.
 */
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "core/operator.h"
#include "core/strings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/page_area.h"
#include "windows/workorders/people_windows.h"

namespace {

constexpr int kTextSave = 32858, kTextAdd = 32859, kTextNewContact = 607, kTextEditContact = 608, kTextNewUser = 618,
              kTextEditUser = 619, kTextContactNotChanged = 628, kTextContactNotAdded = 629, kTextUserNotAdded = 639,
              kTextUserNotChanged = 704;

// The pointer to member ties a row of the form to its text in the record, so the same code serves
// users and contacts.
template <class Person>
struct Field {
    const char* label;
    std::string Person::* field;
    int missing = 0;  // what the operator is told when it is empty; 0: it may be
};

using Contact = _tagContactInfo;
// The order here is the order on the form and also the order in which missing texts are reported.
constexpr Field<Contact> kContactFields[] = {
    {"Company Name", &Contact::Company, 609},  {"First Name", &Contact::Name, 610},
    {"Last Name", &Contact::LastName, 611},    {"Title", &Contact::Title},
    {"Email Address", &Contact::Email, 612},   {"Phone Number", &Contact::Phone, 613},
    {"Fax Number", &Contact::Fax},             {"Address", &Contact::Address1, 614},
    {"Floor/Suite/etc", &Contact::Address2},   {"City", &Contact::City, 615},
    {"State", &Contact::State, 616},           {"Postal Code", &Contact::Zip, 617},
    {"Country", &Contact::Country},            {"Location Name", &Contact::LocationName},
    {"Notes", &Contact::Notes}};

// Login and password of older installations stay as they are: nobody enters them here.
using User = _tagUserInfo;
constexpr Field<User> kUserFields[] = {
    {"Company Name", &User::CompanyName, 609}, {"First Name", &User::UserName, 610},
    {"Last Name", &User::LastName, 611},       {"Title", &User::Title},
    {"Branch", &User::Branch},                 {"Email Address", &User::Email, 612},
    {"Phone Number", &User::Phone, 613},       {"Fax Number", &User::Fax},
    {"Address", &User::Address1, 614},         {"Floor/Suite etc", &User::Address2},
    {"City", &User::City, 615},                {"State", &User::State, 616},
    {"Postal Code", &User::PinCode, 617},      {"Country", &User::Country},
    {"Account Number", &User::AccountNum}};

// The returned entries hold plain pointers to the edits and own nothing; they are of use only
// while the dialog lives.
template <class Person, size_t N>
std::vector<PersonEntry<Person>> AddFields(QDialog& dialog, const Field<Person> (&fields)[N], const Person& person,
                                           int okText) {
    std::vector<PersonEntry<Person>> entries;
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    for (const auto& [label, field, missing] : fields) {
        auto* edit = new QLineEdit(QString::fromStdString(person.*field));
        edit->setMinimumWidth(300);
        // "Company Name" with 609 becomes "Company Name *"; "Title" with 0 stays as it is.
        form->addRow(QString(label) + (missing ? " *" : ""), edit);
        entries.push_back({edit, field, missing});
    }
    form->addRow(new QLabel("(* Required fields )"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText(ResText(okText));
    // accept is virtual, so OK runs the checks of the derived dialog and not just the closing.
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    auto* all = new QVBoxLayout(&dialog);
    all->addWidget(new PageArea(page), 1);
    all->addWidget(buttons);
    GiveMnemonics(dialog);
    FitToScreen(dialog);
    return entries;
}

// Counts on a dialog built by AddFields, whose page area is the scroll area looked up here.
void GoTo(QLineEdit& edit) {
    edit.setFocus();
    edit.window()->findChild<QScrollArea*>()->ensureWidgetVisible(&edit);  // on a small screen it may lie further down
}

/// False when a required text is missing; the operator has been told.
template <class Person>
bool TakeFields(const std::vector<PersonEntry<Person>>& entries, Person& person) {
    // Stops at the first gap, when the texts above it are already in person. The next OK starts
    // from the top again and overwrites them.
    for (const auto& [edit, field, missing] : entries) {
        if (missing && edit->text().isEmpty()) {
            AskOperator(kBoxOk | kBoxWarning, LoadResString(missing));
            GoTo(*edit);
            return false;
        }
        person.*field = edit->text().toStdString();
    }
    return true;
}

// Hands the result on, so that storing and its error text fit into one condition; success shows
// nothing.
bool Told(bool done, int failure) {
    if (!done) AskOperator(kBoxOk | kBoxError, LoadResString(failure));
    return done;
}

}  // namespace

// m_before can copy m_user because the header declares m_user first, and members are initialised
// in that order. Starting from a full copy also keeps what has no row in the form, such as UserId.
CAddUserDlg::CAddUserDlg(CUserData& users, const _tagUserInfo* edited, QWidget* parent)
    : QDialog(parent), m_users(users), m_adds(!edited), m_user(edited ? *edited : _tagUserInfo()), m_before(m_user) {
    setWindowTitle(ResText(m_adds ? kTextNewUser : kTextEditUser));
    m_entries = AddFields(*this, kUserFields, m_user, m_adds ? kTextAdd : kTextSave);
}

void CAddUserDlg::accept() {
    if (!TakeFields(m_entries, m_user)) return;
    // m_before keeps the record as it was when the dialog opened, however many attempts fail,
    // while m_user takes the new texts each time.
    if (m_adds ? Told(m_users.AddUser(m_user), kTextUserNotAdded)
               : Told(m_users.ModifyUser(m_user, &m_before), kTextUserNotChanged))
        QDialog::accept();
}

CAddContactDlg::CAddContactDlg(CContactsData& contacts, const _tagContactInfo* edited, QWidget* parent)
    : QDialog(parent),
      m_contacts(contacts),
      m_adds(!edited),
      m_contact(edited ? *edited : _tagContactInfo()),
      m_before(m_contact) {
    setWindowTitle(ResText(m_adds ? kTextNewContact : kTextEditContact));
    m_entries = AddFields(*this, kContactFields, m_contact, m_adds ? kTextAdd : kTextSave);
}

void CAddContactDlg::accept() {
    if (!TakeFields(m_entries, m_contact)) return;
    // Empty notes are stored as one blank. This has to follow TakeFields, which would overwrite it
    // with the empty text of the row.
    if (m_contact.Notes.empty()) m_contact.Notes.assign(1, ' ');
    if (m_adds ? Told(m_contacts.AddContact(m_contact), kTextContactNotAdded)
               : Told(m_contacts.ModifyContact(m_contact, &m_before), kTextContactNotChanged))
        QDialog::accept();
}
