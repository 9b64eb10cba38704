#pragma once

#include <QGroupBox>
#include <array>
#include <vector>

#include "devices/device_interface.h"

class CRollInfoCtrl;
class QRadioButton;

/// From which roll a printer takes the media.
class RollChoice : public QGroupBox {
public:
    static constexpr int kMostRolls = 8;
    RollChoice();
    /// Without a list: the printer hasn't told of its rolls (yet).
    void ShowRolls(const CDeviceInfo* device, const std::vector<_tagMediaInfo>* media);
    /// JobRoll or the number of a roll. One that the printer hasn't told of is believed until it tells.
    void Choose(int roll);
    int Chosen() const;
    QWidget* Automatic() const;
    /// The width of the chosen roll: -1 when it is not known.
    float Width() const;
    int Unit() const;

private:
    struct Roll {
        QRadioButton* button;
        CRollInfoCtrl* info;
    };
    const Roll* ChosenRoll() const;
    QRadioButton *m_automatic, *m_manual;
    std::array<Roll, kMostRolls> m_rolls;
    bool m_hasTold = false;
};
