/*
 * Lets the operator send a job to files in a folder or to an ftp location. The constructor builds
 * the fields, and OnInitDialog fills them and restores the last used values or a preset.
 * ChooseKind switches between the two kinds, Check refuses unfinished input and stores what was
 * used as the next starting point, and Take copies the fields into the choice. The format box and
 * kFormats share their positions, and a location is known by the id kept in its row.
 */
#include "windows/sendto/file_ftp_page.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <filesystem>

#include "core/operator.h"
#include "core/settings.h"
#include "core/typed_path.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/combo_box.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/ftp_locations_dialog.h"
#include "windows/controls/house_style.h"

namespace {

constexpr char kSourceResolution[] = "Same as Source";
constexpr char kLine[] = "-------------------------";
// Marks the row of a preset's destination that is no longer among the locations. Check lets this
// row pass without looking it up.
constexpr int kAsPreset = -1;  // in place of the id of a location

// One row of the format box. Rows without an icon are lines between formats and can't be chosen as
// output.
struct OutputFormat {
    const char* name;  // of a line between formats: kLine
    const char* icon;
    int fileType;
    bool multipage;
};
// A position in this table is also the row in the format box, lines included, so entries must be
// added to the box in this order and none left out.
constexpr OutputFormat kFormats[] = {{"TIFF", "image", kFileTiff, false},
                                     {"Multipage TIFF", "image", kFileTiff, true},
                                     {kLine, nullptr, 0, false},
                                     {"DWF", "file", kFileDwf, false},
                                     {"Multipage DWF", "file", kFileDwf, true},
                                     {kLine, nullptr, 0, false},
                                     {"PDF", "pdf", kFilePdf, false},
                                     {"Multipage PDF", "pdf", kFilePdf, true},
                                     {kLine, nullptr, 0, false},
                                     {"CALS Type 1", "image", kFileCals, false},
                                     {kLine, nullptr, 0, false},
                                     {"HPGL/2", "pen", kFileHpgl, false}};

}  // namespace

// Names are compared without regard to case, and a line or an unknown name gives TIFF. "PDF" and
// "Multipage PDF" give the same type; the difference is read from the table's `multipage`.
int CFileFtpOptionsPage::GetOutputFileType(const QString& name) {
    for (const OutputFormat& format : kFormats)
        if (format.icon && name.compare(format.name, Qt::CaseInsensitive) == 0) return format.fileType;
    return kFileTiff;
}

// Returns -1 for the source's own resolution, the number itself from 100 to 1200, and 400 for
// anything else. So "720" gives 720, while "50" and text that is no number, which toInt turns into
// 0, both give 400.
int CFileFtpOptionsPage::GetResolutionValue(const QString& resolution) {
    if (resolution == kSourceResolution) return -1;
    const int value = resolution.toInt();
    return value == -1 || (value >= 100 && value <= 1200) ? value : 400;
}

CFileFtpOptionsPage::CFileFtpOptionsPage(ApplicationServices& services, const SendToRequest& request)
    : SendToPage("File / Ftp"), m_services(services), m_request(request) {
    m_toFtp = new QRadioButton("Ftp");
    m_locations = new QComboBox;
    m_locations->setAccessibleName("Ftp");
    auto* configure = new QPushButton("Configure Ftp Destinations");
    // In a dialog a push button is an auto default one, and Return could press it instead of the
    // dialog's own button.
    configure->setAutoDefault(false);
    m_toFile = new QRadioButton("File");
    // A work order can only go to files from this page.
    m_toFtp->setEnabled(!request.workOrder);
    m_pictures = new DestinationPictures;
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_toFtp, 0, 0);
    grid->addWidget(m_locations, 0, 1);
    grid->addWidget(configure, 0, 2);
    grid->addWidget(m_pictures, 0, 3);
    grid->addWidget(m_toFile, 1, 0);
    grid->addWidget(m_fileGroup = MakeFileGroup(), 2, 0, 1, 4);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(3, 1);
    // The two radio buttons exclude each other, so this one signal reports changes in both
    // directions.
    connect(m_toFtp, &QRadioButton::toggled, this, [this] { ChooseKind(); });
    connect(configure, &QPushButton::clicked, this, [this] { ConfigureLocations(); });
}

