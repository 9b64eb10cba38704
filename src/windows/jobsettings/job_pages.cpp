/*
 * Builds pages of the job settings as Qt forms over one shared JobOptions. A constructor makes the
 * controls and ties them to the options, through helpers that take the member they serve or
 * through Bind with two functions, one that loads the control and one that stores it. AddJobPages
 * picks the pages from a table by their bits. General and Finishing also check their input in
 * OnKillActive and answer false while it can't be used.
 */
#include "windows/jobsettings/job_pages.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QSpinBox>

#include "core/operator.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "records/sheet_sizes.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/jobsettings/image_preview.h"

namespace {

// Holds for the arrows and for the check in CJobGeneralDlg::OnKillActive, which has to see larger
// numbers to report them.
constexpr int kMostCopies = 10000;

/// More can be typed, to be told then.
class CopiesEdit : public QSpinBox {
public:
    CopiesEdit() { setRange(0, 99999); }
    // Steps stop at the limit: ten up from 9995 gives 10000. From a typed 20000 a step in either
    // direction lands on 10000 as well.
    void stepBy(int steps) override { setValue(std::clamp(value() + steps, 0, kMostCopies)); }
};

// The address of a constructor can't be taken. This wraps each page class in a function of one
// common type, which kPages can store.
template <class Page>
CDVPropertyPage* Make(JobOptions& options, bool metric) {
    return new Page(options, metric);
}

struct PageKind {
    JobPages bit;
    CDVPropertyPage* (*make)(JobOptions&, bool metric);
    const char* icon;
};
// The pages are added in the order of these rows, whatever the order of the bits. A new page needs
// a row here besides its bit.
constexpr PageKind kPages[] = {
    {kPageGeneral, Make<CJobGeneralDlg>, "job-defaults"},   {kPageOrientation, Make<CJobOrientationDlg>, "rotate-right"},
    {kPageSizeMedia, Make<CJobSizeMediaDlg>, "paper-size"}, {kPageShifting, Make<CJobShiftingDlg>, "offset"},
    {kPageEdges, Make<CEdgeCorrectionDlg>, "margins"},      {kPageFinishing, Make<CJobFinishingDlg>, "fold"},
    {kPageAddress, Make<CAddressInfoDlg>, "contacts"},
};

// A standard sheet is found by its exact long name, and any other text is read as a size. If that
// gives no positive width and height, SetPaperSize keeps the sheet it had.
QSizeF InchesOfPaper(const QString& name) {
    for (const StandardSheetSize& sheet : StandardSheetSizeTable())
        if (name == sheet.longName) return {sheet.widthInches, sheet.heightInches};
    const std::string size = name.toStdString();
    return {double{GetSizeWidth(size)}, double{GetSizeHeight(size)}};
}

}  // namespace

// Bits without a row in kPages add nothing: 0x06 gives General and Orientation.
void AddJobPages(CPrefernecesSheet& sheet, unsigned pages, JobOptions& options, bool metric) {
    for (const PageKind& page : kPages)
        if (pages & page.bit) sheet.AddPage(page.make(options, metric), HouseIcon(page.icon));
}

// ---- General --------------------------------------------------------------------------------------------------------

CJobGeneralDlg::CJobGeneralDlg(JobOptions& options, bool metric) : OptionsPage("Job::General", options, metric) {
    auto* fields = new QFormLayout;
    // The sizes passed for the texts on this page are those of the record fields that
    // JobOptions::ToRecords later writes them to.
    fields->addRow("User", AddText(sizeof(_tagJobSettings::userName), &JobOptions::user));
    fields->addRow("Account", AddText(sizeof(_tagJobSettings::account), &JobOptions::account));
    fields->addRow("Job Name", AddText(sizeof(_tagJobSettings::jobName), &JobOptions::jobName));
    m_copies = new CopiesEdit;
    connect(m_copies, &QSpinBox::valueChanged, this, &CJobGeneralDlg::Changed);
    // The spin box is tied to the options by hand: one function loads it, the other stores it.
    Bind([this] { m_copies->setValue(m_options.copies); }, [this] { m_options.copies = m_copies->value(); });
    fields->addRow("No of File Copies", m_copies);
    fields->addRow("Project Name", AddText(sizeof(_tagJobSettings::projectName), &JobOptions::projectName));
    fields->addRow("Project Number", AddText(sizeof(_tagJobSettings::projectNumber), &JobOptions::projectNumber));
    // No match by beginnings here, or a zoom of "2" would pick "25".
    m_zoom = AddList({"25", "33", "35", "50", "100", "200", "300", "400"}, &JobOptions::zoom, false);
    fields->addRow("Zoom", m_zoom);
    QStringList papers;
    for (const StandardSheetSize& sheet : StandardSheetSizeTable()) papers << sheet.longName;
    m_paper = AddList(papers, &JobOptions::paperSize, true);  // the stored names are cut
    fields->addRow("Paper Size", m_paper);

    m_preview = new CImagePreview;
    // The preview reads both lists, so it has to load after them. It has nothing of its own to
    // store.
    Bind([this] { ShowPreview(); }, [] {});
    auto* all = new QHBoxLayout(this);
    all->addLayout(fields, 1);
    all->addWidget(m_preview, 1);
}

