#pragma once

#include <functional>
#include <span>
#include <vector>

#include "windows/controls/length_edit.h"
#include "windows/controls/property_page.h"
#include "windows/jobsettings/job_options.h"

class QBoxLayout;
class QButtonGroup;
class QCheckBox;
class QLineEdit;

/// A length from 0 to 2000 in the operator's unit, with two digits. What was left as it was comes back unchanged;
/// what is typed beyond the range is kept, so that it can be refused.
class InchEdit : public DecimalEdit {
public:
    explicit InchEdit(bool metric);
    void SetInches(double inches);
    double Inches() const;
    /// Within the range, or left as it was.
    bool IsUsable() const;
    /// Begins anew at 0 behind the largest length.
    void stepBy(int steps) override;

private:
    const double m_unit;  // of them make an inch
    double m_inches = 0, m_shown = 0;
};

/// A page of the job settings. Each control stands for one option: it is filled when the page is first shown and read
/// when the sheet applies the page.
class OptionsPage : public CDVPropertyPage {
public:
    void OnInitDialog() override;
    /// Refuses a length that isn't usable.
    bool OnKillActive() override;
    bool ApplyPage() override;

protected:
    struct Choice {
        const char* caption;
        int value;
    };

    OptionsPage(const char* caption, JobOptions& options, bool metric);
    /// The text fits a stored field of this many bytes.
    QLineEdit* AddText(size_t width, std::function<std::string()> get, std::function<void(const std::string&)> set);
    QLineEdit* AddText(size_t width, std::string JobOptions::*option);
    QCheckBox* AddFlag(const char* caption, bool JobOptions::*option);
    InchEdit* AddLength(double JobOptions::*option);
    /// Radio buttons; none is chosen for another value, which then stays.
    QButtonGroup* AddChoice(QLayout* layout, std::span<const Choice> choices, int JobOptions::*option);
    void Bind(std::function<void()> fill, std::function<void()> store) {
        m_bindings.push_back({std::move(fill), std::move(store)});
    }
    /// The operator changed something.
    void Changed();

    JobOptions& m_options;
    const bool m_metric;

private:
    struct Binding {
        std::function<void()> fill, store;
    };
    std::vector<Binding> m_bindings;
    bool m_filling = false;
};
