/*
 * Shows one job's settings and files and writes the operator's corrections back to the ticket.
 * DetailsGroup fills the fields and remembers what they showed; Finish calls Store, which compares
 * them with that, hands the differences to ChangeJobSettings and lets the dialog close only when
 * this succeeded. An entry's index in m_entries is also its index in kFields, so both must be
 * filled in the same order. A path that doesn't end in pjt or pjs gives a read-only dialog that
 * can still print and submit.
 */
#include "windows/monitor/acknowledge_dialog.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <span>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "jobs/job_ticket.h"
#include "jobs/size_texts.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "records/project_number.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_icons.h"
#include "windows/controls/page_area.h"
#include "workorders/job_summary.h"

namespace {

constexpr int kTextSaved = 162, kTextNotSaved = 306;
// Fits the int16_t in which the number of sets is stored.
constexpr int kMostSets = 999;

using Settings = _tagJobSettings;

// One row serves both ways: `of` gives the characters inside the settings, for reading into the
// dialog and for writing back. Store checks lengths against `size`, so it has to agree with the
// array behind `of`; 56 allows 55 characters and the zero.
struct Field {
    const char* label;
    std::span<char> (*of)(Settings&);
    size_t size;  // with the closing zero
    bool needsText;
};
// Notes must stay last, because DetailsGroup makes line edits of all rows before it and adds the
// notes separately.
constexpr Field kFields[] = {
    {"Job Name", [](Settings& s) -> std::span<char> { return s.jobName; }, 56, true},
    {"Job Number", [](Settings& s) -> std::span<char> { return s.jobNumber; }, 56, true},
    {"Account Name", [](Settings& s) -> std::span<char> { return s.account; }, 100, false},
    {"UserName", [](Settings& s) -> std::span<char> { return s.userName; }, 100, false},
    {"Project#", [](Settings& s) -> std::span<char> { return s.projectNumber; }, 50, false},
    {"Job Due Date", [](Settings& s) -> std::span<char> { return s.dueDate; }, 25, false},
    {"Notes", [](Settings& s) -> std::span<char> { return s.notes; }, 1024, false},
};
// Positions in the table above, to be changed along with its order.
constexpr size_t kAccount = 2, kProject = 4, kNotes = std::size(kFields) - 1;

std::string FileOr(const std::string& path, const char* none) {
    return path.empty() ? none : GetFilePart(path, FilePart::Name);
}

// The title is the number of a text resource and the width is the least one in pixels. `units`
// matters only to columns that show sizes or offsets.
struct Column {
    int title, width;
    std::string (*text)(const _tagJobFileInfo& file, int units);
};
constexpr Column kColumns[] = {
    {650, 190, [](const _tagJobFileInfo& f, int) { return ReadField(f.name); }},
    {862, 55, [](const _tagJobFileInfo& f, int) { return std::to_string(f.copies); }},
    {865, 120, [](const _tagJobFileInfo& f, int units) { return FormatSizeText(ReadField(f.drawingSize), units); }},
    {867, 60,
     [](const _tagJobFileInfo& f, int) { return Format("%.2f", double{GetZoomPercent(f.zoom, f.zoomFraction)}); }},
    {868, 120, [](const _tagJobFileInfo& f, int units) { return FormatSizeText(ReadField(f.paperSize), units); }},
    {968, 90,
     [](const _tagJobFileInfo& f, int units) {
         return f.placement == kJobPlaceByOffset ? FormatSizeInUnits(f.shiftX, f.shiftY, units)
                                                 : GetAlignmentName(f.placement);
     }},
    {651, 65, [](const _tagJobFileInfo& f, int) { return std::to_string(DecodeRotationCode(f.rotation)); }},
    {863, 80, [](const _tagJobFileInfo& f, int) { return std::string(GetMediaName(f.media)); }},
    {123, 120, [](const _tagJobFileInfo& f, int) { return FileOr(ReadField(f.penSet), "NONE"); }},
};

// The casts are unchecked, so an entry must pair its widget with the reader for that class, as
// DetailsGroup does.
QString LineText(const QWidget& field) { return static_cast<const QLineEdit&>(field).text(); }
QString NotesText(const QWidget& field) { return static_cast<const QPlainTextEdit&>(field).toPlainText(); }

}  // namespace