/// A text that isn't in the list is added to it.
QComboBox* CJobGeneralDlg::AddList(const QStringList& texts, std::string JobOptions::*option, bool prefix) {
    auto* list = new QComboBox;
    list->addItems(texts);
    // The signal activated comes from a choice by the operator, not from setCurrentIndex, so
    // loading the page doesn't report a change.
    connect(list, &QComboBox::activated, this, [this] {
        ShowPreview();
        Changed();
    });
    // Both functions run after AddList has returned, so they capture the list, option and prefix
    // by value.
    Bind([=, this] {
            const QString text = QString::fromStdString(m_options.*option);
            // Empty and "0" mean no choice and give -1. The match ignores case, but the list then
            // shows its own spelling, which InchesOfPaper needs for its exact comparison.
            int item = text.isEmpty() || text == "0" ? -1 : list->findText(text, Qt::MatchFixedString);
            // A paper name that was cut to the length of its field finds the first sheet that
            // begins with it. Storing then puts the full name into the options.
            if (item < 0 && prefix && !text.isEmpty()) item = list->findText(text, Qt::MatchStartsWith);
            if (item < 0 && !text.isEmpty() && text != "0") {
                // Keeps a text unknown to the list, such as a zoom of 75, from being lost when the
                // page is stored. Loading it again finds this entry instead of adding a second
                // one.
                list->addItem(text);
                item = list->count() - 1;
            }
            // With -1 the current text is empty, so a loaded "0" goes back to the options as an
            // empty text.
            list->setCurrentIndex(item);
        },
        [=, this] { m_options.*option = list->currentText().toStdString(); });
    return list;
}

// Called on loading and after each choice in either list. A size or zoom that isn't positive
// leaves that part of the preview as it was.
void CJobGeneralDlg::ShowPreview() {
    m_preview->SetPaperSize(InchesOfPaper(m_paper->currentText()));
    m_preview->SetScale(ToNumber(m_zoom->currentText().toStdString()));
}

// Answers false for more than kMostCopies and selects the number, so that the operator can type
// over it.
bool CJobGeneralDlg::OnKillActive() {
    if (m_copies->value() <= kMostCopies) return true;
    AskOperator(kBoxOk | kBoxWarning, Format("Enter an integer between 0 and %d.", kMostCopies));
    m_copies->setFocus();
    m_copies->selectAll();
    return false;
}

// ---- Orientation ----------------------------------------------------------------------------------------------------

CJobOrientationDlg::CJobOrientationDlg(JobOptions& options, bool metric)
    : OptionsPage("Job::Orientation", options, metric) {
    // The values are the degrees themselves and serve as button ids, so the preview can take
    // checkedId as its rotation.
    static constexpr Choice kRotations[] = {{"0°", 0}, {"90°", 90}, {"180°", 180}, {"270°", 270}};
    auto* rotation = new QGroupBox("Rotation");
    auto* choices = new QVBoxLayout(rotation);
    QButtonGroup* const angles = AddChoice(choices, kRotations, &JobOptions::rotation);
    QCheckBox* const mirror = AddFlag("Mirror", &JobOptions::mirror);
    auto* preview = new CImagePreview;
    const auto show = [=] {
        // No button is checked for a rotation outside the four, and checkedId is then -1. The
        // preview shows such a job unturned.
        preview->SetRotation(std::max(angles->checkedId(), 0));
        preview->SetMirrored(mirror->isChecked());
    };
    connect(angles, &QButtonGroup::idClicked, preview, show);
    connect(mirror, &QCheckBox::clicked, preview, show);
    // The clicked signals above come from the operator alone. Loading sets the buttons without
    // them, so the preview is also refreshed as a loading step.
    Bind(show, [] {});

    auto* controls = new QVBoxLayout;
    controls->addWidget(rotation);
    controls->addWidget(mirror);
    controls->addStretch();
    auto* all = new QHBoxLayout(this);
    all->addLayout(controls, 1);
    all->addWidget(preview, 1);
}

// ---- Size, media and zoom -------------------------------------------------------------------------------------------

