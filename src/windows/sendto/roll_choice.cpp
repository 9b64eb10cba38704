/*
 * Offers the sources of media as one set of radio buttons: automatic, manual feed, or one of eight
 * numbered rolls with its media shown beside it. ShowRolls() takes what is known of the printer
 * and decides which rolls can be ticked, Choose() ticks one from outside, and Chosen(), Width()
 * and Unit() read the answer back from the ticked button, so no separate choice is stored.
 * ShowRolls() should come before Choose(), because m_hasTold settles whether an unknown roll is
 * accepted.
 */
#include "windows/sendto/roll_choice.h"

#include <QGridLayout>
#include <QRadioButton>

#include "platform/text.h"
#include "records/job_records.h"
#include "windows/controls/small_controls.h"

namespace {

constexpr int kStateLoaded = 1, kStateOther = 2;
constexpr int kInches = 2;

// The size stands in for a missing description and is cut to 18 characters: kind "Bond", size "36
// in" and weight "20" give "Bond 36 in-20".
QString MediaLabel(const _tagMediaInfo& media) {
    const std::string& name = media.description.empty() ? media.size : media.description;
    QString label = QString::fromStdString(media.mediaKind) + ' ' + QString::fromStdString(name).left(18);
    if (!media.weight.empty()) label += '-' + QString::fromStdString(media.weight);
    return label.trimmed();
}

bool IsLoaded(const _tagMediaInfo& media) {
    return !media.mediaKind.empty() && !SameNoCase(media.state, "Empty") && !SameNoCase(media.state, "None");
}

}  // namespace

RollChoice::RollChoice() : QGroupBox("Media") {
    auto* grid = new QGridLayout(this);
    m_automatic = new QRadioButton("Auto roll");
    m_manual = new QRadioButton("Manual feed");
    m_automatic->setChecked(true);
    grid->addWidget(m_automatic, 0, 0, 1, 2);
    grid->addWidget(m_manual, 0, 2, 1, 2);
    for (int i = 0; i < static_cast<int>(m_rolls.size()); ++i) {
        m_rolls[static_cast<size_t>(i)] = {new QRadioButton(QString("Roll %1").arg(i + 1)), new CRollInfoCtrl};
        const Roll& roll = m_rolls[static_cast<size_t>(i)];
        // Rolls 1 to 4 go down the left side and 5 to 8 down the right: i = 5 is Roll 6, in row 2
        // and column 2.
        const int column = i < 4 ? 0 : 2;
        grid->addWidget(roll.button, 1 + i % 4, column);
        grid->addWidget(roll.info, 1 + i % 4, column + 1);
    }
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);
    ShowRolls(nullptr, nullptr);
}

void RollChoice::ShowRolls(const CDeviceInfo* device, const std::vector<_tagMediaInfo>* media) {
    const int most = static_cast<int>(m_rolls.size());
    const int own = device ? device->Rolls : 0;
    m_hasTold = media != nullptr;
    // A printer that doesn't know its number of rolls shows all that it told of.
    int shown = media && own <= 0 && device->PrinterType != kPrinterRoz ? most : std::clamp(own, 0, most);
    // Four rolls with a list of two entries show two. The loop reads the list at i, so shown must
    // not exceed its size.
    if (media) shown = std::min(shown, static_cast<int>(media->size()));
    for (int i = 0; i < most; ++i) {
        const Roll& roll = m_rolls[static_cast<size_t>(i)];
        const _tagMediaInfo* entry = media && i < shown ? &(*media)[static_cast<size_t>(i)] : nullptr;
        const bool usable = i < shown && !(entry && SameNoCase(entry->feedKind, "Manual"));
        roll.button->setEnabled(usable);
        roll.info->setEnabled(usable);
        if (!usable)
            roll.info->SetRollInfo({}, "Empty", 0, -1, kInches);
        else if (entry)
            roll.info->SetRollInfo({}, MediaLabel(*entry), IsLoaded(*entry) ? kStateLoaded : kStateOther, entry->width,
                                   entry->unit);
        else
            roll.info->SetRollInfo({}, "Standard", kStateOther, -1, kInches);
        roll.info->update();
        if (!usable && roll.button->isChecked()) m_automatic->setChecked(true);
    }
}

void RollChoice::Choose(int roll) {
    if (roll == kJobRollAutomatic) m_automatic->setChecked(true);
    if (roll == kJobRollManualFeed) m_manual->setChecked(true);
    if (roll < 1 || roll > static_cast<int>(m_rolls.size())) return;
    QRadioButton* button = m_rolls[static_cast<size_t>(roll - 1)].button;
    if (!m_hasTold) button->setEnabled(true);
    // isEnabledTo() leaves out the state of the box itself and its parents, so a roll can be
    // chosen while they are disabled. A roll that the printer's list ruled out is ignored, and the
    // former choice stays.
    if (button->isEnabledTo(this)) button->setChecked(true);
}

const RollChoice::Roll* RollChoice::ChosenRoll() const {
    for (const Roll& roll : m_rolls)
        if (roll.button->isChecked()) return &roll;
    return nullptr;
}

int RollChoice::Chosen() const {
    if (m_automatic->isChecked()) return kJobRollAutomatic;
    if (m_manual->isChecked()) return kJobRollManualFeed;
    const Roll* roll = ChosenRoll();
    return roll ? static_cast<int>(roll - m_rolls.data()) + 1 : kJobRollNone;
}

QWidget* RollChoice::Automatic() const { return m_automatic; }
float RollChoice::Width() const { return ChosenRoll() ? ChosenRoll()->info->RollWidth() : -1; }
int RollChoice::Unit() const { return ChosenRoll() ? ChosenRoll()->info->Value() : kInches; }
