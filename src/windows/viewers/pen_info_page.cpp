/*
 * Shows one pen of the sheet's set, or the template of all pens, and writes the fields back to it.
 * The sheet holds the selection, and Pen() looks the record up on each call, so another number
 * redirects what is read and written from then on. A choice from a list goes through ApplyPage,
 * which stores the fields, and then through ShowPen, which fills them again from the record. A
 * width that can't be read stops this path before anything is stored.
 */
#include "windows/viewers/pen_info_page.h"

#include <QColorDialog>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

#include "core/typed_number.h"
#include "drawing/pen_codes.h"
#include "drawing/units.h"
#include "windows/controls/dialog_parts.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/viewers/pen_preview.h"
#include "windows/viewers/pen_set_model.h"

namespace {

constexpr int kPresetWidths = 64;
constexpr double kWidest = 100'000;
// The presets run from 0.060 over 0.130 up to 0.06 + 63 * 0.07 = 4.470.
constexpr double kFirstWidth = 0.06, kWidthStep = 0.07;

// Used for the list entries and for the test in ApplyPage whether the width was edited, so both
// must round alike.
QString WidthText(double width) { return QString::number(width, 'f', 3); }

// The first number of a pair is the text, the second the code that is kept as item data and stored
// in the pen.
QComboBox* TextList(std::initializer_list<std::pair<int, int>> textsAndValues) {
    auto* list = new QComboBox;
    for (const auto& [text, value] : textsAndValues) list->addItem(ResText(text), value);
    return list;
}

/// Unknown codes show the list's entry for them.
void Select(QComboBox& list, int value, int otherwise) {
    // A line style of 9, for example, is not in its list and shows the entry for 0, whose code the
    // next ApplyPage stores.
    const int found = list.findData(value);
    list.setCurrentIndex(found >= 0 ? found : list.findData(otherwise));
}

/// The list with two arrows that go through it.
QWidget* WithArrows(QComboBox* list) {
    auto* both = new QWidget;
    auto* row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->setSpacing(1);
    row->addWidget(list, 1);
    for (const int step : {-1, 1}) {
        auto* arrow = new QToolButton;
        arrow->setArrowType(step < 0 ? Qt::UpArrow : Qt::DownArrow);
        arrow->setAutoRepeat(true);
        arrow->setFocusPolicy(Qt::NoFocus);  // the arrow keys of the list do the same
        // A list emits activated only for the operator's own choice, not for setCurrentIndex. The
        // page listens to that signal, so the arrow has to send it. At either end of the list
        // nothing is sent.
        QObject::connect(arrow, &QToolButton::clicked, list, [list, step] {
            const int next = list->currentIndex() + step;
            if (next < 0 || next >= list->count()) return;
            list->setCurrentIndex(next);
            emit list->activated(next);
        });
        row->addWidget(arrow);
    }
    return both;
}

}  // namespace

CPenInfoPage::CPenInfoPage(CPenInfoSheet& sheet)
    : CDVPropertyPage("Pen Settings"),
      m_sheet(sheet),
      m_number(new QComboBox),
      m_width(new QComboBox),
      m_unit(new QComboBox),
      m_lineStyle(TextList({{503, 0}, {504, 1}, {505, 2}, {506, 3}, {507, 4}})),
      m_join(TextList({{508, 0}, {509, 4096}, {510, 8192}})),
      m_endCap(TextList({{508, 0}, {511, 512}, {512, 256}})),
      m_grey(new QComboBox),
      m_effect(TextList({{513, kEffectTransparent}, {514, kEffectOpaque}, {515, kEffectXor}})),
      m_preview(new CPenPreviewWnd) {
    auto* colour = new QPushButton("Pick Color");
    auto* grid = new QGridLayout(this);
    // The row counter lives in the lambda and moves on with each call. The label belongs to the
    // list even where the field is the list with its arrows.
    auto add = [grid, row = 0](const char* text, QComboBox* list, QWidget* field) mutable {
        grid->addWidget(FieldLabel(text, list), row, 0);
        grid->addWidget(field, row++, 1);
    };
    add("Pen number", m_number, WithArrows(m_number));
    add("Width", m_width, WithArrows(m_width));
    add("Unit", m_unit, m_unit);
    add("Line type", m_lineStyle, m_lineStyle);
    add("Join style", m_join, m_join);
    add("End cap style", m_endCap, m_endCap);
    add("Pattern", m_grey, m_grey);
    add("Effect", m_effect, m_effect);
    grid->addWidget(m_preview, 0, 2, 5, 1);
    grid->addWidget(colour, 5, 2, Qt::AlignLeft);
    grid->setColumnStretch(2, 1);
    grid->setColumnMinimumWidth(1, 150);
    grid->setHorizontalSpacing(12);
    // The eight fields take rows 0 to 7; the empty row 8 takes the spare height.
    grid->setRowStretch(8, 1);
    connect(colour, &QPushButton::clicked, this, &CPenInfoPage::PickColour);
}