CJobSizeMediaDlg::CJobSizeMediaDlg(JobOptions& options, bool metric)
    : OptionsPage("Job::Size Media Zoom", options, metric) {
    static constexpr Choice kMedia[] = {{"Bond", kJobMediaBond}, {"Vellum", kJobMediaVellum}, {"Film", kJobMediaFilm}};
    static constexpr Choice kCutting[] = {
        {"Standard Media Size", kJobCutStandard}, {"Synchro", kJobCutSynchro}, {"Custom", kJobCutCustom}};
    static constexpr Choice kPolicies[] = {
        {"Wait for Exact Size", kJobSizeExact}, {"Use Larger Size", kJobSizeLarger}, {"Use Any Size", kJobSizeAny}};
    static constexpr Choice kAdjustments[] = {
        {"Off", kJobZoomOff}, {"No Clip", kJobZoomNoClip}, {"To Fit", kJobZoomToFit}};

    auto* all = new QGridLayout(this);
    const auto group = [&](const char* title, int row, int column) {
        auto* box = new QGroupBox(title);
        all->addWidget(box, row, column);
        auto* inside = new QVBoxLayout(box);
        // Keeps the buttons together at the top when the box beside them in the row is taller.
        inside->setAlignment(Qt::AlignTop);
        return inside;
    };
    AddChoice(group("Media Type", 0, 0), kMedia, &JobOptions::media);
    QVBoxLayout* const cuts = group("Cutting", 0, 1);
    QButtonGroup* const cutting = AddChoice(cuts, kCutting, &JobOptions::cutting);
    InchEdit* const length = AddLength(&JobOptions::cutLength);
    length->setAccessibleName("Custom");
    // The length belongs to the custom cut, so it starts disabled and follows that button. It
    // listens to toggled, which also comes when loading checks the button, where clicked would
    // not.
    length->setEnabled(false);
    connect(cutting->button(kJobCutCustom), &QAbstractButton::toggled, length, &QWidget::setEnabled);
    cuts->addWidget(length);
    AddChoice(group("If Media Size Unavailable", 1, 0), kPolicies, &JobOptions::sizePolicy);
    AddChoice(group("Zoom Adjustment", 1, 1), kAdjustments, &JobOptions::zoomAdjustment);
    all->addWidget(AddFlag("Manual Feed", &JobOptions::manualFeed), 2, 0);
    // The empty row 3 takes the spare height, so the groups above don't stretch.
    all->setRowStretch(3, 1);
}

// ---- Edge correction ------------------------------------------------------------------------------------------------

CEdgeCorrectionDlg::CEdgeCorrectionDlg(JobOptions& options, bool metric)
    : OptionsPage("Job::EdgeCorrection", options, metric) {
    auto* all = new QVBoxLayout(this);
    // The members are passed as pointers, so the same code builds the box for the input strip and
    // the one for the output.
    const auto add = [&](const char* title, double JobOptions::*leading, double JobOptions::*trailing) {
        auto* box = new QGroupBox(title);
        auto* fields = new QFormLayout(box);
        fields->addRow("Leading Edge", AddLength(leading));
        fields->addRow("Trailing Edge", AddLength(trailing));
        all->addWidget(box);
    };
    add("Input file strip from", &JobOptions::stripLeading, &JobOptions::stripTrailing);
    add("Output file add to", &JobOptions::addLeading, &JobOptions::addTrailing);
    all->addStretch();
}

// ---- Finishing ------------------------------------------------------------------------------------------------------

