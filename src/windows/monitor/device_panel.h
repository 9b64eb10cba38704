#pragma once

#include <QWidget>
#include <array>

#include "windows/monitor/device_texts.h"

class QLabel;

/// A dot that tells a state: green ready, red not ready, grey not available.
class StateLamp : public QWidget {
public:
    explicit StateLamp(int state = kStateUnknown);
    /// ReadyState; others count as unknown.
    void Show(int state);
    int State() const { return m_state; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int m_state = kStateUnknown;
};

/// The rolls, the printer, the scanner and the inks of the connected device.
class DevicePanel : public QWidget {
public:
    DevicePanel();
    void ShowRolls(const std::vector<RollLine>& rolls);
    void ShowStates(int printer, int scanner);
    void ShowInks(const std::string& text);
    /// No device.
    void Clear();

private:
    struct Row {
        StateLamp* lamp;
        QLabel* label;
    };
    std::array<Row, 8> m_rolls;
    StateLamp *m_printer, *m_scanner;
    QLabel* m_inks;
};
