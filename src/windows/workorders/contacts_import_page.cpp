/*
 * Lets the operator choose a contacts file, reads it on another thread and lists the contacts for
 * ticking. Browse and Restore fill in the form, and Load checks it and starts the reader. The
 * result comes back to the UI thread, where TakeOver replaces list and contacts together. The list
 * and m_selection refer to contacts that m_contacts owns, so the three have to change in step.
 * ApplyPage collects the ticked contacts and stores the form's state, which Restore reads when the
 * page is next set up.
 */
#include "windows/workorders/contacts_import_page.h"

#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/workorders/people_list.h"
#include "workorders/contacts_file.h"

namespace {

// Labels and patterns alternate between bars, and a double bar ends the text.
constexpr char kFilter[] =
    "All text files (*.csv, *.xls;) |*.csv;*.xls;| CSV (*.csv)|*.csv;| XLS (*.xls)|*.xls;| All Files (*.*)|*.*||";
constexpr int kTextChooseFile = 746, kTextInvalidFile = 747, kTextSelectFormat = 748, kTextSelectType = 749,
              kTextNoAccess = 750, kTextNotLoaded = 751, kTextSelectContacts = 630, kTextContactsHint = 631;

/// -1: nothing is chosen.
int Chosen(const QComboBox* list) { return list->currentIndex() < 0 ? -1 : list->currentData().toInt(); }

constexpr PeopleFields<_tagContactInfo> kFileRow = {kContactRow.firstName, nullptr, kContactRow.others};

}  // namespace

CAdvancedContactsPage::CAdvancedContactsPage(CDVTPropertySheet& sheet)
    : CDVPropertyPage("Advanced Contacts"), m_sheet(sheet) {
    auto* file = new QGroupBox("Load contacts from txt files");
    auto* form = new QFormLayout(file);
    m_path = new QLineEdit;
    auto* browse = BrowseButton(ResText(kTextChooseFile));
    auto* pathRow = new QHBoxLayout;
    pathRow->addWidget(m_path, 1);
    pathRow->addWidget(browse);
    form->addRow(FieldLabel("Path to contacts file", m_path), pathRow);

    m_type = new QComboBox;
    m_type->addItem("CSV", int{CFileDataReader::kCsv});
    m_type->addItem("Excel", int{CFileDataReader::kExcel});
    m_template = new QComboBox;
    m_template->addItem("Dravik Standard", CFileDataReader::kStandardTemplate);
    // Both lists start without a choice, so Chosen gives -1 and Load asks for one instead of
    // taking the first entry.
    for (QComboBox* list : {m_type, m_template}) {
        list->setCurrentIndex(-1);
        list->setMinimumWidth(150);
        list->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    }
    m_headers = new QRadioButton("Yes");
    m_noHeaders = new QRadioButton("No");
    m_headers->setChecked(true);
    auto* headers = new QHBoxLayout;
    headers->addWidget(m_headers);
    headers->addWidget(m_noHeaders);
    headers->addStretch();
    auto* load = new QPushButton("Load Contacts");
    // In a dialog Qt makes push buttons auto-default, so Enter could press this one; that is
    // switched off here.
    load->setAutoDefault(false);
    auto* templateRow = new QHBoxLayout;
    templateRow->addWidget(m_template);
    templateRow->addStretch();
    templateRow->addWidget(load);
    form->addRow(FieldLabel("Input File Type", m_type), m_type);
    form->addRow("Column Headers", headers);
    form->addRow(FieldLabel("Template Type", m_template), templateRow);

    auto* group = new QGroupBox("Contacts List");
    m_list = new PeopleList(kPickColumns, true);
    (new QVBoxLayout(group))->addWidget(m_list);
    auto* all = new QVBoxLayout(this);
    all->addWidget(file);
    all->addWidget(group, 1);

    connect(browse, &QPushButton::clicked, this, [this] { Browse(); });
    connect(load, &QPushButton::clicked, this, [this] { Load(); });
}

void CAdvancedContactsPage::OnInitDialog() { Restore(); }
void CAdvancedContactsPage::OnSetActive() { ShowPeopleHeader(m_sheet, kTextSelectContacts, kTextContactsHint); }

