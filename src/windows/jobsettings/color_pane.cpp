#include "windows/jobsettings/color_pane.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QToolBar>
#include <QToolButton>

#include "core/operator.h"
#include "core/window_messages.h"
#include "devices/device_manager.h"
#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/jobsettings/job_editor_link.h"

namespace {

constexpr int kTextApplyAll = 498, kTextRefresh = 32883, kTextSave = 32885;
constexpr char kProfileFilter[] = "All Profiles(*.icc;*.icm)|*.icc;*.icm||";

constexpr const char* kQualities[] = {"Line Art-Draft", "Lineart-Normal",  "Line Art-Quality",
                                      "Graphics-Draft", "Graphics-Normal", "Graphics-Quality"};
constexpr const char* kPresets[] = {"Monochrome", "CAD-Line", "CAD-GIS", "Graphics/Line", "Graphics/Photo"};
constexpr const char* kIntents[] = {"Perceptual", "Relative", "Absolute", "Saturation"};
constexpr const char* kColorSpaces[] = {"sRGB", "AdobeRGB", "CMYK", "FILE"};

QLabel* Heading(const char* text) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}

/// Shows the entry of a stored name; a name that isn't in the list stands there greyed.
void ShowStoredName(QComboBox& list, const std::string& stored, size_t longest) {
    std::vector<std::string> names;
    for (int i = 0; i < list.count(); ++i) names.push_back(list.itemText(i).toStdString());
    list.setPlaceholderText(QString::fromStdString(stored));
    list.setCurrentIndex(FindStoredName(names, stored, longest));
}

}  // namespace

CColorPropertiesPane::CColorPropertiesPane(IMainFrame& frame) : m_frame(frame) {
    auto* area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setFocusPolicy(Qt::NoFocus);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(MakeBar());
    all->addWidget(area, 1);
    area->setWidget(MakeControls());
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setMinimumWidth(area->widget()->minimumSizeHint().width() + area->verticalScrollBar()->sizeHint().width());
    ShowSettings();
}

QWidget* CColorPropertiesPane::MakeBar() {
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    m_save = bar->addAction(HouseIcon("save"), ResText(kTextSave), this, [this] { Change([](Settings&) {}); });
    m_refresh = bar->addAction(HouseIcon("refresh"), ResText(kTextRefresh), this, [this] { RefreshPrinters(); });
    return bar;
}

QWidget* CColorPropertiesPane::MakeControls() {
    auto* panel = new QWidget;
    auto* rows = new QFormLayout(panel);
    rows->setContentsMargins(8, 8, 4, 8);
    rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);

    m_jobColor = new QCheckBox("Enable Color for this Job");
    m_controls.push_back({ColorControl::JobColor, m_jobColor});
    connect(m_jobColor, &QCheckBox::clicked, this, &CColorPropertiesPane::SwitchJobColor);
    rows->addRow(m_jobColor);
    rows->addRow(Heading("Job Settings"));
    m_printers = AddList(ColorControl::Printer, {}, [this](int) { ChoosePrinter(); });
    AddRow(*rows, "Printer Name", m_printers);
    m_mediaList = AddList(ColorControl::Media, {}, [this](int item) {
        const _tagMediaInfo media = m_media.at(static_cast<size_t>(item));
        Change([&](Settings& s) {
            s.mediaName = media.mediaKind;
            s.mediaId = media.code;
        });
    });
    AddRow(*rows, "Media", m_mediaList);

    AddRow(*rows, "File Settings", Heading("File Settings"), "A");
    m_name = new QLabel;
    m_name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);  // long names don't widen the pane
    rows->addRow(m_name);
    m_management = new QCheckBox("Enable Color Management\n(Printer managed)");
    m_controls.push_back({ColorControl::Management, m_management});
    connect(m_management, &QCheckBox::clicked, this,
            [this](bool on) { Change([on](Settings& s) { s.colorManagement = on; }); });
    rows->addRow(m_management);
    m_quality = AddList(ColorControl::Quality, kQualities, [this](int item) {
        Change([item](Settings& s) {
            s.quality = item + 1;
            s.printQuality = kQualities[item];
        });
    });
    AddRow(*rows, "Quality", m_quality, "Q");
    m_preset = AddList(ColorControl::Preset, kPresets, [this](int item) {
        Change([item](Settings& s) {
            s.preset = item + 1;
            s.colorPreset = kPresets[item];
        });
    });
    AddRow(*rows, "ROZ Preset", m_preset, "P");
    m_intent =
        AddList(ColorControl::Intent, kIntents, [this](int item) { Change([item](Settings& s) { s.intent = item; }); });
    AddRow(*rows, "Render Intent", m_intent, "R");
    AddSide(*rows, m_output, "Output Type", "Output Profile", "O");
    AddSide(*rows, m_input, "Input Type", "Input Profile", "I");

    AddRow(*rows, "Color Adjustments", Heading("Color Adjustments"), "C");
    for (const ColorSlider& slider : ColorSliders()) {
        auto* control = new QSlider(Qt::Horizontal);
        control->setRange(0, 100);
        control->setValue(50);
        control->setTickPosition(QSlider::TicksBelow);
        control->setTickInterval(10);
        control->setTracking(false);  // a value counts when the slider is let go
        control->setFocusPolicy(Qt::StrongFocus);
        control->installEventFilter(this);
        m_controls.push_back({ColorControl::Adjustments, control});
        m_sliders.push_back(control);
        connect(control, &QSlider::valueChanged, this, [this, &slider](int position) {
            if (m_filling) return;
            const auto value = static_cast<float>(slider.toValue(position));
            Change([&](Settings& s) { s.adjustments.*slider.value = value; });
        });
        AddRow(*rows, slider.caption, control);
    }

    auto* save = new QPushButton(ResText(kTextSave));
    m_controls.push_back({ColorControl::Save, save});
    connect(save, &QPushButton::clicked, this, [this] {
        Change([](Settings&) {});
        RefreshPrinters();
    });
    rows->addRow(save);
    return panel;
}