// Keeps a reference to `file`, which therefore has to outlive the dialog. The details must be
// built before the focus is set, since that uses the first entry.
CJobAcknowldgeDlg::CJobAcknowldgeDlg(const std::string& path, CJobDef job, const ShownFile& file, QWidget* parent)
    : QDialog(parent), m_path(path), m_job(std::move(job)), m_file(file),
      m_isTicket(SameNoCase(GetFilePart(path, FilePart::Extension), "pjt") ||
                 SameNoCase(GetFilePart(path, FilePart::Extension), "pjs")) {
    setWindowTitle(QString::fromStdString(path));
    auto* all = new QVBoxLayout(this);
    all->addWidget(new PageArea(DetailsGroup()));
    QWidget* const files = FileTable();
    all->addWidget(FieldLabel("Job Files", files));
    all->addWidget(files, 1);

    auto* buttons = new QDialogButtonBox;
    const auto add = [&](const char* text, QDialogButtonBox::ButtonRole role, bool enabled, auto run) {
        QPushButton* const button = buttons->addButton(text, role);
        button->setAutoDefault(false);  // Enter in a field decides nothing
        button->setEnabled(enabled);
        // The check is made at the click, not when the dialog opens. When it fails, the action is
        // not run and the dialog is rejected, with the answer still Cancelled because only Finish
        // sets it.
        connect(button, &QPushButton::clicked, this, [this, run] { m_file.IsSame() ? run() : reject(); });
    };
    // Prints from the job as it was handed over, without what has been typed since.
    add("Print WorkOrder", QDialogButtonBox::ActionRole, true,
        [this] { PrintWorkOrderSummary(*m_job.settings, m_job.files, false); });
    add("Save", QDialogButtonBox::ActionRole, m_isTicket, [this] { Finish(JobAnswer::Saved); });
    add("Hold Job", QDialogButtonBox::ActionRole, m_isTicket, [this] { Finish(JobAnswer::Held); });
    // Also open to jobs that aren't tickets: their fields are read-only, so Store finds no change
    // and returns true without writing.
    add("Submit Job", QDialogButtonBox::ActionRole, true, [this] { Finish(JobAnswer::Submit); });
    connect(buttons->addButton("Cancel", QDialogButtonBox::RejectRole), &QPushButton::clicked, this, &QDialog::reject);
    all->addWidget(buttons);
    GiveMnemonics(*this);
    m_entries[0].field->setFocus();
    FitToScreen(*this, {960, 0});
}

QWidget* CJobAcknowldgeDlg::DetailsGroup() {
    auto* group = new QGroupBox("Job Details");
    auto* grid = new QGridLayout(group);
    grid->setHorizontalSpacing(12);
    int cell = 0;
    const auto place = [&](QLabel* label, QWidget* field) {
        // Two pairs of label and field share a row of four columns. Cell 5, for example, gets row
        // 2, with its label in column 2 and its field in column 3.
        const int row = cell / 2, column = cell % 2 * 2;
        grid->addWidget(label, row, column);
        grid->addWidget(field, row, column + 1);
        ++cell;
    };
    // A copy, because `of` needs settings that can be changed and m_job is const.
    Settings settings = *m_job.settings;
    for (const Field& field : std::span(kFields).first(kNotes)) {
        auto* edit = new QLineEdit(QString::fromStdString(ReadField(field.of(settings))));
        edit->setCursorPosition(0);
        edit->setReadOnly(!m_isTicket);
        m_entries.push_back({edit, LineText, edit->text()});
        place(FieldLabel(field.label, edit), edit);
    }
    m_sets = new QSpinBox;
    m_sets->setRange(1, kMostSets);
    m_sets->setValue(settings.copies);
    m_sets->setReadOnly(!m_isTicket);
    // Read back from the box, which limits the value to its range. A job with 0 copies shows 1,
    // and that must not pass for a change by the operator.
    m_shownSets = m_sets->value();
    place(FieldLabel("Sets", m_sets), m_sets);
    const auto show = [&](const char* label, const std::string& text) {
        auto* value = new QLabel(QString::fromStdString(text));
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        place(new QLabel(label), value);
    };
    show("Status", GetJobStatusName(settings.status));
    show("#Printed", std::to_string(settings.printedCount));
    show("Last Printed", ReadField(settings.printedDate));
    show("Created", ReadField(settings.submitDate));

    auto* notes = new QPlainTextEdit(QString::fromStdString(ReadField(settings.notes)));
    notes->setTabChangesFocus(true);
    notes->setReadOnly(!m_isTicket);
    notes->setMaximumHeight(5 * notes->fontMetrics().lineSpacing());
    // What the widget returns is remembered, not the stored text: it gives line breaks as "\n"
    // where the ticket may have "\r\n", and comparing with the ticket would make untouched notes
    // look edited.
    m_entries.push_back({notes, NotesText, notes->toPlainText()});
    // Eleven cells are placed by now and fill rows 0 to 5, so the notes start at row 6 and span
    // the three columns beside their label.
    const int row = grid->rowCount();
    grid->addWidget(FieldLabel(kFields[kNotes].label, notes), row, 0, Qt::AlignTop);
    grid->addWidget(notes, row, 1, 1, 3);
    return group;
}

