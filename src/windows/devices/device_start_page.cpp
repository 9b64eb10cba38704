#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>

#include "core/strings.h"
#include "devices/sending.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/printer_icon.h"
#include "windows/devices/device_models.h"
#include "windows/devices/device_wizard_pages.h"

namespace {

constexpr int kTextNoName = 251, kTextNoMaker = 252, kTextNoModel = 253;
constexpr int kOwnModel = 0;  // of a device whose model isn't in the list

constexpr struct {
    const char* name;
    int printerType;
    const char* key;
} kMakers[] = {{"Oce", kPrinterOce, "OCE"},
               {"ROZ", kPrinterRoz, "ROZ"},
               {"Xerox", kPrinterXerox, "Xerox"},
               {"HP", kPrinterHp, "HP"},
               {"Generic", kPrinterGeneric, "Generic"},
               {"Ricoh", kPrinterRicoh, "Ricoh"},
               {"Xerox Fuji", kPrinterXeroxFuji, "XeroxFuji"},
               {"Canon", kPrinterCanonIpf, "Canon"},
               {"Seiko", kPrinterSeiko, "Seiko"},
               {"CADG", kPrinterDroplet, "CADG"}};
constexpr char kRozKey[] = "ROZ";

QString Text(const std::string& text) { return QString::fromStdString(text); }

/// Some families of one maker have types of their own, so the maker's name comes first.
int FindMaker(const QComboBox& makers, const CDeviceInfo& device) {
    const int byName = makers.findData(Text(device.Manufacturer), Qt::UserRole, Qt::MatchFixedString);
    if (byName >= 0) return byName;
    for (int i = 0; i < makers.count(); ++i)
        if (kMakers[i].printerType == device.PrinterType) return i;
    return -1;
}

}  // namespace

CDeviceStartPage::CDeviceStartPage(CDVDeviceWiz& wizard) : DeviceWizardPage(wizard) {
    m_maker = new QComboBox;
    m_model = new QComboBox;
    m_name = new QLineEdit;
    m_find = new QPushButton("Find ROZ Printers");
    m_find->setAutoDefault(false);
    auto* grid = new QGridLayout(this);
    grid->addWidget(FieldLabel("Manufacturer", m_maker), 0, 0);
    grid->addWidget(m_maker, 0, 1);
    grid->addWidget(m_find, 0, 2);
    grid->addWidget(FieldLabel("Device Type", m_model), 1, 0);
    grid->addWidget(m_model, 1, 1);
    grid->addWidget(FieldLabel("Device Name", m_name), 2, 0);
    grid->addWidget(m_name, 2, 1);
    grid->setColumnStretch(1, 1);
    grid->setColumnMinimumWidth(1, 280);
    m_note = new QLabel;
    m_note->setWordWrap(true);
    grid->addWidget(m_note, 3, 1, 1, 2);
    grid->setRowStretch(4, 1);
    QSizePolicy keepsPlace = m_find->sizePolicy();
    keepsPlace.setRetainSizeWhenHidden(true);
    m_find->setSizePolicy(keepsPlace);
}

void CDeviceStartPage::OnInitDialog() {
    for (const auto& maker : kMakers) m_maker->addItem(PrinterIcon(maker.printerType), maker.name, maker.key);
    m_maker->setCurrentIndex(m_wizard.isNew ? -1 : FindMaker(*m_maker, m_device));
    m_name->setText(Text(m_device.DeviceName));
    m_name->setEnabled(m_wizard.isNew);
    FillModels();
    if (!m_wizard.isNew) {
        int model = m_model->findText(Text(m_device.DeviceModel), Qt::MatchFixedString);
        if (model < 0 && !m_device.DeviceModel.empty()) {
            m_model->insertItem(0, Text(m_device.DeviceModel), kOwnModel);
            model = 0;
        }
        m_model->setCurrentIndex(model);
    }
    connect(m_maker, &QComboBox::currentIndexChanged, this, [this] {
        m_found.reset();
        FillModels();
    });
    connect(m_model, &QComboBox::currentIndexChanged, this, [this] { OnModelChanged(); });
    connect(m_find, &QPushButton::clicked, this, [this] { FindRozPrinters(); });
}

