/*
 * Shows a device's state as coloured lamps with labels, above a legend and a line for the inks.
 * The constructor builds the whole grid once; later calls change only the lamps, texts and
 * visibility of widgets that already exist. What isn't known is drawn as unknown, which is also
 * how the panel starts.
 */
#include "windows/monitor/device_panel.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>

#include "windows/controls/dialog_parts.h"

namespace {

constexpr int kTextStatus = 399, kTextPrinter = 400, kTextRoll = 401, kTextScanner = 402;
constexpr int kLampSize = 12;

const char* NameOf(int state) { return state == kReady ? "Ready" : state == kNotReady ? "Not Ready" : "Not Available"; }

}  // namespace

StateLamp::StateLamp(int state) {
    setFixedSize(kLampSize + 2, kLampSize + 2);
    m_state = state;
    Show(state);
}

// Other values are turned into kStateUnknown before they are stored, so State() returns one of
// three values and painting needs no further check.
void StateLamp::Show(int state) {
    m_state = state == kReady || state == kNotReady ? state : kStateUnknown;
    // Tells the state in words too, for those who can't go by the colour.
    setToolTip(NameOf(m_state));
    setAccessibleName(NameOf(m_state));
    update();
}

void StateLamp::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor color(m_state == kReady ? 0x2FA84F : m_state == kNotReady ? 0xD8372B : 0xB4B9BF);
    painter.setPen(color.darker(130));
    painter.setBrush(color);
    // The circle runs from 1.5 to 12.5 in a widget 14 wide, which leaves room for the outline on
    // all sides.
    painter.drawEllipse(QRectF(1.5, 1.5, kLampSize - 1, kLampSize - 1));
}

DevicePanel::DevicePanel() {
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setHorizontalSpacing(8);
    grid->setVerticalSpacing(5);
    grid->setColumnStretch(1, 1);
    int row = 0;
    const auto add = [&](const QString& text) {
        Row made{new StateLamp, new QLabel(text)};
        // Roll texts come from outside the panel; as plain text, a '<' in them is shown and not
        // read as markup.
        made.label->setTextFormat(Qt::PlainText);
        made.label->setWordWrap(true);
        grid->addWidget(made.lamp, row, 0);
        grid->addWidget(made.label, row++, 1);
        return made;
    };
    auto* title = new QLabel(ResText(kTextStatus));
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);
    grid->addWidget(title, row++, 0, 1, 2);
    m_printer = add(ResText(kTextPrinter)).lamp;
    // Left without text here, since Clear() at the end writes the default labels.
    for (Row& roll : m_rolls) roll = add({});
    m_scanner = add(ResText(kTextScanner)).lamp;

    auto* legend = new QGridLayout;
    legend->setColumnStretch(1, 1);
    legend->setHorizontalSpacing(8);
    legend->setVerticalSpacing(2);
    int line = 0;
    // These lamps keep their state for good, so no pointer to them is stored.
    for (const int state : {kReady, kStateUnknown, kNotReady}) {
        legend->addWidget(new StateLamp(state), line, 0);
        legend->addWidget(new QLabel(NameOf(state)), line++, 1);
    }
    // A row without widgets, used as a gap.
    grid->setRowMinimumHeight(row++, 6);
    grid->addLayout(legend, row++, 0, 1, 2);
    m_inks = new QLabel;
    m_inks->setTextFormat(Qt::PlainText);
    m_inks->setWordWrap(true);
    grid->setRowMinimumHeight(row++, 6);
    grid->addWidget(m_inks, row, 0, 1, 2);
    // Has to come last, because it uses the rolls, both lamps and the ink label.
    Clear();
}

// Goes through the panel's eight rows, not the list: further lines are ignored, and a missing or
// empty one gets the default label and a grey lamp. With two lines given, the third row (i = 2) is
// labelled with the number 3.
void DevicePanel::ShowRolls(const std::vector<RollLine>& rolls) {
    for (size_t i = 0; i < m_rolls.size(); ++i) {
        const bool isShown = i < rolls.size() && !rolls[i].text.empty();
        m_rolls[i].label->setText(isShown ? QString::fromStdString(rolls[i].text)
                                          : ResText(kTextRoll) + " " + QString::number(i + 1));
        m_rolls[i].lamp->Show(!isShown ? kStateUnknown : rolls[i].empty ? kNotReady : kReady);
    }
}

void DevicePanel::ShowStates(int printer, int scanner) {
    m_printer->Show(printer);
    m_scanner->Show(scanner);
}

void DevicePanel::ShowInks(const std::string& text) {
    m_inks->setText(QString::fromStdString(text));
    // Hidden when there is no text, so an empty label takes no room.
    m_inks->setVisible(!text.empty());
}

void DevicePanel::Clear() {
    ShowRolls({});
    ShowStates(kStateUnknown, kStateUnknown);
    ShowInks({});
}
