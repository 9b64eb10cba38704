/*
 * Edits the options that hold for a whole pen set, on a page of two columns. The constructor
 * builds the widgets, OnInitDialog fills them from the sheet's set and connects their signals
 * afterwards, and from then on a change sets m_changed and runs ApplyPage. That writes the fields
 * straight into the sheet's record, which the other page reads too, so there is no separate step
 * for taking them over. A check box is tied to its flag by position alone: row i of the list
 * belongs to kOptions[i].
 */
#include "windows/viewers/pen_control_page.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>

#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"
#include "windows/viewers/pen_info_sheet.h"

namespace {

struct OptionText {
    int text;
    PenSetOption option;
};
// The rows are made in this order, and reading and writing use the same index, so an entry may
// move or be added here without a change elsewhere.
constexpr OptionText kOptions[] = {{230, kWidthFromDrawing},    {231, kColourFromDrawing}, {232, kLineTypeFromDrawing},
                                   {233, kCapsFromDrawing},     {234, kFillFromDrawing},   {235, kMergeFromDrawing},
                                   {236, kShadedHalftone}};

/// Two buttons with the values 0 and 1.
QButtonGroup* Choice(QFormLayout& form, const QString& first, const QString& second) {
    // The group belongs to the box that holds the form. The ids come from the number of buttons
    // already in it, 0 and then 1, and are what the pen set stores.
    auto* group = new QButtonGroup(form.parentWidget());
    for (const QString& text : {first, second}) {
        auto* button = new QRadioButton(text);
        group->addButton(button, static_cast<int>(group->buttons().size()));
        form.addRow(button);
    }
    return group;
}

// A width beyond 0 to 100 is cut to that range when the field is filled; the set keeps its own
// value until something on the page is changed.
DecimalEdit* PixelEdit() {
    auto* edit = new DecimalEdit;
    edit->setRange(0, 100);
    return edit;
}

}  // namespace

CPenSetControlPage::CPenSetControlPage(CPenInfoSheet& sheet)
    : CDVPropertyPage("Pen Controls"), m_sheet(sheet), m_options(new QListWidget), m_minimum(PixelEdit()),
      m_maximum(PixelEdit()), m_scale(new QCheckBox("Scale Pen Widths")),
      m_whiteAsBlack(new QCheckBox("Render White pen as Black Pen")),
      m_colourDither(new QCheckBox("Render drawing in Color and dither to BW")), m_vectorDither(new QComboBox),
      m_rasterDither(new QComboBox), m_intensity(new QSlider(Qt::Horizontal)), m_intensityValue(new QSpinBox) {
    // The form gets the box as its parent, which Choice needs to find an owner for its button
    // group.
    const auto group = [](const char* title, QLayout* into) {
        auto* box = new QGroupBox(title);
        into->addWidget(box);
        return new QFormLayout(box);
    };
    auto* columns = new QHBoxLayout(this);
    auto* left = new QVBoxLayout;
    auto* right = new QVBoxLayout;
    columns->addLayout(left, 1);
    columns->addLayout(right, 1);

    QFormLayout* form = group("Drawing", left);
    for (const OptionText& option : kOptions) new QListWidgetItem(ResText(option.text).trimmed(), m_options);
    // The size hints come from the rows, so the list has to be filled first. With rows 18 pixels
    // high, the seven options make 7 * 18 + 30 = 156 pixels.
    m_options->setMinimumWidth(m_options->sizeHintForColumn(0) + 50);
    m_options->setFixedHeight(m_options->sizeHintForRow(0) * static_cast<int>(std::size(kOptions)) + 30);
    form->addRow(m_options);
    form = group("Pen Widths", left);
    form->addRow(FieldLabel("Min. Width (pixels)", m_minimum), m_minimum);
    form->addRow(FieldLabel("Max. Width (pixels)", m_maximum), m_maximum);
    form->addRow(m_scale);
    left->addStretch();

    form = group("Vector Files", right);
    m_vectorDither->addItems({"Shades of gray", "Error Diffusion", "Fine Dots", "GS Type", "Custom1"});
    form->addRow(FieldLabel("Dither Type", m_vectorDither), m_vectorDither);
    m_shades = Choice(*form, "Use 16 shaded patterns (dark)", "Use 64 shaded patterns (light)");
    form->addRow(m_whiteAsBlack);
    form->addRow(m_colourDither);
    form = group("Raster Files", right);
    // The position counts: entry 0 is stored as 1, entry 1 as 2. The vector list above stores its
    // index as it is.
    m_rasterDither->addItems({"Error Diffusion Dither", "Ordered Dither", "Clustered Dither"});
    form->addRow(FieldLabel("Dither Type", m_rasterDither), m_rasterDither);
    auto* intensity = new QHBoxLayout;
    m_intensity->setRange(1, 100);
    m_intensity->setTickInterval(10);
    m_intensity->setTickPosition(QSlider::TicksBelow);
    m_intensityValue->setRange(1, 100);
    intensity->addWidget(m_intensity, 1);
    intensity->addWidget(m_intensityValue);
    form->addRow(FieldLabel("Intensity", m_intensity), intensity);
    m_scaling = Choice(*form, "Line Drawings (Black preservation)", "Photos && Screens");
    right->addStretch();
}

