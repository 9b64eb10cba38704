// Shows the programs' controls and dialogs. "gallery FOLDER" saves a picture of each dialog and page instead,
// and prints what is cut, has a letter twice or leaves the screen.
#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QMainWindow>
#include <QMenuBar>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolBar>
#include <algorithm>
#include <cstdio>
#include <functional>
#include <map>
#include <span>

#include "core/settings.h"
#include "gallery_windows.h"
#include "platform/application.h"
#include "windows/controls/combo_box.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/controls/ftp_locations_dialog.h"
#include "windows/controls/house_style.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/operator_windows.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/controls/progress_bar_dialog.h"
#include "windows/controls/progress_dialog.h"
#include "windows/controls/property_items.h"
#include "windows/controls/property_sheet.h"
#include "windows/controls/report_list.h"
#include "windows/controls/sheet_sizes_dialog.h"
#include "windows/controls/small_controls.h"
#include "windows/controls/small_dialogs.h"
#include "windows/controls/status_bar.h"
#include "windows/controls/timed_message_box.h"

namespace {
// Each icon's name is also its caption. The items add themselves to the list that they get as
// parent, and it owns them.
QWidget* IconsPage() {
    auto* list = new QListWidget;
    list->setViewMode(QListView::IconMode);
    list->setIconSize({32, 32});
    list->setGridSize({104, 64});
    list->setResizeMode(QListView::Adjust);
    list->setMovement(QListView::Static);
    for (const QString& name : HouseIconNames()) new QListWidgetItem(HouseIcon(name), name, list);
    return list;
}

// Fills the list with 5000 rows whose values are computed from the row number, so every run shows
// the same ones.
QWidget* ReportPage() {
    auto* list = new CReportCtrl;
    list->SetColumnHeader("Job,220;Status,90;Copies,60,2;Done,60,2;Due,140;Printer,160");
    list->SetImageList({HouseIcon("job"), HouseIcon("pdf"), HouseIcon("work-order")});
    const QStringList states{"Printed", "Pending", "Printing", "On-Hold", "Error"};
    // Goes with the states by position, as i % 5 picks from both. Row 1 is "Pending" and gets the
    // invalid QColor that {} makes, so a new state needs an entry here too.
    const QColor colours[] = {QColor("#2b8a57"), {}, QColor("#1f6fb2"), QColor("#a86b00"), QColor("#c23b2e")};
    list->SetCheckBoxes(true);
    for (int i = 0; i < 5000; ++i) {
        // The numbers are out of order but don't repeat, since 7 and 5000 have no common factor:
        // row 1 is A-107, row 714 is A-5098 and row 715 is A-105. The later calls use the row that
        // the list returns, not i.
        const int row = list->InsertItemWithImage(i, QString("A-%1 ground floor plan").arg(100 + i * 7 % 5000), i % 3);
        list->SetCellText(row, 1, states[i % 5]);
        list->SetItemTextColor(row, 1, colours[i % 5], false);
        // i % 5 == 4 picks the rows whose state is "Error".
        if (i % 5 == 4) list->SetItemBkColor(row, -1, QColor("#fbeae8"), false);
        // Gives 1 to 40 copies: row 4 has 1 + 52 % 40 = 13.
        list->SetCellText(row, 2, QString::number(1 + i * 13 % 40));
        // Runs from 0 to 99.9 in tenths: for row 28, 1036 % 1000 = 36, which shows as 3.6%.
        list->SetCellText(row, 3, QString::number(i * 37 % 1000 / 10.0) + "%");
        // Month and day are padded to two digits, so row 0 gives 01/01/26. The day stops at 28,
        // which every month has.
        list->SetCellText(
            row, 4, QString("%1/%2/26 05:30 PM").arg(1 + i % 12, 2, 10, QChar('0')).arg(1 + i % 28, 2, 10, QChar('0')));
        list->SetCellText(row, 5, i % 2 ? "Wide format 36\"" : "Colour plotter");
    }
    list->SetItemStates(2, kRowSelected | kRowFocused);
    list->SetItemStates(3, kRowChecked);
    return list;
}

// Shows each kind of item in the grid. AddItem takes over the item and returns a pointer to it,
// which is how the items are set up after they were added.
QWidget* PropertyPage() {
    auto* grid = new PropertyGrid;
    // Adds a plain text item; the captions and values that need an editor of their own are added
    // directly below.
    const auto text = [&](int category, const char* caption, const char* value, bool readOnly = false) {
        grid->AddItem(category, std::make_unique<PropertyItem>(caption, value))->SetReadOnly(readOnly);
    };
    const int job = grid->AddCategory("Job Settings");
    text(job, "User", "mwinter");
    text(job, "Job Name", "Harbour extension, lot 3");
    grid->AddItem(job, std::make_unique<CCustomItemDateTime>("Due Date", "12/24/26 05:30 PM"));
    text(job, "Files#", "14", true);
    const int file = grid->AddCategory("File Settings");
    auto* rename = grid->AddItem(file, std::make_unique<CCustomItemUpperCase>("Rename File as", "A-101.plt"));
    text(file, "Path", "/projects/harbour/plots", true);
    text(file, "Format", "HPGL2", true);
    grid->AddItem(file, std::make_unique<PropertyItemList>("Type", QStringList{"Large BW", "Small BW", "Large Color"},
                                                           "Large BW"));
    grid->AddItem(file, std::make_unique<PropertyItemList>("Cutting", QStringList{"Standard", "Synchro", "Custom"},
                                                           "Synchro", true));
    grid->AddItem(file, std::make_unique<PropertyItemBool>("Mirror", false));
    auto* pen = grid->AddItem(file, std::make_unique<CCustomItemFileBox>("Pen File", true, true));
    pen->SetValue("/projects/pens/standard.ppn");
    pen->SetDescription("Pen file: how the 256 pens of the drawing are printed.");
    const int strip = grid->AddCategory("Input Strip", false);
    text(strip, "Leading Edge(mm)", "0.00");
    grid->ShowDescription(true);
    grid->SelectItem(rename);
    // The editor is opened only once the event loop runs, when the page has its place in the
    // window. Because the grid is the timer's context, the call is dropped if the grid is gone by
    // then.
    QTimer::singleShot(0, grid, [grid, pen] { grid->EditItem(pen); });
    return grid;
}

// Puts the smaller controls into one form, one row for each state or mode, so that the variants
// can be compared side by side.
QWidget* ControlsPage() {
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    for (const bool boxes : {false, true}) {
        auto* combo = new CComboBoxBold;
        combo->SetCheckBoxMode(boxes);
        combo->addItems({"Wide format 36\"", "Colour plotter", "Scanner station"});
        for (int i = 0; i < 3; ++i) combo->SetItemIcon(i, HouseIcon(i == 2 ? "scan" : "printer"));
        combo->SetItemChecked(0, true);
        form->addRow(boxes ? "Printers to &try" : "&Printer", combo);
    }
    // State 0 skips SetRollInfo and so shows the control as it is when nothing was ever set.
    for (int status = 0; status < 4; ++status) {
        auto* roll = new CRollInfoCtrl;
        if (status > 0) roll->SetRollInfo(QString("Roll %1").arg(status), "Bond 914 mm", status, 36, 2);
        form->addRow(QString("Roll, state %1").arg(status), roll);
    }
    for (const int mode : {0, 4}) {
        auto* image = new CDVStaticImageCtrl;
        image->picture = HouseIcon("image").pixmap(32, 32);
        image->stretch = mode;
        image->borderWidth = 1;
        image->borderColor = Qt::gray;
        image->setMinimumHeight(56);
        form->addRow(QString("Picture, mode %1").arg(mode), image);
    }
    auto* task = new CTaskPanelDlg;
    // This widget only lends its palette to the task panel. The page owns it, so it lives as long
    // as the panel, and it stays hidden because it has no place in the form and would lie over the
    // other controls.
    auto* panel = new QWidget;
    panel->setPalette(QColor("#dbe7f2"));
    task->SetHost(panel);
    panel->setParent(page);
    panel->hide();
    auto* inner = new QFormLayout(task);
    inner->addRow(new QLabel("A page in the colour of its panel"));
    form->addRow("Task panel", task);
    auto* off = new QPushButton(HouseIcon("print"), "Not now");
    off->setEnabled(false);
    form->addRow("Disabled", off);
    return page;
}

/// A page of the sheet samples.
struct SamplePage : CDVPropertyPage {
    // The sheet is kept as a plain pointer that isn't owned here. OnSetActive needs it, so the
    // sheet has to outlive its page.
    SamplePage(const QString& caption, CDVTPropertySheet* sheet) : CDVPropertyPage(caption), m_sheet(sheet) {
        auto* form = new QFormLayout(this);
        form->addRow("Name", new QLineEdit(caption));
        form->addRow("Folder", new QLineEdit("/queues/large"));
    }
    // Sets the header and buttons anew for the page now shown. With the three pages of MakeSheet
    // the flags are false, true, false on page 0; true, true, false on page 1; and true, true,
    // true on page 2.
    void OnSetActive() override {
        m_sheet->SetHeader(Caption(), "A queue collects jobs until a printer is free.",
                           HouseIcon("queue").pixmap(32, 32));
        m_sheet->SetWizardButtons(m_sheet->ActivePage() > 0, true, m_sheet->ActivePage() == 2);
    }
    bool ApplyPage() override { return true; }
    CDVTPropertySheet* m_sheet;
};

// Wizard and tabbed sheet get the same three pages. SamplePage::OnSetActive takes index 2 for the
// last one, so a page more or less has to be matched there.
QDialog* MakeSheet(CDVTPropertySheet::Kind kind, QWidget* owner) {
    auto* sheet = new CDVTPropertySheet(kind, "New queue", owner);
    for (const char* caption : {"Queue", "Printers", "Times"}) sheet->AddPage(new SamplePage(caption, sheet));
    return sheet;
}

// Plays a dispatch without doing one: a timer sends the dialog the messages that report progress.
// The timer is a child of the dialog, so the messages end with it.
QDialog* MakeDispatchStatus(QWidget* owner) {
    auto* dialog = new CProgressDlg(owner);
    dialog->SetJobName("Harbour extension, lot 3");
    dialog->SetRange(0, 14);
    auto* steps = new QTimer(dialog);
    // The lambda keeps its own copy of the status and counts in step. Ticks 1 to 14 name A-101 to
    // A-114. Tick 15, or the first one after a cancel, sends the finish message and sets step to
    // 99; the next tick makes it 100, which passes neither test, so the finish is sent only once.
    QObject::connect(steps, &QTimer::timeout, [status = *dialog->Begin("Dispatching"), step = 0]() mutable {
        const std::string file = "Rendering A-" + std::to_string(101 + step) + ".plt";
        if (++step <= 14 && !*status.cancelled)
            SendMessage(status.window, WindowMessage::With(WM_DISPATCH_STATUS, file));
        else if (step < 99)
            SendMessage(status.window,
                        WindowMessage::With(WM_DISPATCH_FINISHED, std::string("Job dispatched successfully"),
                                            std::exchange(step, 99)));
    });
    steps->start(400);
    return dialog;
}

// Stands still at 35 of 100, as no work runs behind it.
QDialog* MakeProgressBar(QWidget* owner) {
    auto* dialog = new CProgressBarDlg(owner, CProgressBarDlg::Work::OnAnotherThread);
    dialog->Show("Converting order-4711.pdf", 0, 100);
    dialog->SetPosition(35);
    return dialog;
}

// One dialog class serves three modes. The text and the items are set in each of them; only
// kNumber gets a range and only kList a note.
QDialog* MakeInput(CGenInputDlg::Mode mode, QWidget* owner) {
    auto* dialog = new CGenInputDlg(owner);
    dialog->SetInput(mode,
                     mode == CGenInputDlg::kText     ? "New name"
                     : mode == CGenInputDlg::kNumber ? "Copies"
                                                     : "Media",
                     "A-101");
    dialog->SetItems({"Bond", "Vellum", "Film"});
    if (mode == CGenInputDlg::kNumber) dialog->SetRange(1, 999, 2);
    if (mode == CGenInputDlg::kList) dialog->SetNote("The roll has to be changed by hand.");
    return dialog;
}

// Made at the first call and not as a global, which would be built before main has set
// DRAVIK_HOME. Both sample lists below share it.
ApplicationDatabase& Database() {
    static ApplicationDatabase database;
    return database;
}

// The sample is added only to an empty list, so repeated calls don't pile up copies. The "FTP
// location" dialog takes entry 0 without a test and relies on this.
CFtpLocationList& SampleLocations() {
    static CFtpLocationList list(Database());
    if (list.GetLocations().empty())
        list.Add({"ftp.example.com", "plans", "secret", "/in", "Site office", 1, 0}, false);
    return list;
}

CSheetSizeManager& SampleSheets() {
    static CSheetSizeManager sizes(Database());
    // Loading comes first, because the search looks for a poster that may already be there. A
    // negative index means that there is none, so later calls add no second one.
    if (sizes.LoadSheetSizes() && sizes.FindCustomByShortName("Poster") < 0) {
        CSettingsManager().SetSheetOptions("111111");
        auto poster = MakeCustomSheet(30.5f, 42, 6, "Poster", nullptr).Value();
        // A failure is only reported; the dialog then opens with the sizes that there are.
        if (!sizes.AddCustomSheetSize(poster)) qWarning("no sample sheet");
    }
    return sizes;
}

// Each name is the text of a button in DialogsPage and part of a picture's file name, as in
// "dialog Calendar.png". It has to be unique here and in ProgramDialogs, or one picture overwrites
// the other. Whoever calls a maker owns the dialog it returns.
const std::pair<const char*, DialogMaker> kControlDialogs[] = {
    {"Password",
     [](QWidget* p) {
         // The dialog gets a test to call and not the password itself; this one accepts "secret".
         return new CPasswordDlg([](const QString& t) { return t == "secret"; }, "Please enter password for Q( Large )",
                                 true, p);
     }},
    {"Calendar", [](QWidget* p) { return new CCalendarDisplayCtrl(p); }},
    {"Panel drawings", [](QWidget* p) { return new CPanelDrawingsDlg(p); }},
    {"Margins", [](QWidget* p) { return new CMarginsDlg(CMarginsDlg::kMargins, true, p); }},
    {"Processor", [](QWidget* p) { return new CChooseProcessorDlg(p); }},
    {"Return button", [](QWidget*) { return new CLogOutDlg(nullptr); }},
    {"Custom sheet size", [](QWidget* p) { return new CCustomSheetSizeDlg(false, true, p); }},
    {"Sheet sizes", [](QWidget* p) { return new CSheetSizes(SampleSheets(), p); }},
    {"FTP locations", [](QWidget* p) { return new CFtpLocationsDlg(SampleLocations(), p); }},
    {"FTP location",
     [](QWidget* p) {
         // The test passed here accepts every entry.
         return new CNewFtpLocationDlg(
             SampleLocations().GetLocations()[0].get(), [](const auto&) { return true; }, p);
     }},
    {"Text", [](QWidget* p) { return MakeInput(CGenInputDlg::kText, p); }},
    {"Number", [](QWidget* p) { return MakeInput(CGenInputDlg::kNumber, p); }},
    {"Choice", [](QWidget* p) { return MakeInput(CGenInputDlg::kList, p); }},
    {"Question",
     [](QWidget* p) {
         return new CDlgTimedMessageBox("A-101.plt is newer on the disk. Load it again?", "Dravik",
                                        kBoxYesNoCancel | kBoxQuestion, 0, 0, {}, p);
     }},
    {"Timed warning",
     [](QWidget* p) {
         return new CDlgTimedMessageBox("Roll 2 is nearly empty.", "Dravik", kBoxOkCancel | kBoxWarning, 30,
                                        kAnswerCancel, "\n\nCancel in %d seconds.", p);
     }},
    {"Dispatch status", MakeDispatchStatus},
    {"Progress", MakeProgressBar},
    {"Wizard", [](QWidget* p) { return MakeSheet(CDVTPropertySheet::Kind::Wizard, p); }},
    {"Tabbed sheet", [](QWidget* p) { return MakeSheet(CDVTPropertySheet::Kind::Tabs, p); }},
};

// Lays out one button for each dialog, in two columns: number 5 goes to row 2, column 1. The span
// is read only during this call.
QWidget* DialogsPage(std::span<const std::pair<const char*, DialogMaker>> dialogs, QWidget* owner) {
    auto* page = new QWidget;
    auto* layout = new QGridLayout(page);
    for (int i = 0; const auto& [name, make] : dialogs) {
        auto* button = new QPushButton(name);
        // The maker is copied into the lambda, because the name in the loop only refers to the
        // caller's list, which may be gone when the button is clicked.
        QObject::connect(button, &QPushButton::clicked, owner, [owner, make = make] {
            // A new dialog is built for each click and deleted when exec returns. Without that it
            // would stay with its parent until the main window closes.
            std::unique_ptr<QDialog>(make(owner))->exec();
        });
        layout->addWidget(button, i / 2, i % 2);
        ++i;
    }
    // An empty row far below the buttons takes the spare height and keeps them together at the
    // top. That holds up to 200 dialogs.
    layout->setRowStretch(100, 1);
    return page;
}

// Of the menu's entries only Exit is connected to something; the others and the tool bar are there
// for their looks.
void AddToolBars(QMainWindow& window) {
    auto* menu = window.menuBar()->addMenu("&File");
    menu->addAction(HouseIcon("new"), "&New")->setShortcut(QKeySequence::New);
    menu->addAction(HouseIcon("open"), "&Open...")->setShortcut(QKeySequence::Open);
    menu->addSeparator();
    menu->addAction("E&xit", &window, &QWidget::close);
    auto* bar = window.addToolBar("Job");
    bar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    const std::pair<const char*, const char*> commands[] = {
        {"add-files", "Add Files"}, {"delete-files", "Delete Files"}, {"save-set", "Save Set"}, {"save", "Save Job"},
        {"open", "Open Job"}, {"merge", "Merge Jobs"}, {"print", "Print Job"}, {"scan", "Scan Job"},
        {"scan-stop", "Stop Scan"}, {"up", "Move Up"}, {"down", "Move Down"}};
    // Stop Scan alone is disabled, to show that state. The name is made a QString because != on
    // two char pointers would compare addresses.
    for (const auto& [icon, text] : commands)
        bar->addAction(HouseIcon(icon), text)->setEnabled(QString(icon) != "scan-stop");
}

/// What an operator would stumble over: cut texts, letters given twice, a window that leaves the screen.
void TellFaults(const QWidget& window, const QString& name) {
    const auto tell = [&](const QString& what) { std::printf("%s: %s\n", qPrintable(name), qPrintable(what)); };
    const QSize screen = window.screen()->availableSize();
    if (window.width() > screen.width() || window.height() > screen.height()) tell("larger than the screen");
    // Maps each letter to the text that had it first.
    std::map<QString, QString> letters;
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        const auto* label = qobject_cast<const QLabel*>(widget);
        const auto* button = qobject_cast<const QAbstractButton*>(widget);
        // Widgets that are neither label nor button get an empty text and drop out at the length
        // test below. Tab titles and menus are therefore not checked.
        const QString text = label ? label->text() : button ? button->text() : QString();
        if (text.size() <= 3 || !widget->isVisible()) continue;  // "..." keeps its small button
        // A label that wraps has no fixed height: it depends on the width it was given, so it is
        // asked for that width. Being too narrow is no fault for such a label, as it breaks the
        // line.
        const int height = label && label->wordWrap() ? label->heightForWidth(label->width()) : widget->sizeHint().height();
        const bool wide = !(label && label->wordWrap()) && widget->sizeHint().width() > widget->width();
        if (wide || height > widget->height()) tell("cut: " + text);
        const QString letter = QKeySequence::mnemonic(text).toString();
        // A label's letter does something only if it has a buddy to move to, so other labels are
        // left out. Buttons always count.
        if (letter.isEmpty() || (label && !label->buddy())) continue;
        // try_emplace leaves an existing entry alone, so a third text with the same letter is
        // again reported against the first.
        const auto [other, isNew] = letters.try_emplace(letter, text);
        if (!isNew) tell(letter + " twice: " + other->second + ", " + text);
    }
}

