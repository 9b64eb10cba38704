/*
 * Lets the operator choose between placement by two offsets and by a position, with a preview.
 * m_placedBy holds the kind in force, and the two check boxes mirror it. A click on them goes
 * through AfterPlacementClick to Show, which sets the boxes, the enabled controls and the preview;
 * Store later writes the options for that kind alone.
 */
#include <QButtonGroup>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

#include "windows/jobsettings/image_preview.h"
#include "windows/jobsettings/job_pages.h"

namespace {

// The index is the button's id and the value of m_options.placement, so the order is fixed: 5,
// "Middle Right", stands in row 1 and column 2. The loop below reads a caption for each id under
// kJobPlaceTitleBlock, which therefore can't be more than 9.
constexpr const char* kPositions[] = {"Top Left",     "Top Center",  "Top Right",     "Middle Left", "Center",
                                      "Middle Right", "Bottom Left", "Bottom Center", "Bottom Right"};

}  // namespace

CJobShiftingDlg::CJobShiftingDlg(JobOptions& options, bool metric) : OptionsPage("Job::Shifting", options, metric) {
    m_byOffset = new QCheckBox("Placement Offset");
    // Not made by AddLength, whose binding would store an offset even while the placement is by
    // position.
    m_x = new InchEdit(metric);
    m_y = new InchEdit(metric);
    for (InchEdit* edit : {m_x, m_y}) connect(edit, &QDoubleSpinBox::valueChanged, this, &CJobShiftingDlg::Changed);
    auto* tryOut = new QPushButton("Apply");
    tryOut->setToolTip("Shows the offsets in the preview");
    tryOut->setAutoDefault(false);
    auto* offsets = new QFormLayout;
    offsets->setContentsMargins(22, 0, 0, 12);
    offsets->addRow("Horizontal", m_x);
    offsets->addRow("Vertical", m_y);
    offsets->addRow(QString(), tryOut);

    m_byPosition = new QCheckBox("Place Automatically");
    m_positions = new QButtonGroup(this);
    auto* positions = new QGridLayout;
    positions->setContentsMargins(22, 0, 0, 0);
    for (int i = 0; i <= kJobPlaceTitleBlock; ++i) {
        auto* button = new QRadioButton(i == kJobPlaceTitleBlock ? "Title Block" : kPositions[i]);
        m_positions->addButton(button, i);
        positions->addWidget(button, i / 3, i % 3);
    }

    m_preview = new CImagePreview;
    auto* controls = new QVBoxLayout;
    controls->addWidget(m_byOffset);
    controls->addLayout(offsets);
    controls->addWidget(m_byPosition);
    controls->addLayout(positions);
    controls->addStretch();
    auto* all = new QHBoxLayout(this);
    all->addLayout(controls);
    all->addWidget(m_preview, 1);

    const auto connectBox = [this](QCheckBox* box, PlacedBy placedBy) {
        // The click has already turned the box; Show sets both anew from the resulting kind. Its
        // setChecked doesn't emit clicked, so this doesn't run again.
        connect(box, &QCheckBox::clicked, this, [=, this](bool ticked) {
            Show(AfterPlacementClick(m_placedBy, placedBy, ticked));
            Changed();
        });
    };
    connectBox(m_byOffset, PlacedBy::Offset);
    connectBox(m_byPosition, PlacedBy::Position);
    connect(m_positions, &QButtonGroup::idClicked, this, [this] {
        Show(m_placedBy);
        Changed();
    });
    connect(tryOut, &QPushButton::clicked, this, [this] {
        Show(m_placedBy);
        Changed();
    });
    connect(m_byOffset, &QCheckBox::toggled, tryOut, &QWidget::setEnabled);
    Bind([this] {
            m_x->SetInches(m_options.offsetX);
            m_y->SetInches(m_options.offsetY);
            if (QAbstractButton* button = m_positions->button(m_options.placement)) button->setChecked(true);
            // Last, since Show reads the offsets and the chosen button for the preview.
            Show(PlacementOf(m_options.placement));
        },
        [this] { Store(); });
}

void CJobShiftingDlg::Show(PlacedBy placedBy) {
    m_placedBy = placedBy;
    m_byOffset->setChecked(placedBy == PlacedBy::Offset);
    m_byPosition->setChecked(placedBy == PlacedBy::Position);
    // OnKillActive passes over disabled offsets, so an unusable one doesn't matter while the
    // position counts.
    for (QWidget* edit : {m_x, m_y}) edit->setEnabled(placedBy == PlacedBy::Offset);
    for (QAbstractButton* button : m_positions->buttons()) button->setEnabled(placedBy == PlacedBy::Position);
    if (placedBy == PlacedBy::Offset) m_preview->SetPlacementOffset({m_x->Inches(), m_y->Inches()});
    const int position = m_positions->checkedId();
    // The title block is previewed at the top right; without a chosen button the preview stays as
    // it is.
    if (placedBy == PlacedBy::Position && position >= 0)
        m_preview->SetAnchor(position == kJobPlaceTitleBlock ? CImagePreview::kTopRight : position);
}

// By position, the stored offsets stay as they were. With no position chosen, or neither kind in
// force, placement keeps its old value.
void CJobShiftingDlg::Store() {
    if (m_placedBy == PlacedBy::Offset) {
        m_options.offsetX = m_x->Inches();
        m_options.offsetY = m_y->Inches();
        m_options.placement = kJobPlaceByOffset;
    }
    if (m_placedBy == PlacedBy::Position && m_positions->checkedId() >= 0)
        m_options.placement = m_positions->checkedId();
}
