/*
 * Edits where a stamp is first placed: one of nine anchors, a rotation and two offsets. Input goes
 * from the controls through the handlers given to OnInput into m_stamp, and Fill takes the other
 * way, from m_stamp into the controls. The stamp keeps its offsets in millimetres while the fields
 * show inches, so both ways convert with the same factor.
 */
#include <QButtonGroup>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSpinBox>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"
#include "windows/jobsettings/stamp_pages.h"

namespace {

// The index is at once the button's id, the value of m_nAnchor and the place in a grid of three
// columns: 5 is "CR", in row 1 and column 2. Another order would give stored stamps another
// anchor.
constexpr const char* kAnchors[] = {"TL", "TC", "TR", "CL", "CC", "CR", "BL", "BC", "BR"};
constexpr float kMillimetresPerInch = 25.4f;

DecimalEdit* MakeOffsetEdit(double largest) {
    auto* edit = new DecimalEdit;
    // Set ahead of the range, whose limits the spin box rounds to its decimals.
    edit->setDecimals(2);
    edit->setRange(0, largest);
    edit->setSingleStep(0.1);
    edit->setSuffix(" in");
    return edit;
}

}  // namespace

CPositionPropertyPage::CPositionPropertyPage(CStampState& stamp, QSizeF sheet, Changed changed)
    : StampPage(stamp, std::move(changed)) {
    auto* placement = new QGroupBox("Initial Placement");
    auto* places = new QGridLayout(placement);
    m_anchors = new QButtonGroup(this);
    for (int i = 0; i < 9; ++i) {
        auto* button = new QPushButton(kAnchors[i]);
        button->setCheckable(true);
        // Else Enter in a field of the dialog could press an anchor button.
        button->setAutoDefault(false);
        m_anchors->addButton(button, i);
        places->addWidget(button, i / 3, i % 3);
    }
    setFocusProxy(m_anchors->button(0));
    places->addWidget(new QLabel("T = Top\nC = Center\nB = Bottom"), 3, 0, 1, 2, Qt::AlignTop);
    places->addWidget(new QLabel("L = Left\nR = Right"), 3, 2, Qt::AlignTop);
    places->setRowStretch(3, 1);

    m_rotation = new QSpinBox;
    m_rotation->setRange(0, 360);
    // A step up from 360 goes on at 0, and one down from 0 at 360.
    m_rotation->setWrapping(true);
    m_rotation->setSuffix("°");
    m_offsetX = MakeOffsetEdit(sheet.width());
    m_offsetY = MakeOffsetEdit(sheet.height());
    auto* tuning = new QGroupBox("Fine Tuning");
    auto* fields = new QGridLayout(tuning);
    int row = 0;
    for (const auto& [caption, field] : {std::pair<const char*, QWidget*>{"Rotation : ", m_rotation},
                                         {"Additional X : ", m_offsetX}, {"Additional Y : ", m_offsetY}}) {
        fields->addWidget(FieldLabel(caption, field), row, 0);
        fields->addWidget(field, row++, 1);
    }

    auto* note = new QGroupBox("Note");
    auto* texts = new QVBoxLayout(note);
    for (const char* text :
         {"This controls the initial placement of the stamp.",
          "Once added to a drawing, the stamp may be adjusted with the position controls in the viewer."}) {
        auto* label = new QLabel(text);
        label->setWordWrap(true);
        texts->addWidget(label);
    }

    m_preview = new CStPositionPane(sheet);
    auto* all = new QGridLayout(this);
    all->addWidget(placement, 0, 0, 2, 1);
    all->addWidget(tuning, 2, 0);
    all->addWidget(new QLabel("Preview"), 0, 1);
    all->addWidget(m_preview, 1, 1, 2, 1);
    all->addWidget(note, 3, 0, 1, 2);
    all->setColumnStretch(1, 1);
    all->setRowStretch(1, 1);

    connect(m_anchors, &QButtonGroup::idClicked, this, OnInput([this](int anchor) { m_stamp.m_nAnchor = anchor; }));
    connect(m_rotation, &QSpinBox::valueChanged, this, OnInput([this](int degrees) { TurnCharacters(degrees); }));
    connect(m_offsetX, &QDoubleSpinBox::valueChanged, this,
            OnInput([this](double inches) { m_stamp.m_fOffsetX = static_cast<float>(inches) * kMillimetresPerInch; }));
    connect(m_offsetY, &QDoubleSpinBox::valueChanged, this,
            OnInput([this](double inches) { m_stamp.m_fOffsetY = static_cast<float>(inches) * kMillimetresPerInch; }));
}

void CPositionPropertyPage::Fill() {
    // setValue emits valueChanged as typing does, so the flag marks these changes as not the
    // operator's.
    const QScopedValueRollback filling(m_filling, true);
    // An anchor without a button leaves the choice as it is.
    if (QAbstractButton* button = m_anchors->button(m_stamp.m_nAnchor)) button->setChecked(true);
    // m_nCharRotation counts tenths of a degree: 900 is shown as 90°.
    m_rotation->setValue(m_stamp.m_nCharRotation / 10);
    // 50.8 is shown as 2.00; an offset below 0 or beyond the sheet is shown as the nearest limit.
    m_offsetX->setValue(static_cast<double>(m_stamp.m_fOffsetX / kMillimetresPerInch));
    m_offsetY->setValue(static_cast<double>(m_stamp.m_fOffsetY / kMillimetresPerInch));
}
