/*
 * Supplies two controls for the pages of the send sheet: a field for the number of sets and a row
 * of three pictures. SetsBox holds a wider range than IsUsable() accepts, so that a page can see a
 * wrong entry and refuse it. DestinationPictures turns numbers into icons.
 */
#include "windows/sendto/send_to_page.h"

#include <QHBoxLayout>

#include "devices/device_record.h"
#include "windows/controls/house_style.h"
#include "windows/controls/printer_icon.h"
#include "windows/controls/small_controls.h"

namespace {

constexpr int kPictureSize = 32;
constexpr int kRozPicture = 270;
constexpr struct {
    int number;
    const char* icon;
} kPictures[] = {{259, "printer"}, {269, "roll"},   {268, "fold"}, {265, "queue"}, {260, "folder"}, {262, "file"},
                 {263, "folder"},  {264, "ftp"},    {261, "queue"}, {267, "job"},  {266, "folder"}};

QIcon Picture(int number) {
    if (number == kRozPicture) return PrinterIcon(kPrinterRoz);
    for (const auto& picture : kPictures)
        if (picture.number == number) return HouseIcon(picture.icon);
    return {};
}

}  // namespace

SetsBox::SetsBox() {
    setRange(0, 99999);
    setValue(1);
}

// Steps lead back into the usable range even from a typed value: 0 up gives 1, and 5000 down gives
// 999.
void SetsBox::stepBy(int steps) {
    setValue(std::clamp(value() + steps, 1, 999));
    selectAll();
}

// An emptied field becomes 0, which IsUsable() refuses, instead of falling back to the number
// before.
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
        if (numbers[i] == 0) continue;
        m_pictures[i]->picture = Picture(numbers[i]).pixmap(QSize(kPictureSize, kPictureSize), devicePixelRatioF());
        m_pictures[i]->update();
    }
}
