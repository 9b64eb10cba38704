/*
 * Builds the last-step wizard page for a device's print limits, job header and file formats. Load
 * turns the device's values into choices and ticks, and Store reads them back; both going back and
 * finishing store, but only finishing saves. Choose and Chosen are the pair for number boxes: one
 * selects a value, the other reads it. Formats travel as one comma-separated string, split in Load
 * and joined again in Store.
 */
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>

#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/devices/device_wizard_pages.h"

namespace {

constexpr int kTextFormat = 459;
// Both the entries of the list and the words stored in the device, so a name mustn't contain a
// comma.
constexpr const char* kFormats[] = {"TIFF", "CAL", "HPGL", "HPGL2", "CALCOMP", "HPRTL", "PDF", "DWG", "DWF"};
constexpr char kResolutions[] = "100,200,300,360,400,500,600,720";
constexpr struct {
    const char* name;
    int kind;
} kHeaders[] = {{"Oce Job Ticket(OJT)", 1}, {"Oce RCF(RCF)", 2}, {"ROZ Job Ticket", 3},
                {"Xerox PJL", 4},           {"HP PJL", 5},       {"SSL Job Ticket", 6}};

// Both ends are included: 0 to 7 gives eight entries.
QComboBox* Numbers(int first, int last) {
    auto* box = new QComboBox;
    for (int i = first; i <= last; ++i) box->addItem(QString::number(i));
    return box;
}

// A value that isn't offered is added at the end rather than lost: a width of 60 becomes the entry
// after 48.
void Choose(QComboBox& box, int value) {
    const QString text = QString::number(value);
    if (box.findText(text) < 0) box.addItem(text);
    box.setCurrentIndex(box.findText(text));
}

// The fallback is for a box with nothing chosen, such as the resolutions before Load has filled
// them.
int Chosen(const QComboBox& box, int otherwise) {
    return box.currentText().isEmpty() ? otherwise : ToInt(box.currentText().toStdString());
}

}  // namespace

std::string AllPrintFormats() {
    std::string all;
    // The comma goes before each name but the first, giving "TIFF,CAL,HPGL" and so on.
    for (const char* format : kFormats) all += (all.empty() ? "" : ",") + std::string(format);
    return all;
}

CDeviceDefaultsPage::CDeviceDefaultsPage(CDVDeviceWiz& wizard) : DeviceWizardPage(wizard) {
    m_width = Numbers(1, 48);
    m_rolls = Numbers(1, 8);
    m_trays = Numbers(0, 7);
    m_resolution = new QComboBox;
    m_headers = new QComboBox;
    for (const auto& header : kHeaders) m_headers->addItem(header.name, header.kind);
    m_formats = new QListWidget;
    m_formats->setAccessibleName(ResText(kTextFormat));
    for (const char* format : kFormats) m_formats->addItem(format);

    auto* grid = new QGridLayout(this);
    int row = 0;
    for (const auto& [text, box] : {std::pair{"Maximum width (inches)", m_width}, {"Resolution (dpi)", m_resolution},
                                    {"Rolls", m_rolls}, {"Trays", m_trays}, {"Job header", m_headers}}) {
        grid->addWidget(FieldLabel(text, box), row, 0);
        grid->addWidget(box, row++, 1);
    }
    grid->addWidget(FieldLabel(ResText(kTextFormat), m_formats), 0, 2);
    // After five boxes row is 5, so the list covers rows 1 to 5; the last of them is otherwise
    // empty and takes the spare height.
    grid->addWidget(m_formats, 1, 2, row, 1);
    grid->setRowStretch(row, 1);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(2, 1);
    grid->setHorizontalSpacing(16);
}

void CDeviceDefaultsPage::Load() {
    std::vector<std::string> resolutions, formats;
    SplitString(m_wizard.resolutions.empty() ? kResolutions : m_wizard.resolutions, ",", resolutions);
    // Load may run again, and without this the entries would pile up.
    m_resolution->clear();
    for (const std::string& resolution : resolutions) m_resolution->addItem(QString::fromStdString(resolution));
    Choose(*m_width, m_device.MaxPrintWidth);
    Choose(*m_resolution, m_device.MaxResolution);
    Choose(*m_rolls, m_device.Rolls);
    Choose(*m_trays, m_device.Trays);
    // An unknown kind gives -1 and leaves the box without a choice; Store then keeps the device's
    // number.
    m_headers->setCurrentIndex(m_headers->findData(m_device.JobSubmitHeaders));
    m_headers->setEnabled(m_device.PrinterType == kPrinterOce);
    SplitString(m_device.SupportedPrintFormats, ",", formats);
    for (int i = 0; i < m_formats->count(); ++i) {
        QListWidgetItem& item = *m_formats->item(i);
        const bool supported = std::ranges::find(formats, item.text().toStdString()) != formats.end();
        // Setting a state is also what makes the tick box appear.
        item.setCheckState(supported ? Qt::Checked : Qt::Unchecked);
    }
}

void CDeviceDefaultsPage::Store() {
    m_device.MaxPrintWidth = Chosen(*m_width, 36);
    m_device.MaxResolution = Chosen(*m_resolution, 400);
    m_device.Rolls = static_cast<int16_t>(Chosen(*m_rolls, 6));
    m_device.Trays = static_cast<int16_t>(Chosen(*m_trays, 0));
    if (m_headers->currentIndex() >= 0)
        m_device.JobSubmitHeaders = static_cast<int16_t>(m_headers->currentData().toInt());
    // Built anew in the order of the list: "PDF,TIFF" comes back as "TIFF,PDF", and a format that
    // isn't listed is dropped.
    m_device.SupportedPrintFormats.clear();
    for (int i = 0; i < m_formats->count(); ++i) {
        if (m_formats->item(i)->checkState() != Qt::Checked) continue;
        m_device.SupportedPrintFormats +=
            (m_device.SupportedPrintFormats.empty() ? "" : ",") + m_formats->item(i)->text().toStdString();
    }
}

bool CDeviceDefaultsPage::OnWizardBack() {
    Store();
    return true;
}

// The entries must be in the device before it is saved; the result of saving is the page's answer.
bool CDeviceDefaultsPage::OnWizardFinish() {
    Store();
    return m_wizard.SaveDevice();
}