void CColorPropertiesPane::AddRow(QFormLayout& rows, const char* caption, QWidget* field, const char* group) {
    auto* line = new QHBoxLayout;
    line->addWidget(field, 1);
    if (group) line->addWidget(ApplyButton(caption, group));
    if (qobject_cast<QLabel*>(field)) return rows.addRow(line);
    rows.addRow(caption, line);
    field->setAccessibleName(caption);
}

QWidget* CColorPropertiesPane::ApplyButton(const char* caption, const char* group) {
    auto* button = new QToolButton;
    button->setArrowType(Qt::RightArrow);
    button->setStyleSheet("QToolButton::menu-indicator { image: none; }");
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::TabFocus);
    button->setPopupMode(QToolButton::InstantPopup);
    button->setToolTip(QString("%1: to other files of the job").arg(caption));
    button->setAccessibleName(button->toolTip());
    auto* menu = new QMenu(button);
    const auto add = [&](int text, JobRequest request) {
        menu->addAction(ResText(text), this, [=, this] {
            SendMessage(m_editor,
                        WindowMessage::With(WM_WORKORDER_SUBMITTED, JobSettingRequest{m_file, group}, request));
        });
    };
    add(kTextApplyAll, kRequestApplyAll);
    add(kCmdApplyDown, kRequestApplyDown);
    button->setMenu(menu);
    m_controls.push_back({ColorControl::ApplyToFiles, button});
    return button;
}

QComboBox* CColorPropertiesPane::AddList(ColorControl control, std::span<const char* const> texts,
                                         std::function<void(int)> choose) {
    auto* list = new QComboBox;
    for (const char* text : texts) list->addItem(text);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumContentsLength(5);
    list->setFocusPolicy(Qt::StrongFocus);
    list->installEventFilter(this);
    m_controls.push_back({control, list});
    connect(list, &QComboBox::activated, this, std::move(choose));
    return list;
}

