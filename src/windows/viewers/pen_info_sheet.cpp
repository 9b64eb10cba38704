#include "viewers/pen_info_sheet.h"

#include "app/controls/dialog_parts.h"
#include "viewers/pen_control_page.h"
#include "viewers/pen_info_page.h"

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
