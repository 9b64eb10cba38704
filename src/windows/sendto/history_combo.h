#pragma once

#include <QComboBox>
#include <string>

/// The name under which the queues are remembered.
inline constexpr char kQueueHistory[] = "HistoryPrintQueue";

/// An editable box that remembers what was used, the last one first, under a name in the user's settings. Its list is
/// as wide as its widest entry.
class CHistoryWideCombo : public QComboBox {
public:
    explicit CHistoryWideCombo(std::string name);
    std::string Text() const;
    /// Makes it the shown one.
    void Choose(const std::string& text);
    /// Puts the shown text first in the history and stores that.
    void Remember();
    void showPopup() override;

private:
    const std::string m_name;
};
