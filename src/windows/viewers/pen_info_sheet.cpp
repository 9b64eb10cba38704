/*
 * Puts the page for a single pen and the page for the whole set on one tabbed sheet; both get the
 * sheet and, through it, the caller's record.
 */
#include "windows/viewers/pen_info_sheet.h"

#include "windows/controls/dialog_parts.h"
#include "windows/viewers/pen_control_page.h"
#include "windows/viewers/pen_info_page.h"

namespace {
constexpr int kTextPenControl = 362;
constexpr int kPageOfSet = 1;
}  // namespace

CPenInfoSheet::CPenInfoSheet(_tagStructPenSet& penSet, int selectedPen, QWidget* parent)
    : CDVTPropertySheet(Kind::Tabs, ResText(kTextPenControl), parent, kPageOfSet),
      m_penSet(penSet), m_selectedPen(selectedPen) {
    AddPage(new CPenInfoPage(*this));
    AddPage(new CPenSetControlPage(*this));
}