// The three helpers share `row` and each call moves it on, so the order of the calls is the order
// of the fields from top to bottom.
QWidget* CFileFtpOptionsPage::MakeFileGroup() {
    auto* group = new QGroupBox;
    auto* grid = new QGridLayout(group);
    int row = 0;
    const auto path = [&](const char* label, const char* title) {
        auto* edit = new QLineEdit;
        auto* browse = BrowseButton(title);
        // The field and the title are captured by value, because the click comes long after this
        // function has returned.
        connect(browse, &QPushButton::clicked, this, [this, edit, title] {
            std::string folder;
            if (BrowseForFolder(folder, title, this, edit->text().toStdString()))
                edit->setText(QString::fromStdString(folder));
        });
        grid->addWidget(FieldLabel(label, edit), row, 0);
        grid->addWidget(edit, row, 1);
        grid->addWidget(browse, row++, 2);
        return edit;
    };
    const auto add = [&](const char* label, auto* field) {
        grid->addWidget(FieldLabel(label, field), row, 0);
        grid->addWidget(field, row++, 1, 1, 2);
        return field;
    };
    const auto check = [&](const char* text) {
        auto* box = new QCheckBox(text);
        grid->addWidget(box, row++, 0, 1, 3);
        return box;
    };
    m_folder = path("Select save path", "Select Print To File Path");
    m_format = add("Output Format", new CComboBoxBold);
    m_resolution = add("Output Resolution", new QComboBox);
    m_mask = add("Output File Save Mask/Multipage file name", new QLineEdit);
    m_sourceRoot = path("Path Prefix to discard from source files", "Select path common to all source files");
    m_ticket = check("Create Job Ticket with output files");
    m_gray = check("Gray Scale Output (when in color mode)");
    connect(m_format, &QComboBox::currentTextChanged, m_gray, [this](const QString& format) {
        const int type = GetOutputFileType(format);
        const bool canBeGray = type == kFileTiff || type == kFilePdf;
        m_gray->setEnabled(canBeGray);  // a tick stays for the next format
        m_gray->setToolTip(canBeGray ? "" : "Only TIFF and PDF files come in gray scale");
    });
    m_subfolder = check("Create output files in the job name sub folder when submitted to RIP to file Queues\n"
                        "(Only applicable for queue jobs)");
    grid->setColumnStretch(1, 1);
    return group;
}

void CFileFtpOptionsPage::OnInitDialog() {
    m_resolution->addItems({"1200", "720", "600", "400", "360", "300", "200", "100", kSourceResolution});
    // A stored resolution that the list doesn't offer gives -1 here, and 600 is selected instead.
    const int last = m_resolution->findText(QString::number(CRegistryManager().GetInt(kSettingLastRipDPI)));
    m_resolution->setCurrentIndex(last >= 0 ? last : m_resolution->findText("600"));
    for (const OutputFormat& format : kFormats)
        m_format->addItem(format.icon ? HouseIcon(format.icon) : QIcon(), format.name);

    FillLocations(0);
    m_folder->setText(QString::fromStdString(CSettingsManager().GetPrintToFile()));
    (m_request.kind == kDispatchFtp ? m_toFtp : m_toFile)->setChecked(true);
    // Needed although the button was just checked: for a file, the ftp button was off already and
    // sends no signal.
    ChooseKind();
    // Must follow ChooseKind, which clears the location and, for ftp, resets the format; the
    // preset's values would be lost the other way round.
    if (m_request.HasPreset()) return ShowPreset(m_request.preset);
    if (m_request.kind != kDispatchFtp) return;
    const CSettingsManager settings;
    // Several customers may have a folder on one server. Older settings don't say which it was.
    ChooseLocation(nullptr,
                   [address = settings.GetLastAccessFTP(), id = settings.GetLastFtpLocation()](const auto& location) {
                       // The address alone decides when the stored id is 0; otherwise both have to
                       // match.
                       return location->FtpAddress == address && (id == 0 || location->LocationID == id);
                   });
}

// Either test may be null. False means that no location fitted and that the selection was left
// alone.
bool CFileFtpOptionsPage::ChooseLocation(const MeansLocation& named, const MeansLocation& last) {
    const std::vector<FtpLocationPtr> locations = m_services.ftpLocations.GetLocations();
    const int place = Preselect(locations, named, last);
    if (place < 0) return false;
    // The row is looked up by id, so the box need not be in the same order as the list just read.
    m_locations->setCurrentIndex(m_locations->findData(locations[static_cast<size_t>(place)]->LocationID));
    return true;
}