void CColorPropertiesPane::AddSide(QFormLayout& rows, Side& side, const char* typeCaption, const char* profileCaption,
                                   const char* group) {
    side.types = AddList(side.typeControl, kColorSpaces, [this, &side](int item) {
        Change([&](Settings& s) {
            s.*side.type = item + 1;
            if (item + 1 != kColorProfile) (s.*side.profile).clear();
        });
        if (item + 1 == kColorProfile) ChooseProfile(side, true);
    });
    AddRow(rows, typeCaption, side.types, group);
    side.path = new QLineEdit;
    side.path->setMinimumWidth(50);
    connect(side.path, &QLineEdit::editingFinished, this, [this, &side] { StoreTyped(side); });
    auto* choose = BrowseButton(profileCaption);
    connect(choose, &QPushButton::clicked, this, [this, &side] { ChooseProfile(side, false); });
    m_controls.push_back({side.profileControl, side.path});
    m_controls.push_back({side.profileControl, choose});
    auto* field = new QWidget;
    auto* line = new QHBoxLayout(field);
    line->setContentsMargins({});
    line->addWidget(side.path, 1);
    line->addWidget(choose);
    AddRow(rows, profileCaption, field);
    side.path->setAccessibleName(profileCaption);
}

/// The wheel scrolls the pane: nobody means to change a setting on the way.
bool CColorPropertiesPane::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Wheel || static_cast<QWidget*>(object)->hasFocus())
        return QWidget::eventFilter(object, event);
    event->ignore();
    return true;
}

// ---- Showing --------------------------------------------------------------------------------------------------------

void CColorPropertiesPane::UpdateFromJob(_tagJobSettings* settings, CJobFileDef* file, JobFileList*, int,
                                         const std::string& path) {
    StoreTyped(m_output);  // it belongs to the file shown until now
    StoreTyped(m_input);
    if (settings != m_job) m_editor = {};
    m_job = settings;
    m_file = settings && file && file->record ? file->runtimeId : 0;
    m_section = m_file ? ReadField(file->record->fileId) : std::string();
    std::string name = m_file ? ReadField(file->record->name) : std::string();
    if (m_file && file->record->pagesExpanded && file->record->pageCount > 1)
        name += Format(", page %d", file->record->page + 1);
    m_name->setText(QString::fromStdString(name));
    m_name->setToolTip(m_name->text());
    m_path = m_file ? ColorSetOfJob(*settings, path) : std::string();
    m_besideJob = !path.empty() && FolderOfFile(m_path) == FolderOfFile(path);
    if (const WindowHandle editor = FindJobEditor(m_frame, settings); editor.IsWindow()) m_editor = editor;
    m_settings = m_file ? CColorPrintOptions::Load(m_path, m_section) : Settings();
    ShowSettings();
}

void CColorPropertiesPane::ShowSettings() {
    const QScopedValueRollback filling(m_filling, true);
    if (m_job) {
        m_settings.printer = ReadField(m_job->printerName);
        m_settings.mediaName = ReadField(m_job->mediaName);
        m_settings.mediaId = m_job->mediaId;
    }
    m_jobColor->setChecked(m_job && m_job->colorMode == kJobColorColor);
    FillPrinters();  // devices come and go
    ShowStoredName(*m_printers, m_settings.printer, sizeof(_tagJobSettings::printerName) - 1);
    FillMedia();
    m_management->setChecked(m_settings.colorManagement != 0);
    m_quality->setCurrentIndex(m_file ? m_settings.quality - 1 : -1);
    m_preset->setCurrentIndex(m_settings.preset - 1);
    m_intent->setCurrentIndex(m_file ? m_settings.intent : -1);
    for (const Side* side : {&m_output, &m_input}) {
        side->types->setCurrentIndex(m_file ? m_settings.*side->type - 1 : -1);
        side->path->setText(QString::fromStdString(ToNativePath(m_settings.*side->profile)));
        side->path->setToolTip(side->path->text());
    }
    for (size_t i = 0; i < m_sliders.size(); ++i)
        m_sliders[i]->setValue(ColorSliders()[i].PositionOf(m_settings.adjustments));
    for (const auto& [control, widget] : m_controls)
        widget->setEnabled(CanUseColorControl(control, m_job != nullptr, m_file ? &m_settings : nullptr));
    m_save->setEnabled(m_job != nullptr);
    m_refresh->setEnabled(m_job != nullptr);
}

void CColorPropertiesPane::FillPrinters() {
    m_printers->clear();
    for (const DevicePtr& device : m_frame.Services().devices.GetDeviceList())
        if (device->IsColorDevice) m_printers->addItem(QString::fromStdString(device->DeviceName));
}

