/*
 * Declares the page for the options of the whole set, which writes to the sheet's record through a
 * reference.
 */
#pragma once

#include "windows/controls/property_page.h"

class CPenInfoSheet;
class DecimalEdit;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QListWidget;
class QSlider;
class QSpinBox;

/// The options of the whole pen set.
class CPenSetControlPage : public CDVPropertyPage {
    Q_OBJECT
public:
    explicit CPenSetControlPage(CPenInfoSheet& sheet);
    void OnInitDialog() override;
    void OnSetActive() override;
    bool ApplyPage() override;

private:
    CPenInfoSheet& m_sheet;
    // Set by the first change after the fields were filled; until then ApplyPage returns without
    // writing.
    bool m_changed = false;
    QListWidget* m_options;
    DecimalEdit *m_minimum, *m_maximum;
    QCheckBox *m_scale, *m_whiteAsBlack, *m_colourDither;
    QComboBox *m_vectorDither, *m_rasterDither;
    QButtonGroup *m_shades, *m_scaling;
    QSlider* m_intensity;
    QSpinBox* m_intensityValue;
};