void CAdvancedContactsPage::Restore() {
    // "path|headers|type|template"; the path may hold the bar too.
    const QString last = QString::fromStdString(CSettingsManager().GetAdvancedContactsLastPath());
    const QStringList pieces = last.split('|', Qt::SkipEmptyParts);
    // Empty pieces are skipped, so a state stored without a path, such as "|1|-1|-1", counts only
    // three pieces. The page then stays blank and Load isn't called, which would warn about the
    // missing path.
    if (pieces.size() < 4) return;
    // The fields are counted from the end because of bars in the path: "a|b.csv|1|0|0" has five
    // sections, and 0 to -4 takes the first two, "a|b.csv".
    m_path->setText(last.section('|', 0, -4));
    (last.section('|', -3, -3) == "1" ? m_headers : m_noHeaders)->setChecked(true);
    // A stored number that no entry carries, -1 included, makes findData return -1 and leaves the
    // list without a choice.
    m_type->setCurrentIndex(m_type->findData(last.section('|', -2, -2).toInt()));
    m_template->setCurrentIndex(m_template->findData(last.section('|', -1).toInt()));
    Load();
}

void CAdvancedContactsPage::Browse() {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog(kFilter, LoadResString(kTextChooseFile), this, files, {}, false, true) || files.empty())
        return;
    const std::string extension = GetFilePart(files[0], FilePart::Extension);
    m_path->setText(QString::fromStdString(files[0]));
    // Any other extension clears the type, so a choice left from an earlier file isn't applied to
    // this one; Load then asks for it.
    m_type->setCurrentIndex(SameNoCase(extension, "XLS")   ? m_type->findData(int{CFileDataReader::kExcel})
                            : SameNoCase(extension, "CSV") ? m_type->findData(int{CFileDataReader::kCsv})
                                                           : -1);
    m_template->setCurrentIndex(m_template->findData(CFileDataReader::kStandardTemplate));
}

void CAdvancedContactsPage::Load() {
    const std::string path = ToNativePath(m_path->text().toStdString());
    // Only the first gap is reported, in the order path, template, type; 0 means that nothing is
    // missing.
    const int missing = path.empty()             ? kTextInvalidFile
                        : Chosen(m_template) < 0 ? kTextSelectFormat
                        : Chosen(m_type) < 0     ? kTextSelectType
                                                 : 0;
    if (missing) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(missing));
        return;
    }
    // Empties the list and the selection before the new file is read. It has to come before the
    // busy cursor is set, as TakeOver also resets the cursor.
    TakeOver({}, {});
    m_list->setCursor(Qt::BusyCursor);
    // The worker gets copies of all inputs and doesn't touch the widgets. The page may be closed
    // meanwhile, hence the QPointer, which is looked at only back on the UI thread.
    BusyWork::Start([page = QPointer(this), number = ++m_load, path, type = Chosen(m_type), layout = Chosen(m_template),
                     headers = m_headers->isChecked()] {
        // Shared, so that the closure posted below can be copied although the contacts are held by
        // unique_ptr.
        auto contacts = std::make_shared<Contacts>();
        std::string failure;
        if (!IsReadableFile(path)) {
            failure = LoadResString(kTextNoAccess);
        } else if (CFileDataReader reader(path, type, layout, headers); !reader.Load(*contacts)) {
            failure = LoadResString(kTextNotLoaded) + " =" + reader.GetStringMember();
        }
        PostToUi([page, number, contacts, failure] {
            // If a second load starts while the first is still reading, m_load is 2 and the result
            // numbered 1 is dropped, its failure message too. The cursor stays busy until the
            // second one arrives.
            if (page && page->m_load == number) page->TakeOver(std::move(*contacts), failure);
        });
    });
}

// Shows whatever contacts are handed over, also along with a failure, and reports the failure
// last. The selection goes first because its pointers lead into the contacts that are about to be
// freed.
void CAdvancedContactsPage::TakeOver(Contacts contacts, const std::string& failure) {
    m_selection.clear();
    m_list->Show(contacts, kFileRow);  // the rows let go of the former contacts first
    // The move hands over the unique_ptrs but leaves the contacts where they are in memory, so
    // addresses taken from them a line earlier stay valid.
    m_contacts = std::move(contacts);
    m_list->unsetCursor();
    if (!failure.empty()) AskOperator(kBoxOk | kBoxError, failure);
}

bool CAdvancedContactsPage::ApplyPage() {
    // These pointers hold until the next TakeOver, so the caller has to use them while the page
    // lives and before another load.
    m_selection = m_list->Ticked<_tagContactInfo>();
    const std::string state = m_path->text().toStdString() +
                              Format("|%d|%d|%d", m_headers->isChecked() ? 1 : 0, Chosen(m_type), Chosen(m_template));
    // Failing to remember the path is only logged; the ticked contacts are still good and the
    // sheet may close.
    if (!CSettingsManager().SetAdvancedContactsLastPath(state))
        TraceLog("The path of the contacts file was not stored");
    return true;
}