// The fields are filled before the signals are connected. Otherwise the first setter would run
// ApplyPage, which would overwrite the set with fields that are still empty.
void CPenSetControlPage::OnInitDialog() {
    const _tagStructPenSet& penSet = m_sheet.PenSet();
    for (int i = 0; i < m_options->count(); ++i)
        m_options->item(i)->setCheckState(penSet.FromDrawing(kOptions[i].option) ? Qt::Checked : Qt::Unchecked);
    m_options->setCurrentRow(0);
    m_minimum->setValue(penSet.minimumWidth);
    m_maximum->setValue(penSet.maximumWidth);
    m_scale->setChecked(penSet.scaleWidths != 0);
    m_whiteAsBlack->setChecked(penSet.whiteAsBlack != 0);
    m_colourDither->setChecked(penSet.colourDither != 0);
    m_vectorDither->setCurrentIndex(penSet.vectorDither);
    // A stored 0 gives index -1, which selects nothing; ApplyPage would turn that into 1.
    m_rasterDither->setCurrentIndex(penSet.rasterDither - 1);
    m_shades->button(penSet.fineShades != 0)->setChecked(true);
    m_scaling->button(penSet.rasterScaling != 0)->setChecked(true);
    m_intensity->setValue(penSet.intensity);
    m_intensityValue->setValue(penSet.intensity);

    // At once: the other page goes by the options.
    const auto changed = [this] {
        m_changed = true;
        ApplyPage();
    };
    connect(m_options, &QListWidget::itemChanged, this, changed);
    for (const DecimalEdit* edit : {m_minimum, m_maximum}) connect(edit, &QDoubleSpinBox::valueChanged, this, changed);
    for (const QCheckBox* box : {m_scale, m_whiteAsBlack, m_colourDither})
        connect(box, &QCheckBox::toggled, this, changed);
    for (const QComboBox* list : {m_vectorDither, m_rasterDither})
        connect(list, &QComboBox::currentIndexChanged, this, changed);
    // One click fires this twice, for the button that goes off and the one that goes on. Both runs
    // write the full state.
    for (const QButtonGroup* group : {m_shades, m_scaling}) connect(group, &QButtonGroup::idToggled, this, changed);
    // The two follow each other without an endless loop, because a setter emits nothing when the
    // value stays the same. A typed value reaches ApplyPage through the slider.
    connect(m_intensity, &QSlider::valueChanged, m_intensityValue, &QSpinBox::setValue);
    connect(m_intensityValue, &QSpinBox::valueChanged, m_intensity, &QSlider::setValue);
    connect(m_intensity, &QSlider::valueChanged, this, changed);
}

void CPenSetControlPage::OnSetActive() {
    m_sheet.SetHeader("Pen Controls", "What the whole pen set leaves to the drawing, and how it is rendered.");
}

/// Untouched, the page changes nothing: its fields may round.
bool CPenSetControlPage::ApplyPage() {
    if (!m_changed) return true;
    _tagStructPenSet& penSet = m_sheet.PenSet();
    // Starts from zero so that cleared rows lose their flag. With the first and third row ticked,
    // the result is kWidthFromDrawing | kLineTypeFromDrawing.
    penSet.defaultPen.flags = 0;
    for (int i = 0; i < m_options->count(); ++i)
        if (m_options->item(i)->checkState() == Qt::Checked) penSet.defaultPen.flags |= kOptions[i].option;
    penSet.minimumWidth = static_cast<float>(m_minimum->value());
    penSet.maximumWidth = static_cast<float>(m_maximum->value());
    penSet.scaleWidths = m_scale->isChecked();
    penSet.whiteAsBlack = m_whiteAsBlack->isChecked();
    penSet.colourDither = m_colourDither->isChecked();
    // A list without a selection has index -1, which is raised to 0 here and ends as 1 for the
    // raster list.
    penSet.vectorDither = static_cast<int16_t>(std::max(m_vectorDither->currentIndex(), 0));
    penSet.rasterDither = static_cast<int16_t>(std::max(m_rasterDither->currentIndex(), 0) + 1);
    penSet.fineShades = m_shades->checkedId() == 1;
    penSet.rasterScaling = m_scaling->checkedId() == 1;
    penSet.intensity = m_intensity->value();
    return true;
}