void CPenInfoPage::OnInitDialog() {
    m_number->addItem(ResText(502), CPenInfoSheet::kAllPens);
    // The template comes first, so pen 0 is in row 1. The number is therefore looked up by item
    // data, not by row.
    for (int i = 0; i < _tagStructPenSet::kPens; ++i) m_number->addItem(QString::number(i), i);
    for (int i = 0; i < kPresetWidths; ++i) m_width->addItem(WidthText(kFirstWidth + i * kWidthStep));
    m_width->setEditable(true);
    m_width->setCompleter(nullptr);  // it would turn a typed 0.5 into 0.55
    m_width->setInsertPolicy(QComboBox::NoInsert);
    for (const WidthUnit& unit : WidthUnits()) m_unit->addItem(unit.text, unit.unit);
    // The count is read before the entry is added, so the data equals the position, from 0.
    for (const GreyLevel& level : GreyLevels()) m_grey->addItem(level.name, m_grey->count());

    connect(m_number, &QComboBox::activated, this, [this] {
        // The fields still belong to the old pen and must be stored before SelectPen changes what
        // Pen() returns. When the width is refused, the list goes back to the old number.
        if (!ApplyPage()) return m_number->setCurrentIndex(m_number->findData(m_sheet.SelectedPen()));
        m_sheet.SelectPen(m_number->currentData().toInt());
        ShowPen();
    });
    const auto take = [this] {
        if (ApplyPage()) ShowPen();
    };
    // ShowPen sets these lists without causing activated, so it does not run take again.
    for (QComboBox* list : {m_width, m_unit, m_lineStyle, m_join, m_endCap, m_grey, m_effect})
        connect(list, &QComboBox::activated, this, take);
    // What can't be read stays as it was typed, to be refused when it is used.
    connect(m_width->lineEdit(), &QLineEdit::editingFinished, this, [this, take] {
        if (TypedWidth()) take();
    });
    ShowPen();
}

void CPenInfoPage::OnSetActive() {
    m_sheet.SetHeader("Pen Settings", "How one pen of the set draws.");
    // The other page may have changed the options that enable the fields. A width that can't be
    // read is left standing.
    if (TypedWidth()) ShowPen();
}

PenEntry& CPenInfoPage::Pen() {
    const int pen = m_sheet.SelectedPen();
    return pen == CPenInfoSheet::kAllPens ? m_sheet.PenSet().defaultPen : m_sheet.PenSet().Pen(pen);
}

void CPenInfoPage::ShowPen() {
    const PenEntry& pen = Pen();
    m_number->setCurrentIndex(m_number->findData(m_sheet.SelectedPen()));
    const QString width = WidthText(pen.width);
    // A width without an entry gets one, as the list is set by index.
    if (m_width->findText(width) < 0) m_width->addItem(width);
    m_width->setCurrentIndex(m_width->findText(width));
    m_width->setEditText(width);
    Select(*m_unit, pen.widthUnit, kUnitMillimetre);
    Select(*m_lineStyle, pen.lineStyle, 0);
    Select(*m_join, pen.join, 0);
    Select(*m_endCap, pen.endCap, 0);
    Select(*m_grey, pen.greyIndex, 0);
    // The codes 7 and 13 have no entry of their own and are shown as kEffectXor and kEffectOpaque.
    Select(*m_effect, pen.effect == 7 ? kEffectXor : pen.effect == 13 ? kEffectOpaque : pen.effect, kEffectTransparent);
    m_preview->Show(pen);

    // While the template of all pens is shown, the options of the set decide what can be changed.
    const struct {
        uint32_t options;
        std::initializer_list<QWidget*> fields;
    } kFields[] = {{kWidthFromDrawing, {m_width, m_unit}},
                   {kLineTypeFromDrawing, {m_lineStyle}},
                   {kFillFromDrawing, {m_grey}},
                   {kCapsFromDrawing, {m_join, m_endCap}},
                   {kMergeFromDrawing, {m_effect}}};
    // A single pen has all these fields enabled. For the template, flags with just
    // kCapsFromDrawing leave join and end cap enabled and disable the other five.
    for (const auto& [option, fields] : kFields)
        for (QWidget* field : fields)
            field->setEnabled(m_sheet.SelectedPen() != CPenInfoSheet::kAllPens ||
                              (m_sheet.PenSet().defaultPen.flags & option) != 0);
}

Result<double> CPenInfoPage::TypedWidth() const {
    auto width = ReadTypedNumber(m_width->currentText().toStdString(), m_unit->currentText().toStdString());
    // Written as a negated range so that a NaN, for which both comparisons are false, is refused
    // too.
    if (width && !(width.Value() >= 0 && width.Value() <= kWidest)) return Error{"A pen can't have this width."};
    return width;
}

bool CPenInfoPage::ApplyPage() {
    PenEntry& pen = Pen();
    // The list shows rounded widths.
    if (m_width->currentText() != WidthText(pen.width)) {
        // A width of 0.12345 is shown as 0.123 and, when left alone, stays 0.12345. A refusal
        // comes before the first store, so the pen keeps all its old values.
        const Result<double> width = TypedWidth();
        if (!width) return Refuse(m_width, width.Failure().text);
        pen.width = static_cast<float>(width.Value());
    }
    pen.widthUnit = m_unit->currentData().toInt();
    pen.lineStyle = m_lineStyle->currentData().toInt();
    pen.join = m_join->currentData().toInt();
    pen.endCap = m_endCap->currentData().toInt();
    pen.greyIndex = m_grey->currentData().toInt();
    pen.effect = m_effect->currentData().toInt();
    return true;
}

void CPenInfoPage::PickColour() {
    const QColor colour = QColorDialog::getColor(ToQColor(Pen().colour), this);
    // A cancelled dialog gives an invalid colour. The fields are stored first because ShowPen
    // fills them again and would drop a width that was just typed.
    if (!colour.isValid() || !ApplyPage()) return;
    Pen().colour = ToColourRef(colour);
    ShowPen();
}
