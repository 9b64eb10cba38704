#pragma once

#include <QWidget>

/// One page of a sheet or wizard. The constructor builds the controls; they are filled when the page is first shown.
class CDVPropertyPage : public QWidget {
public:
    explicit CDVPropertyPage(const QString& caption) : m_caption(caption) {}

    /// In a tree sheet a path: "Application::General".
    QString Caption() const { return m_caption; }
    /// A page never shown has nothing to apply.
    bool WasShown() const { return m_shown; }
    /// For the sheet: fills the page the first time, then tells it.
    void Activate() {
        if (!m_shown) OnInitDialog();
        m_shown = true;
        OnSetActive();
    }

    /// Fills the controls, once.
    virtual void OnInitDialog() {}
    /// Each time the page comes to the front.
    virtual void OnSetActive() {}
    /// False keeps the page in front.
    virtual bool OnKillActive() { return true; }
    /// Wizards: false keeps the sheet as it is. To go elsewhere, the page tells the sheet and answers false.
    virtual bool OnWizardBack() { return true; }
    virtual bool OnWizardNext() { return true; }
    virtual bool OnWizardFinish() { return true; }
    /// Writes the controls back into what the page edits; false when that failed.
    virtual bool ApplyPage() { return false; }
    /// What could not be written then, and why; may be empty.
    virtual QString Failure() const { return {}; }

private:
    QString m_caption;
    bool m_shown = false;
};