void CColorPropertiesPane::FillMedia() {
    const auto device = m_frame.Services().devices.GetDeviceInterface(m_printers->currentText().toStdString());
    m_media = device ? device->GetMediaTypes() : std::vector<_tagMediaInfo>();
    m_mediaList->clear();
    for (const _tagMediaInfo& media : m_media) m_mediaList->addItem(QString::fromStdString(media.mediaKind));
    ShowStoredName(*m_mediaList, m_settings.mediaName, sizeof(_tagJobSettings::mediaName) - 1);
}

void CColorPropertiesPane::RefreshPrinters() {
    if (m_frame.Documents().ActiveKind() == DocumentKind::AlignmentViewer) {
        PostMessage(m_frame.Documents().ActiveView()->Messages(), {WM_VIEWER_REFRESH, 0, 0, nullptr});
        return;
    }
    ShowSettings();
}

// ---- Changing -------------------------------------------------------------------------------------------------------

void CColorPropertiesPane::Change(const std::function<void(Settings&)>& change) {
    if (!m_job || !m_file) return;
    Settings settings;
    const IniWrite written = ChangeIniText(m_path, [&](IniText& ini) {
        settings = CColorPrintOptions::Read(ini, m_section);
        settings.printer = m_settings.printer;
        settings.mediaName = m_settings.mediaName;
        settings.mediaId = m_settings.mediaId;
        change(settings);
        CColorPrintOptions::Write(ini, m_section, settings);
        for (size_t i = 0; i < m_media.size(); ++i)
            ini.Set("MediaSet", Format("CustomMedia%zu", i + 1), m_media[i].mediaKind);
    });
    if (written != IniWrite::Done) {
        ShowSettings();
        AskOperator(kBoxOk | kBoxError, m_path + "\nThe colour settings can't be saved.");
        return;
    }
    m_settings = settings;
    const _tagJobSettings before = *m_job;
    WriteField(m_job->printerName, settings.printer);
    WriteField(m_job->mediaName, settings.mediaName);
    m_job->mediaId = settings.mediaId;
    const bool jobChanged = *m_job != before || !m_besideJob;
    ShowSettings();
    if (jobChanged)
        SendMessage(m_editor, WindowMessage::With(WM_WORKORDER_SUBMITTED, JobSettingRequest{}, kRequestSettingChanged));
}

void CColorPropertiesPane::StoreTyped(Side& side) {
    if (!side.path->isModified()) return;
    side.path->setModified(false);
    const std::string path = side.path->text().trimmed().toStdString();
    Change([&](Settings& s) { s.*side.profile = ToStoredPath(path); });
}

/// Each printer numbers its media in its own way.
void CColorPropertiesPane::ChoosePrinter() {
    const std::string wanted = m_settings.mediaName;
    FillMedia();
    const auto media = std::ranges::find(m_media, wanted, &_tagMediaInfo::mediaKind);
    const _tagMediaInfo chosen = media == m_media.end() ? _tagMediaInfo() : *media;
    Change([&](Settings& s) {
        s.printer = m_printers->currentText().toStdString();
        s.mediaName = chosen.mediaKind;
        s.mediaId = chosen.code;
    });
}

/// Who cancels stays with the profile that there was; without one the colours are sRGB.
void CColorPropertiesPane::ChooseProfile(Side& side, bool justTurnedOn) {
    const uint64_t file = m_file;
    const std::string before = ToNativePath(m_settings.*side.profile);
    std::vector<std::string> paths;
    const std::string folder = before.empty() ? std::string() : FolderOfFile(before);
    const std::string title = side.path->accessibleName().toStdString();
    const bool chosen = ShowOpenFilesDialog(kProfileFilter, title, this, paths, folder, false, true) && !paths.empty();
    if (m_file != file) return;  // another one was selected meanwhile
    if (chosen) Change([&](Settings& s) { s.*side.profile = ToStoredPath(paths.front()); });
    else if (justTurnedOn || before.empty()) Change([&](Settings& s) { s.*side.type = kColorSrgb; });
}

void CColorPropertiesPane::SwitchJobColor(bool on) {
    if (!PostMessage(m_editor, {WM_WORKORDER_SUBMITTED, kRequestJobColor, on, nullptr})) ShowSettings();
}