// Applies the preset in three stages: options that any preset has, then folder, format and
// resolution if it was for files or ftp, and last the location if it was for ftp. Each return
// leaves the later fields as OnInitDialog set them.
void CFileFtpOptionsPage::ShowPreset(const QueueOptions& options) {
    m_mask->setText(QString::fromStdString(options.fileMask));
    m_ticket->setChecked(options.jobTicketWithOutput);
    m_gray->setChecked(options.grayOutput);
    m_sourceRoot->setText(QString::fromStdString(options.sourceRoot));
    m_subfolder->setChecked(options.jobNameSubfolder);
    if (options.destinationKind != kDispatchToFile && options.destinationKind != kDispatchFtp) return;
    m_folder->setText(QString::fromStdString(options.outputFolder));
    // A type and its multipage flag together name one format: PDF with multipage selects row 7,
    // plain PDF row 6.
    for (int i = 0; i < m_format->count(); ++i)
        if (kFormats[i].fileType == options.fileType && kFormats[i].multipage == options.multipage)
            m_format->setCurrentIndex(i);
    // The reverse of GetResolutionValue for -1. A resolution that isn't offered, such as 150,
    // leaves the current selection in place.
    const int resolution = m_resolution->findText(options.resolution == -1 ? QString(kSourceResolution)
                                                                           : QString::number(options.resolution));
    if (resolution >= 0) m_resolution->setCurrentIndex(resolution);
    if (options.destinationKind != kDispatchFtp) return;
    // Address, user and folder identify the location. Its name and password are not compared, so a
    // change to either still finds it.
    const auto isIt = [&options](const FtpLocationPtr& location) {
        return location->FtpAddress == options.ftpAddress && location->FtpUserName == options.ftpUserName &&
               location->FtpFolder == options.ftpFolder;
    };
    if (ChooseLocation(isIt, nullptr) || options.ftpAddress.empty()) return;
    // The location was changed or deleted since.
    m_locations->addItem(HouseIcon("ftp"), QString::fromStdString(JoinPath({options.ftpAddress, options.ftpFolder})),
                         kAsPreset);
    m_locations->setCurrentIndex(m_locations->count() - 1);
}

// Each switch drops the selected location, so the operator has to choose one again on returning to
// ftp.
void CFileFtpOptionsPage::ChooseKind() {
    const bool toFile = m_toFile->isChecked();
    m_fileGroup->setEnabled(toFile);
    m_locations->setEnabled(!toFile);
    m_locations->setCurrentIndex(-1);
    // The format can't be changed while its group is disabled, yet Check still looks at it. The
    // first row is a real format and not a line.
    if (!toFile) m_format->setCurrentIndex(0);
    m_pictures->Show(259, toFile ? 262 : 264, 263);
    // A folder that the operator has typed is kept; only an empty field is filled from the
    // settings.
    if (toFile && m_folder->text().isEmpty())
        m_folder->setText(QString::fromStdString(CSettingsManager().GetPrintToFile()));
}

// An id that isn't in the list leaves nothing selected, which is what callers use 0 for. Clearing
// also removes a row that was added for a preset.
void CFileFtpOptionsPage::FillLocations(int selectedId) {
    m_locations->clear();
    for (const FtpLocationPtr& location : m_services.ftpLocations.GetLocations())
        m_locations->addItem(HouseIcon("ftp"), QString::fromStdString(location->LocationName), location->LocationID);
    m_locations->setCurrentIndex(m_locations->findData(selectedId));
}

// Edits the selected location. With none selected it asks for one, and only an empty box opens the
// dialog for managing the whole list.
void CFileFtpOptionsPage::ConfigureLocations() {
    CFtpLocationList& locations = m_services.ftpLocations;
    const FtpLocationPtr edited = locations.FindById(m_locations->currentData().toInt());
    if (!edited && m_locations->count() > 0) {
        Refuse(m_locations, "Please select an ftp location to send the job to?");
    } else if (!edited) {
        CFtpLocationsDlg(locations, this).exec();
        FillLocations(0);
        // With several new locations the choice is left to the operator.
        if (m_locations->count() == 1) m_locations->setCurrentIndex(0);  // made just for this
    } else {
        // Handed to the dialog as its way to save. A failure is told at once, and the false result
        // lets the dialog know that nothing was stored.
        const auto store = [&](const _tagFTPLocation& location) {
            if (locations.Update(location, false, edited.get())) return true;
            AskOperator(kBoxOk | kBoxError, "failed to modify ftp location");
            return false;
        };
        // `edited` is held while the dialog runs, so its id is still at hand to select the same
        // location in the refilled box.
        if (CNewFtpLocationDlg(edited.get(), store, this).exec() == QDialog::Accepted)
            FillLocations(edited->LocationID);
    }
}

