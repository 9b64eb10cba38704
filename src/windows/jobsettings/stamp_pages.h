#pragma once

#include <QWidget>
#include <functional>

#include "windows/jobsettings/stamp_preview.h"

class DecimalEdit;
class QAbstractButton;
class QButtonGroup;
class QComboBox;
class QLabel;
class QListWidget;
class QPlainTextEdit;
class QSpinBox;

/// A page of the stamp editor. Controls change the stamp only when the operator uses them.
class StampPage : public QWidget {
public:
    using Changed = std::function<void()>;
    /// The controls from the stamp.
    virtual void Fill() = 0;

protected:
    StampPage(CStampState& stamp, Changed changed) : m_stamp(stamp), m_changed(std::move(changed)) {}
    /// Calls change(value) and then tells the sheet, but not while the page fills its controls.
    template <class Change>
    auto OnInput(Change change) {
        return [this, change](auto&&... value) {
            if (m_filling) return;
            change(value...);
            m_changed();
        };
    }
    void TurnCharacters(int degrees);

    CStampState& m_stamp;
    const Changed m_changed;
    bool m_filling = false;
};

/// Text, font, rotation, spacing and fill.
class CStampPropertyPage : public StampPage {
public:
    CStampPropertyPage(CStampState& stamp, Changed changed);
    void Fill() override;
    void ShowPreview();
    QSizeF StampSize() const { return m_preview->StampSize(); }

private:
    void OnTextChanged();
    void OnOptionClicked(int row, bool checked);
    void OnChooseFont();
    void ShowOptions();
    void ShowFont();
    void ShowRotation();

    QPlainTextEdit* m_text;
    QListWidget* m_options;
    QSpinBox *m_charRotation, *m_baselineRotation;
    DecimalEdit *m_charSpacing, *m_lineSpacing;
    QLabel *m_fontName, *m_fontSize;
    QComboBox* m_pattern;
    CStPreviewPane* m_preview;
};

/// The first place on the sheet.
class CPositionPropertyPage : public StampPage {
public:
    CPositionPropertyPage(CStampState& stamp, QSizeF sheet, Changed changed);
    void Fill() override;
    void ShowPreview(QSizeF stampSize) { m_preview->SetStamp(m_stamp, stampSize); }

private:
    QButtonGroup* m_anchors;
    QSpinBox* m_rotation;
    DecimalEdit *m_offsetX, *m_offsetY;
    CStPositionPane* m_preview;
};