// One round isn't enough, because handling an event can post new ones, such as layouts and the
// timer of PropertyPage. This doesn't wait for timers that are not yet due.
void Settle() {
    for (int i = 0; i < 20; ++i) QApplication::processEvents();
}
}  // namespace

int main(int argc, char** argv) {
    // The samples don't mix with the user's own settings.
    const QTemporaryDir home;
    // A DRAVIK_HOME that is already set is kept. It is set before the application and the sample
    // databases are made.
    if (!qEnvironmentVariableIsSet("DRAVIK_HOME")) qputenv("DRAVIK_HOME", home.path().toUtf8());
    QApplication application(argc, argv);
    AfterApplicationMade();
    ApplyHouseStyle(application);
    DesktopOperatorWindows windows(false);
    // The object is a local of main and is installed by its address, so both ways out of main take
    // it back first.
    InstallOperatorWindows(&windows);

    QMainWindow window;
    window.setWindowTitle("Controls");
    AddToolBars(window);
    auto* status = new CDVStatusBar;
    window.setStatusBar(status);
    status->SetLayout(false);
    const char* texts[] = {"Ready", "A1 841x594", "812x570", "100%", "98%", "12.0, 8.0"};
    for (int i = 0; i < 6; ++i) status->SetPaneTextSafe(i, texts[i]);
    auto* tabs = new QTabWidget;
    tabs->setDocumentMode(true);
    window.setCentralWidget(tabs);
    tabs->addTab(ReportPage(), HouseIcon("queue"), "Report list");
    tabs->addTab(PropertyPage(), HouseIcon("properties"), "Property grid");
    tabs->addTab(ControlsPage(), HouseIcon("settings"), "Controls");
    tabs->addTab(IconsPage(), HouseIcon("image"), "Icons");
    // Kept in a variable because the page of buttons and the saving at the end both walk through
    // it.
    const auto programDialogs = ProgramDialogs();
    tabs->addTab(DialogsPage(kControlDialogs, &window), HouseIcon("view-file"), "Dialogs");
    tabs->addTab(DialogsPage(programDialogs, &window), HouseIcon("dravik"), "Program");
    window.resize(900, 560);
    window.show();
    if (argc < 2) {
        const int result = application.exec();
        InstallOperatorWindows(nullptr);
        return result;
    }

    // QDir doesn't create the folder. If it is missing, every picture fails and is counted.
    const QDir folder(argv[1]);
    int failures = 0;
    // The events are worked off first, so that both the check and the picture see the finished
    // layout. Only pictures that can't be saved count as failures; what TellFaults prints doesn't
    // change the exit code.
    const auto save = [&](QWidget& widget, const QString& name) {
        Settle();
        TellFaults(widget, name);
        failures += !widget.grab().save(folder.filePath(name + ".png"));
    };
    for (int i = 0; i < tabs->count(); ++i) {
        tabs->setCurrentIndex(i);
        save(window, "page " + tabs->tabText(i));
    }
    // The dialog is shown and not executed, since exec would wait for a user. It is deleted at the
    // end of the call, before the next one is made.
    const auto saveDialog = [&](const std::pair<const char*, DialogMaker>& entry) {
        const std::unique_ptr<QDialog> dialog(entry.second(&window));
        dialog->show();
        const QString name = QString("dialog ") + entry.first;
        // Takes any sheet with SetActivePage, since the two classes used below are handled alike.
        // The lists are given a choice before each change of page, also those on pages just
        // reached.
        const auto savePages = [&](auto& sheet) {
            for (int i = 0;; ++i) {
                for (auto* list : dialog->findChildren<QComboBox*>())  // what later pages build on
                    if (list->currentIndex() < 0 && !list->isEditable()) list->setCurrentIndex(0);
                // A refused index is the only end of this loop. The file names count from 1, so
                // index 0 of the wizard becomes "dialog Wizard 1".
                if (!sheet.SetActivePage(i)) break;
                save(sheet, name + " " + QString::number(i + 1));
            }
        };
        if (auto* sheet = dynamic_cast<CDVTPropertySheet*>(dialog.get())) return savePages(*sheet);
        if (auto* sheet = dynamic_cast<CPrefernecesSheet*>(dialog.get())) return savePages(*sheet);
        auto* tabs = dialog->findChild<QTabWidget*>();
        // A dialog without tabs gets one picture under its plain name. With tabs there is one for
        // each, numbered from 1.
        for (int i = 0; i < (tabs ? tabs->count() : 1); ++i) {
            if (tabs) tabs->setCurrentIndex(i);
            save(*dialog, tabs ? name + " " + QString::number(i + 1) : name);
        }
    };
    std::ranges::for_each(kControlDialogs, saveDialog);
    std::ranges::for_each(programDialogs, saveDialog);
    InstallOperatorWindows(nullptr);
    // The exit code is the number of pictures that could not be saved, so 0 means that all were
    // written.
    return failures;
}
