/*
 * Supplies icons and small controls for sending jobs: a refusal that leads back to the field, a
 * box for the number of sets and a row of pictures. Two tables turn numbers into icons, one by
 * picture number and one by printer type. DestinationPictures::Show asks Picture, which goes on to
 * PrinterIcon for the one picture that carries a coloured mark.
 */
#include "queues/sendto/send_to_page.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPainter>
#include <QToolTip>

#include "app/controls/file_choosers.h"
#include "app/controls/house_style.h"
#include "app/controls/small_controls.h"

namespace {

constexpr int kPictureSize = 32;
constexpr int kRozPicture = 270;
constexpr struct {
    int number;
    const char* icon;
} kPictures[] = {{259, "printer"}, {269, "roll"},   {268, "fold"}, {265, "queue"}, {260, "folder"}, {262, "file"},
                 {263, "folder"},  {264, "ftp"},    {261, "queue"}, {267, "job"},  {266, "folder"}};

// A number that stands in no table gives an empty icon, and Show then draws an empty picture.
QIcon Picture(int number) {
    if (number == kRozPicture) return PrinterIcon(kPrinterRoz);
    for (const auto& picture : kPictures)
        if (picture.number == number) return HouseIcon(picture.icon);
    return {};
}

constexpr struct {
    int printerType;
    QRgb colour;
} kFamilies[] = {{kPrinterOce, 0xFFD03030},       {kPrinterRoz, 0xFF2F6FD0},    {kPrinterSnmp, 0xFF2F6FD0},
                 {kPrinterXerox, 0xFFC040A0},     {kPrinterHp, 0xFF20A0C8},     {kPrinterHpDesignJet, 0xFF20A0C8},
                 {kPrinterHpPageWide, 0xFF20A0C8}, {kPrinterRicoh, 0xFFE08A20}, {kPrinterXeroxFuji, 0xFF7A55C0},
                 {kPrinterSeiko, 0xFF30A050}};

}  // namespace

QIcon PrinterIcon(int printerType) {
    const QIcon plain = HouseIcon("printer");
    for (const auto& family : kFamilies) {
        if (family.printerType != printerType) continue;
        QIcon marked;
        // Each size is painted on its own instead of being scaled, so that the dot and its rim
        // stay sharp.
        for (const int size : {16, 32, 64}) {
            QPixmap picture = plain.pixmap(QSize(size, size), 1.0);
            QPainter painter(&picture);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(Qt::white, size / 16.0));
            painter.setBrush(QColor(family.colour));
            // At size 32 the dot runs from 16.96 to 30.4 both ways, in the lower right corner. Its
            // rim is 2 wide and reaches 31.4, still inside the picture.
            painter.drawEllipse(QRectF(size * 0.53, size * 0.53, size * 0.42, size * 0.42));
            // Painting has to end before the pixmap is handed to the icon.
            painter.end();
            marked.addPixmap(picture);
        }
        return marked;
    }
    return plain;
}

// The result is false in every case, so a check can return it directly. Line edits and spin boxes
// get their text selected for retyping; other widgets just get the focus and the tip below them.
bool Refuse(QWidget* field, const std::string& text) {
    ShowMessage(text);
    field->setFocus(Qt::OtherFocusReason);
    if (auto* edit = qobject_cast<QLineEdit*>(field)) edit->selectAll();
    if (auto* box = qobject_cast<QAbstractSpinBox*>(field)) box->selectAll();
    QToolTip::showText(field->mapToGlobal(QPoint(0, field->height())), QString::fromStdString(text), field);
    return false;
}

SetsBox::SetsBox() {
    // Typing may go further than the arrows, which stepBy keeps between 1 and 999.
    setRange(0, 99999);
    setValue(1);
}

void SetsBox::stepBy(int steps) {
    // One step down from 1 stays at 1; one step up from a typed 5000 gives 999.
    setValue(std::clamp(value() + steps, 1, 999));
    selectAll();
}

// Qt calls this for text that isn't acceptable, such as an emptied box. The 0 lies within the
// range, but the arrows don't lead to it.
void SetsBox::fixup(QString& text) const { text = "0"; }

DestinationPictures::DestinationPictures() {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    for (CDVStaticImageCtrl*& picture : m_pictures) {
        picture = new CDVStaticImageCtrl;
        picture->setFixedSize(kPictureSize + 4, kPictureSize + 4);
        picture->background = Qt::transparent;
        row->addWidget(picture);
    }
}

void DestinationPictures::Show(int first, int second, int third) {
    const std::array numbers{first, second, third};
    for (size_t i = 0; i < numbers.size(); ++i) {
        // A 0 leaves that picture as it was; it doesn't clear it.
        if (numbers[i] == 0) continue;
        m_pictures[i]->picture = Picture(numbers[i]).pixmap(QSize(kPictureSize, kPictureSize), devicePixelRatioF());
        m_pictures[i]->update();
    }
}
