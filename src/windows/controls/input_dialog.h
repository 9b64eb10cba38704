#pragma once

#include <QDialog>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <string>

#include "platform/result.h"

class QLabel;
class QLineEdit;
class QComboBox;
class NumberBox;

/// Asks for one value: a text, a whole number or a choice from a list.
class CGenInputDlg : public QDialog {
public:
    enum Mode { kText = 0, kNumber = 1, kList = 2 };
    explicit CGenInputDlg(QWidget* parent = nullptr);

    void SetInput(Mode mode, const QString& prompt, const QString& initial = {});
    void SetNote(const QString& note);
    /// Number: the allowed values and the one shown at first.
    void SetRange(int low, int high, int position);
    /// List: the items, each with its data when there are as many. Nothing is chosen at first.
    void SetItems(const QStringList& items, const QVariantList& data = {});
    void SetChosen(int index);
    /// Text: OK is refused, with the reason beside the field, as long as the check fails.
    void SetCheck(std::function<Status(const std::string& text)> check) { m_check = std::move(check); }
    /// Text: shown as dots.
    void SetSecret();

    QString GetValue() const;
    /// -1: none.
    int ChosenIndex() const;

    void accept() override;

private:
    Mode m_mode = kText;
    std::function<Status(const std::string&)> m_check;
    QLabel *m_prompt, *m_note;
    QLineEdit* m_text;
    NumberBox* m_number;
    QComboBox* m_list;
};
