/*
 * Declares the page that edits the selected pen, or the template, directly in the sheet's set.
 */
#pragma once

#include "platform/result.h"
#include "windows/controls/property_page.h"

class CPenInfoSheet;
class CPenPreviewWnd;
class QComboBox;
struct PenEntry;

/// One pen of the sheet's pen set.
class CPenInfoPage : public CDVPropertyPage {
    Q_OBJECT
public:
    explicit CPenInfoPage(CPenInfoSheet& sheet);
    void OnInitDialog() override;
    void OnSetActive() override;
    bool ApplyPage() override;

private:
    // Refers to the record selected now; after SelectPen it has to be fetched again.
    PenEntry& Pen();
    // An error when the width is unreadable or out of range.
    Result<double> TypedWidth() const;
    void ShowPen();
    void PickColour();

    CPenInfoSheet& m_sheet;
    QComboBox *m_number, *m_width, *m_unit, *m_lineStyle, *m_join, *m_endCap, *m_grey, *m_effect;
    CPenPreviewWnd* m_preview;
};