CJobFinishingDlg::CJobFinishingDlg(JobOptions& options, bool metric) : OptionsPage("Job::Finishing", options, metric) {
    static constexpr Choice kFolding[] = {
        {"Off", kJobFoldOff}, {"On (As On Printer)", kJobFoldOn}, {"Custom", kJobFoldCustom}};
    static constexpr Choice kMethods[] = {
        {"Standard", kJobFoldStandard}, {"Ericcson", kJobFoldEricsson}, {"Afnor", kJobFoldAfnor}};
    auto* folding = new QGroupBox("Folding");
    m_folding = AddChoice(new QVBoxLayout(folding), kFolding, &JobOptions::folding);

    auto* finishing = new QGroupBox("Finishing");
    auto* punch = new QCheckBox("Punching");
    auto* reinforce = new QCheckBox("Reinforcing");
    auto* boxes = new QVBoxLayout(finishing);
    for (QCheckBox* box : {punch, reinforce}) {
        boxes->addWidget(box);
        connect(box, &QCheckBox::clicked, this, &CJobFinishingDlg::Changed);
    }
    boxes->addStretch();
    // The two boxes can be ticked independently, while the options hold one finishing.
    Bind([=, this] {
            punch->setChecked(m_options.finishing == JobOptions::kFinishPunch);
            reinforce->setChecked(m_options.finishing == JobOptions::kFinishReinforce);
        },
        [=, this] {
            // With both boxes ticked, Reinforcing is the one that is stored.
            m_options.finishing = reinforce->isChecked() ? JobOptions::kFinishReinforce
                                  : punch->isChecked()   ? JobOptions::kFinishPunch
                                                         : JobOptions::kFinishNone;
        });

    auto* binding = new QGroupBox("Binding");
    auto* hasEdge = new QCheckBox("Binding Edge");
    InchEdit* const edge = AddLength(&JobOptions::bindingEdge);
    edge->setAccessibleName("Binding Edge");
    auto* fields = new QFormLayout(binding);
    fields->addRow(hasEdge, edge);
    // Width and Length also serve as the measures of the custom folding, which OnKillActive asks
    // for.
    m_width = AddLength(&JobOptions::bindingWidth);
    m_length = AddLength(&JobOptions::bindingLength);
    fields->addRow("Width", m_width);
    fields->addRow("Length", m_length);
    // The length alone is stored: the box says whether there is one.
    connect(edge, &QDoubleSpinBox::valueChanged, hasEdge,
            [hasEdge](double length) { hasEdge->setChecked(length > 0); });
    // Reacts to the operator alone, so a tick that follows from the length doesn't come back here.
    // Unticking sets the length to 0; ticking just leads to the length, which still has to be
    // typed.
    connect(hasEdge, &QCheckBox::clicked, edge, [edge](bool on) {
        if (!on) return edge->setValue(0);
        edge->setFocus();
        edge->selectAll();
    });

    auto* method = new QGroupBox("Fold Method");
    auto* methods = new QVBoxLayout(method);
    AddChoice(methods, kMethods, &JobOptions::foldMethod);
    methods->addWidget(AddFlag("First Only", &JobOptions::firstFoldOnly));

    auto* all = new QGridLayout(this);
    all->addWidget(folding, 0, 0);
    all->addWidget(finishing, 0, 1);
    all->addWidget(method, 1, 0);
    all->addWidget(binding, 1, 1);
    // As on the media page, an empty last row takes the spare height.
    all->setRowStretch(2, 1);
}

// The checks of the base class come first. Custom folding then needs a width or a length above 0:
// a width of 0 with a length of 11 passes, both at 0 don't.
bool CJobFinishingDlg::OnKillActive() {
    if (!OptionsPage::OnKillActive()) return false;
    if (m_folding->checkedId() != kJobFoldCustom || m_width->value() > 0 || m_length->value() > 0) return true;
    AskOperator(kBoxOk | kBoxWarning, "Enter width and length of the custom folding.");
    m_width->setFocus();
    m_width->selectAll();
    return false;
}

// ---- Address --------------------------------------------------------------------------------------------------------

CAddressInfoDlg::CAddressInfoDlg(JobOptions& options, bool metric) : OptionsPage("Address::Address", options, metric) {
    using Address = _tagAddressInfo;
    // A pointer to a char array member has the array's length in its type, so fields of different
    // lengths wouldn't fit one column. A function returning a span gives every row the same type.
    struct Row {
        const char* caption;
        std::span<char> (*field)(Address&);
    };
    static constexpr Row kRows[] = {
        {"Company", [](Address& a) -> std::span<char> { return a.company; }},
        {"Contact Person", [](Address& a) -> std::span<char> { return a.contactName; }},
        {"Email", [](Address& a) -> std::span<char> { return a.email; }},
        {"Phone", [](Address& a) -> std::span<char> { return a.phone; }},
        {"Fax", [](Address& a) -> std::span<char> { return a.fax; }},
        {"Address1", [](Address& a) -> std::span<char> { return a.address1; }},
        {"Address2", [](Address& a) -> std::span<char> { return a.address2; }},
        {"City", [](Address& a) -> std::span<char> { return a.city; }},
        {"State", [](Address& a) -> std::span<char> { return a.state; }},
        {"Country", [](Address& a) -> std::span<char> { return a.country; }},
        {"Location Name", [](Address& a) -> std::span<char> { return a.locationName; }},
        {"Zip code", [](Address& a) -> std::span<char> { return a.zipCode; }},
        {"Notes", [](Address& a) -> std::span<char> { return a.notes; }},
    };
    auto* fields = new QFormLayout(this);
    for (const Row& row : kRows) {
        // Both functions refer to the row and may run after the constructor has ended. That works
        // because kRows is static; a local table would be gone by then.
        const auto get = [&row, this] { return ReadField(row.field(m_options.address)); };
        const auto set = [&row, this](const std::string& text) { WriteField(row.field(m_options.address), text); };
        // The address has no text members of its own in JobOptions: reading and writing go
        // straight to the fields of the record held there.
        fields->addRow(row.caption, AddText(row.field(m_options.address).size(), get, set));
    }
}
