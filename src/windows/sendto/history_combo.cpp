#include "windows/sendto/history_combo.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QScrollBar>
#include <QStyle>

#include "core/settings.h"

namespace {
constexpr int kMostEntries = 32;
}

CHistoryWideCombo::CHistoryWideCombo(std::string name) : m_name(std::move(name)) {
    setEditable(true);
    setCompleter(nullptr);  // it would turn a typed path into another one
    setInsertPolicy(NoInsert);
    setMaxVisibleItems(16);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(20);
    addItems(QString::fromStdString(CSettingsManager().GetHistory(m_name))
                 .split('|', Qt::SkipEmptyParts)
                 .mid(0, kMostEntries));
    setCurrentIndex(-1);
}

std::string CHistoryWideCombo::Text() const { return currentText().trimmed().toStdString(); }

void CHistoryWideCombo::Choose(const std::string& text) {
    const QString shown = QString::fromStdString(text);
    if (findText(shown, Qt::MatchFixedString | Qt::MatchCaseSensitive) < 0) insertItem(0, shown);
    setCurrentIndex(findText(shown, Qt::MatchFixedString | Qt::MatchCaseSensitive));
}

void CHistoryWideCombo::Remember() {
    QStringList entries{currentText().trimmed()};
    for (int i = 0; i < count() && entries.size() < kMostEntries; ++i)
        if (itemText(i) != entries[0]) entries << itemText(i);
    CSettingsManager().SetHistory(m_name, entries.join('|').toStdString());
}

void CHistoryWideCombo::showPopup() {
    int widest = 0;
    for (int i = 0; i < count(); ++i) widest = std::max(widest, fontMetrics().horizontalAdvance(itemText(i)));
    view()->setMinimumWidth(widest + style()->pixelMetric(QStyle::PM_ScrollBarExtent) +
                            fontMetrics().horizontalAdvance('0'));
    QComboBox::showPopup();
}