int CFileFtpOptionsPage::Kind() const { return m_toFtp->isChecked() ? kDispatchFtp : kDispatchToFile; }

// Makes sure that the folder exists, asking before it is created. True is returned only when the
// folder was there or could be made.
bool CFileFtpOptionsPage::CheckFolder() {
    const auto typed = ReadTypedFolder(m_folder->text().toStdString());
    // Tested before the typed path's own failure, so an empty field gets the plain request for a
    // path.
    if (m_folder->text().trimmed().isEmpty()) return Refuse(m_folder, "Please select the path");
    if (!typed) return Refuse(m_folder, typed.Failure().text);
    const std::string& folder = typed.Value();
    if (!IsDirectory(folder)) {
        const std::string question = folder + " does not exist. \nDo you want to create " + folder;
        if (AskOperator(kBoxYesNo | kBoxQuestion, question) != kAnswerYes) {
            // The operator has just answered a question, so the field gets the focus without a
            // further message.
            m_folder->setFocus();
            return false;
        }
        if (!MakeFolder(folder)) return Refuse(m_folder, "Unable to create the specified directory.");
    }
    // Stored only at this point, so a refused or declined folder never becomes the next default.
    CSettingsManager().SetPrintToFile(folder);
    return true;
}

bool CFileFtpOptionsPage::Check() {
    // Needs a current row, so OnInitDialog must have filled the box before this is called.
    const OutputFormat& format = kFormats[m_format->currentIndex()];
    if (!format.icon) return Refuse(m_format, "Please select output file format");
    if (Kind() == kDispatchFtp) {
        const int id = m_locations->currentData().toInt();
        // There is no record to look up for this row, and the last used location in the settings
        // stays as it was.
        if (id == kAsPreset) return true;
        const FtpLocationPtr location = m_services.ftpLocations.FindById(id);
        if (!location) return Refuse(m_locations, "Please select FTP Location");
        // Address and id are stored together because OnInitDialog compares both: several locations
        // may share one address.
        CSettingsManager().SetLastAccessFTP(location->FtpAddress);
        CSettingsManager().SetLastFtpLocation(id);
        return true;
    }
    if (!CheckFolder()) return false;
    // The prefix is optional, and only a text that isn't blank has to be a valid folder.
    if (!m_sourceRoot->text().trimmed().isEmpty())
        if (const auto root = ReadTypedFolder(m_sourceRoot->text().toStdString()); !root)
            return Refuse(m_sourceRoot, root.Failure().text);
    // All pages go into one file, which takes its name from this field; other formats may leave it
    // empty.
    if (format.multipage && m_mask->text().trimmed().isEmpty())
        return Refuse(m_mask, "Please enter a file name for multipage output");
    return true;
}

// Expects that Check has accepted the page, since the values are copied here without being tested
// again.
void CFileFtpOptionsPage::Take(SendToChoice& choice) const {
    QueueOptions& options = choice.options;
    options.outputFolder = ToNativePath(m_folder->text().trimmed().toStdString());
    options.fileMask = m_mask->text().toStdString();
    options.jobTicketWithOutput = m_ticket->isChecked();
    options.jobNameSubfolder = m_subfolder->isChecked();
    options.resolution = GetResolutionValue(m_resolution->currentText());
    options.fileType = GetOutputFileType(m_format->currentText());
    options.multipage = kFormats[m_format->currentIndex()].multipage;
    options.grayOutput = m_gray->isChecked();
    options.sourceRoot = ToNativePath(m_sourceRoot->text().trimmed().toStdString());
    // If no location is found for the row's id, the ftp fields stay as they came in `choice`. That
    // is so for output to files, where no row is selected.
    if (const FtpLocationPtr location = m_services.ftpLocations.FindById(m_locations->currentData().toInt())) {
        options.ftpAddress = location->FtpAddress;
        options.ftpUserName = location->FtpUserName;
        options.ftpPassword = location->FtpPassword;
        options.ftpFolder = location->FtpFolder;
        options.ftpPassive = location->IsPassive != 0;
    }
}
