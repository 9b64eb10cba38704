#pragma once

#include <QDialog>
#include <QStringList>
#include <QVariant>

class QLabel;
class QLineEdit;
class QComboBox;
class QSpinBox;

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
    /// Text: shown as dots.
    void SetSecret();

    QString GetValue() const;
    /// -1: none.
    int ChosenIndex() const;

private:
    Mode m_mode = kText;
    QLabel *m_prompt, *m_note;
    QLineEdit* m_text;
    QSpinBox* m_number;
    QComboBox* m_list;
};