QWidget* CJobAcknowldgeDlg::FileTable() {
    auto* list = new QTreeWidget;
    QStringList titles;
    for (const Column& column : kColumns) titles << ResText(column.title);
    list->setHeaderLabels(titles);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setMinimumSize(760, 160);
    const int units = CSettingsManager().GetUnits();
    QList<QTreeWidgetItem*> rows;
    for (const auto& file : m_job.files) {
        auto* row = new QTreeWidgetItem;
        // Neither set of flags lets the user tick a row, so the check mark only displays whether
        // the file is enabled. Rows of disabled files can't be selected either.
        row->setFlags(file->record->enabled ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::NoItemFlags);
        row->setCheckState(0, file->record->enabled ? Qt::Checked : Qt::Unchecked);
        row->setIcon(0, FileTypeIcon(file->record->fileType));
        int column = 0;
        for (const Column& each : kColumns)
            row->setText(column++, QString::fromStdString(each.text(*file->record, units)));
        rows << row;
    }
    list->addTopLevelItems(rows);
    // Widens a column whose title needs more room than the table gives it.
    for (int i = 0; i < titles.size(); ++i)
        list->setColumnWidth(i, std::max(kColumns[i].width, list->header()->sectionSizeHint(i)));
    return list;
}

// Works in two passes: all fields are read and checked first, then the ticket is changed in one
// call. A text that is too long therefore leaves the ticket untouched, even when fields before it
// were fine.
bool CJobAcknowldgeDlg::Store(bool hold) {
    struct Change {
        const Field* field;
        std::string text;
    };
    std::vector<Change> changes;
    for (size_t i = 0; i < m_entries.size(); ++i) {
        const Entry& entry = m_entries[i];
        const QString text = entry.text(*entry.field);
        // An emptied job name or job number is passed over without a message, and the ticket keeps
        // its old value.
        if (text == entry.shown || (text.isEmpty() && kFields[i].needsText)) continue;
        // Line breaks as older stations know them.
        changes.push_back({&kFields[i], QString(text).replace('\n', "\r\n").toStdString()});
        // Measured in the form in which it is stored and after the line breaks have grown to two
        // characters. With `>=` one place remains for the closing zero, so Notes takes up to 1023.
        if (ToStored(changes.back().text).size() >= kFields[i].size)
            return Refuse(entry.field, Format("%s: at most %zu characters.", kFields[i].label, kFields[i].size - 1));
    }
    const bool newSets = m_sets->value() != m_shownSets;
    // Holding always writes, since the status has to change even when no field did.
    if (changes.empty() && !newSets && !hold) return true;
    const Status stored = ChangeJobSettings(m_path, [&](Settings& settings) {
        for (const Change& change : changes) {
            // Must be asked before the next write replaces the project number, as the answer is
            // about the settings as they were.
            if (change.field == &kFields[kProject] && IsProjectNamedByNumber(settings))
                WriteField(settings.projectName, change.text);
            WriteField(change.field->of(settings), change.text);
            if (change.field == &kFields[kAccount]) WriteField(settings.accountShort, change.text);  // the shorter copy
        }
        if (newSets) settings.copies = static_cast<int16_t>(m_sets->value());
        if (hold) settings.status = kJobHold;
    });
    if (!stored) AskOperator(kBoxOk | kBoxError, LoadResString(kTextNotSaved) + "\n" + stored.Failure().text);
    return bool(stored);
}

// When Store fails the dialog stays open with the typed texts, so the operator can correct them or
// cancel. The answer is set before accept(), ready for the caller once the dialog closes.
void CJobAcknowldgeDlg::Finish(JobAnswer answer) {
    if (!Store(answer == JobAnswer::Held)) return;
    if (answer == JobAnswer::Saved) AskOperator(kBoxOk | kBoxInformation, LoadResString(kTextSaved));
    m_answer = answer;
    accept();
}