std::string CDeviceStartPage::Maker() const { return m_maker->currentData().toString().toStdString(); }

void CDeviceStartPage::FillModels() {
    const std::string maker = Maker();
    m_find->setVisible(maker == kRozKey);
    if (m_wizard.isNew && !m_name->isModified()) m_name->setText({});  // clear() would count as typing
    const QSignalBlocker quiet(m_model);  // the first one would be chosen by itself
    m_model->clear();
    const CDeviceMediaDllManager models;
    int count = 0;
    const _tagDeviceListEntry* model = models.GetDeviceList(-1, &count);
    for (; count > 0; --count, ++model)
        if (ReadField(model->manufacturer) == maker) m_model->addItem(Text(ReadField(model->displayName)), model->id);
    m_model->setCurrentIndex(-1);
    ShowWhetherItTakesJobs();
}

void CDeviceStartPage::OnModelChanged() {
    ShowWhetherItTakesJobs();
    if (!m_wizard.isNew || m_model->currentIndex() < 0 || m_name->isModified()) return;
    m_name->setText(m_maker->currentText() + " " + m_model->currentText());
}

void CDeviceStartPage::ShowWhetherItTakesJobs() {
    const CDeviceMediaDllManager models;
    int count = 0;
    const _tagDeviceListEntry* const model = models.GetDeviceList(m_model->currentData().toInt(), &count);
    const Status takes = model && m_model->currentIndex() >= 0 ? FamilyTakesJobs(model->printerType) : Status();
    m_note->setText(takes ? QString()
                          : Text(takes.Failure().text) + " The manufacturer \"Generic\" has device types that print on them.");
}

void CDeviceStartPage::FindRozPrinters() {
    const auto printer = ChooseRozPrinter(this);
    if (!printer) return;
    m_found = printer;
    if (!m_wizard.isNew) return;
    m_model->setCurrentIndex(std::max(m_model->findText(Text(printer->model), Qt::MatchFixedString), 0));
    m_name->setText(Text(Format("%s-(%s)", printer->name.c_str(), printer->model.c_str())));
}

bool CDeviceStartPage::ApplySelection() {
    const std::string name = m_name->text().trimmed().toStdString();
    if (name.empty()) return Refuse(m_name, LoadResString(kTextNoName));
    if (m_maker->currentIndex() < 0) return Refuse(m_maker, LoadResString(kTextNoMaker));
    if (m_model->currentIndex() < 0) return Refuse(m_model, LoadResString(kTextNoModel));
    const int id = m_model->currentData().toInt();
    if (id != kOwnModel && id != m_appliedModel) {
        const CDeviceMediaDllManager models;
        int count = 0;
        const _tagDeviceListEntry* const model = models.GetDeviceList(id, &count);
        if (!model) return Refuse(m_model, LoadResString(kTextNoModel));
        CDeviceInfo chosen = DeviceOfModel(*model);
        m_wizard.resolutions = ReadField(model->resolutions);
        if (m_wizard.isNew) {
            chosen.SupportedPrintFormats = AllPrintFormats();
            // Another model than at first: what was entered about the connection stays.
            for (const auto field :
                 {&CDeviceInfo::IPAddress, &CDeviceInfo::Port, &CDeviceInfo::UserName, &CDeviceInfo::Pasword,
                  &CDeviceInfo::Domain, &CDeviceInfo::ProgrammedScannerLocation})
                chosen.*field = m_device.*field;
            m_device = chosen;
        } else {
            m_device.Manufacturer = chosen.Manufacturer;
            m_device.DeviceModel = chosen.DeviceModel;
            m_device.PrinterType = chosen.PrinterType;
        }
        m_appliedModel = id;
    }
    if (m_wizard.isNew) m_device.DeviceName = name;
    if (m_found) {
        m_device.Rolls = static_cast<int16_t>(m_found->rolls);
        m_device.IPAddress = m_found->address;
    }
    return true;
}

bool CDeviceStartPage::OnWizardNext() {
    if (!ApplySelection()) return false;
    if (!m_found || m_found->address.empty()) return true;
    m_found.reset();  // it is in the device now, where it may be changed
    m_wizard.SetActivePage(2);
    return false;
}
