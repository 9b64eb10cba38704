/*
 * Ties the controls of a settings page to the fields of JobOptions. The Add functions make a
 * control, connect its signal to Changed and register two functions with Bind: one puts the option
 * into the control, the other reads it back. OnInitDialog runs the first of each pair and
 * ApplyPage the second, in the order of registration. InchEdit gives lengths in inches however
 * they are shown, and OnKillActive refuses those that can't be used.
 */
#include "windows/jobsettings/options_page.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLayout>
#include <QLineEdit>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QValidator>
#include <algorithm>

#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/preferences_sheet.h"

namespace {

constexpr double kLargestLength = 2000;
constexpr double kLargestTyped = 99999.99;  // a field ignores the key that would lead beyond its range

class FieldValidator : public QValidator {
public:
    FieldValidator(size_t width, QObject* parent) : QValidator(parent), m_width(width) {}
    // Less than the width, not equal to it, so that one byte stays free behind the text. The size
    // is that of the stored form, which can differ from the number of characters that setMaxLength
    // counts.
    State validate(QString& text, int&) const override {
        return ToStored(text.toStdString()).size() < m_width ? Acceptable : Invalid;
    }

private:
    const size_t m_width;
};

}  // namespace

InchEdit::InchEdit(bool metric) : m_unit(metric ? 25.4 : 1) {
    setDecimals(2);
    setRange(-kLargestTyped, kLargestTyped);
    setSuffix(metric ? " mm" : " in");
}

// The spin box rounds to two digits, so m_shown is read back after the value is set. In
// millimetres 0.3333 inches is 8.46582, shown as 8.47; while 8.47 stands, Inches gives 0.3333 and
// not 0.33346.
void InchEdit::SetInches(double inches) {
    setValue(inches * m_unit);
    m_inches = inches;
    m_shown = value();
}

double InchEdit::Inches() const { return value() == m_shown ? m_inches : value() / m_unit; }

// A stored length outside the range, such as -1, passes as long as it isn't touched, so it doesn't
// bar the operator from leaving the page.
bool InchEdit::IsUsable() const { return value() == m_shown || (value() >= 0 && value() <= kLargestLength); }

// From 1999.5 a step up gives 2000.5 and so 0; from 0.5 a step down would give -0.5 and is held at
// 0.
void InchEdit::stepBy(int steps) {
    const double stepped = value() + steps;
    setValue(stepped >= kLargestLength ? 0 : std::max(stepped, 0.0));
    selectAll();
}

OptionsPage::OptionsPage(const char* caption, JobOptions& options, bool metric)
    : CDVPropertyPage(caption), m_options(options), m_metric(metric) {}

void OptionsPage::OnInitDialog() {
    // Setting a spin box emits valueChanged just as typing does; the flag keeps Changed from
    // marking the sheet meanwhile.
    const QScopedValueRollback filling(m_filling, true);
    for (const Binding& binding : m_bindings) binding.fill();
}

bool OptionsPage::OnKillActive() {
    // The whole page is searched, so lengths that a derived page makes without AddLength are
    // checked as well.
    for (QDoubleSpinBox* box : findChildren<QDoubleSpinBox*>())
        if (auto* length = dynamic_cast<InchEdit*>(box); length && length->isEnabled() && !length->IsUsable())
            return Refuse(length, Format("Enter a number between 0 and %.0f.", kLargestLength));
    return true;
}

bool OptionsPage::ApplyPage() {
    for (const Binding& binding : m_bindings) binding.store();
    return true;
}

void OptionsPage::Changed() {
    if (!m_filling) MarkSheetChanged(*this);
}

QLineEdit* OptionsPage::AddText(size_t width, std::function<std::string()> get,
                                std::function<void(const std::string&)> set) {
    auto* edit = new QLineEdit;
    edit->setMaxLength(static_cast<int>(width) - 1);
    edit->setValidator(new FieldValidator(width, edit));
    edit->setMinimumWidth(edit->fontMetrics().averageCharWidth() * 24);
    connect(edit, &QLineEdit::textEdited, this, &OptionsPage::Changed);
    Bind([=] {
            edit->setText(QString::fromStdString(get()));
            edit->setCursorPosition(0);
        },
        [=] { set(edit->text().toStdString()); });
    return edit;
}

QLineEdit* OptionsPage::AddText(size_t width, std::string JobOptions::*option) {
    return AddText(width, [this, option] { return m_options.*option; },
                   [this, option](const std::string& text) { m_options.*option = text; });
}

QCheckBox* OptionsPage::AddFlag(const char* caption, bool JobOptions::*option) {
    auto* box = new QCheckBox(caption);
    connect(box, &QCheckBox::clicked, this, &OptionsPage::Changed);
    Bind([=, this] { box->setChecked(m_options.*option); }, [=, this] { m_options.*option = box->isChecked(); });
    return box;
}

InchEdit* OptionsPage::AddLength(double JobOptions::*option) {
    auto* edit = new InchEdit(m_metric);
    connect(edit, &QDoubleSpinBox::valueChanged, this, &OptionsPage::Changed);
    Bind([=, this] { edit->SetInches(m_options.*option); },
         [=, this] {
             if (edit->IsUsable()) m_options.*option = edit->Inches();  // a disabled field isn't refused
         });
    return edit;
}

QButtonGroup* OptionsPage::AddChoice(QLayout* layout, std::span<const Choice> choices, int JobOptions::*option) {
    auto* group = new QButtonGroup(this);
    for (const Choice& choice : choices) {
        auto* button = new QRadioButton(choice.caption);
        // The value serves as the button's id and has to be 0 or more: Qt takes -1 as a request
        // for an id of its own, and checkedId gives -1 when nothing is chosen.
        group->addButton(button, choice.value);
        layout->addWidget(button);
    }
    connect(group, &QButtonGroup::idClicked, this, &OptionsPage::Changed);
    Bind([=, this] {
            if (QAbstractButton* button = group->button(m_options.*option)) button->setChecked(true);
        },
        [=, this] {
            if (group->checkedId() >= 0) m_options.*option = group->checkedId();
        });
    return group;
}
