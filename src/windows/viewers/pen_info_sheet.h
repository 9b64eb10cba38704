#pragma once

#include "drawing/pen_set.h"
#include "windows/controls/property_sheet.h"

/// Edits a pen set: one of its pens, or the template ("All Pens"), and the options of the whole set. It works on the
/// caller's record, which is to be used only when the sheet was confirmed.
class CPenInfoSheet : public CDVTPropertySheet {
public:
    static constexpr int kAllPens = -1;

    CPenInfoSheet(_tagStructPenSet& penSet, int selectedPen, QWidget* parent);

    _tagStructPenSet& PenSet() { return m_penSet; }
    int SelectedPen() const { return m_selectedPen; }
    void SelectPen(int pen) { m_selectedPen = pen; }

private:
    _tagStructPenSet& m_penSet;
    int m_selectedPen;
};
