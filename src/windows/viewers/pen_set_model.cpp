/*
 * Holds one complete pen set and presents it as a table with a row for each pen. What differs
 * between columns stands in a table of functions; data() and setData() treat the special columns
 * themselves and leave the rest to it. Changes by the operator end in ShowChange(), which
 * refreshes the views and emits Edited, whereas SetPenSet() and SetWidthUnit() don't count as
 * edits. Each width stays in the unit stored with its pen and is converted only for showing.
 * PenSetToSave() brings the dependent fields into line in a copy.
 */
#include "windows/viewers/pen_set_model.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "drawing/pen_codes.h"
#include "drawing/units.h"

namespace {

using Pen = PenEntry;

// A null text or set means that data() or setData() must deal with the column before it reaches
// this table; there is no check at the call. The copy function is needed in every row, because
// CopyCell() calls it for any column.
struct ColumnTable {
    const char* title;
    int width;
    QStringList (*choices)();                      // null: no list
    std::string (*text)(const Pen&);               // null: made by data()
    void (*set)(Pen&, const std::string& text);    // for lists
    void (*copy)(Pen& to, const Pen& from);
};

template <size_t N>
QStringList List(const char* const (&names)[N]) {
    return {std::begin(names), std::end(names)};
}

QStringList GreyNames() {
    QStringList names;
    for (const GreyLevel& level : GreyLevels()) names << level.name;
    return names;
}

// Number and pattern are two views of the same field, so both columns copy it alike.
void CopyGrey(Pen& to, const Pen& from) { to.greyIndex = from.greyIndex; }

// By CPenSetModel::Column.
const ColumnTable kColumns[] = {
    {"Pen", 62, nullptr, nullptr, nullptr, [](Pen& to, const Pen& from) { to.enabled = to.drawn = from.drawn; }},
    {"# Number", 72, nullptr, nullptr, nullptr, CopyGrey},
    {"Pattern", 100, GreyNames, [](const Pen& pen) { return GreyLevelName(pen.greyIndex); },
     [](Pen& pen, const std::string& text) { pen.greyIndex = GreyIndexFromName(text); }, CopyGrey},
    {"Shape", 80,
     [] {
         return List({"Round", "Flat", "Square"});
     },
     [](const Pen& pen) { return EndCapName(pen.endCap); },
     [](Pen& pen, const std::string& text) { pen.endCap = EndCapFromName(text); },
     [](Pen& to, const Pen& from) { to.endCap = from.endCap; }},
    {nullptr, 96, nullptr, nullptr, nullptr,
     [](Pen& to, const Pen& from) { to.width = from.width, to.widthUnit = from.widthUnit; }},
    {"Effect", 96,
     [] {
         return List({"Transparent", "Opaque", "XOR"});
     },
     [](const Pen& pen) { return EffectName(pen.effect); },
     [](Pen& pen, const std::string& text) { pen.effect = EffectFromName(text); },
     [](Pen& to, const Pen& from) { to.effect = from.effect; }},
    {"Line Style", 96,
     [] {
         return List({"Solid", "Dash", "Dot", "DashDot", "DashDotDot"});
     },
     [](const Pen& pen) { return LineStyleName(pen.lineStyle); },
     [](Pen& pen, const std::string& text) { pen.lineStyle = LineStyleFromName(text); },
     [](Pen& to, const Pen& from) { to.lineStyle = from.lineStyle; }},
    {"Join Style", 80,
     [] {
         return List({"Round", "Bevel", "Miter"});
     },
     [](const Pen& pen) { return JoinName(pen.join); },
     [](Pen& pen, const std::string& text) { pen.join = JoinFromName(text); },
     [](Pen& to, const Pen& from) { to.join = from.join; }},
    {"RGB Color", 160, nullptr,
     [](const Pen& pen) {
         const QColor colour = ToQColor(pen.colour);
         return QString("(%1,%2,%3)").arg(colour.red()).arg(colour.green()).arg(colour.blue()).toStdString();
     },
     nullptr, [](Pen& to, const Pen& from) { to.colour = from.colour; }},
};
// Checks only the count. The rows must also stand in the order of the enum, which the compiler
// can't tell.
static_assert(std::size(kColumns) == CPenSetModel::kColumnCount);

// A width already in the shown unit isn't multiplied, so it shows without conversion error. Pixels
// drop trailing zeros, 2 giving "2"; other units have four decimals, 0.35 giving "0.3500".
QString WidthText(const Pen& pen, int unit) {
    const int stored = FindWidthUnit(pen.widthUnit).unit;
    const double width = stored == unit ? pen.width : pen.width * GetUnitFactor(stored, unit);
    return unit == kUnitPixel ? QString::number(width, 'g', 6) : QString::number(width, 'f', 4);
}

}  // namespace

// Red is in the lowest byte, then green, then blue: 0x00FF8000 gives (0,128,255). The top byte is
// ignored here and comes back as zero from ToColourRef().
QColor ToQColor(uint32_t colour) { return QColor(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF); }
uint32_t ToColourRef(const QColor& colour) {
    return static_cast<uint32_t>(colour.red() | colour.green() << 8 | colour.blue() << 16);
}

CPenSetModel::CPenSetModel(QObject* parent) : QAbstractTableModel(parent), m_unit(kUnitMillimetre) {
    CreateEmptyPenTable(m_penSet);
}

void CPenSetModel::SetPenSet(const _tagStructPenSet& penSet) {
    beginResetModel();
    m_penSet = penSet;
    endResetModel();
}

_tagStructPenSet CPenSetModel::PenSetToSave() const {
    _tagStructPenSet saved = m_penSet;
    // The table shows and edits every row, including those beyond the count of the file that was
    // read, so all must be counted.
    saved.penCount = _tagStructPenSet::kPens;
    for (int i = 0; i < _tagStructPenSet::kPens; ++i) {
        Pen& pen = saved.pens[i];
        // The drawn flag decides; both flags are saved as the same 0 or 1, whatever other value
        // was read.
        pen.enabled = pen.drawn = pen.drawn != 0;
        pen.penNumber = i;
        // copy() writes no terminating zero. Clearing the whole field first and copying at most
        // its size less one guarantees one, and leaves no rest of a longer old name.
        std::memset(pen.patternName, 0, sizeof pen.patternName);
        GreyLevelName(pen.greyIndex).copy(pen.patternName, sizeof pen.patternName - 1);
    }
    return saved;
}

void CPenSetModel::SetWidthUnit(int unit) {
    // Takes the unit of the entry found, not the argument, so m_unit is always one that the list
    // of units knows. No stored width changes, only heading and texts.
    m_unit = FindWidthUnit(unit).unit;
    emit headerDataChanged(Qt::Horizontal, kWidth, kWidth);
    emit dataChanged(index(0, kWidth), index(rowCount() - 1, kWidth));
}

QStringList CPenSetModel::Choices(int column) {
    return kColumns[column].choices ? kColumns[column].choices() : QStringList();
}

int CPenSetModel::ColumnWidth(int column) { return kColumns[column].width; }

bool CPenSetModel::AreAllDrawn() const {
    return std::ranges::all_of(m_penSet.pens, [](const Pen& pen) { return pen.drawn != 0; });
}

void CPenSetModel::SetAllDrawn(bool drawn) {
    for (Pen& pen : m_penSet.pens) pen.enabled = pen.drawn = drawn;
    ShowChange(0, rowCount() - 1);
}

void CPenSetModel::CopyCell(const QModelIndex& cell, int firstRow) {
    // The source is copied because its own row may be among those written. A width brings its unit
    // along, so the pens agree whatever is shown.
    const Pen from = m_penSet.pens[cell.row()];
    for (int i = firstRow; i < _tagStructPenSet::kPens; ++i) kColumns[cell.column()].copy(m_penSet.pens[i], from);
    ShowChange(firstRow, rowCount() - 1);
}

void CPenSetModel::ShowChange(int firstRow, int lastRow) {
    // All columns are reported, since one field can show in two of them. From the last row "Apply
    // Down" passes 256 as the first row, and then there is no range to report.
    if (firstRow <= lastRow) emit dataChanged(index(firstRow, 0), index(lastRow, kColumnCount - 1));
    // The check box in this heading sums up all pens, so a change to one can alter it.
    emit headerDataChanged(Qt::Horizontal, kPen, kPen);
    emit Edited();
}

// The colour has two forms: a QColor for editing, which swatch and dialog use, and the "(r,g,b)"
// text for display. In the other columns both roles give the same value.
QVariant CPenSetModel::data(const QModelIndex& index, int role) const {
    const int column = index.column();
    const Pen& pen = m_penSet.pens[index.row()];
    if (role == Qt::CheckStateRole && column == kPen) return pen.drawn ? Qt::Checked : Qt::Unchecked;
    if (role == Qt::TextAlignmentRole && (column == kGreyIndex || column == kWidth))
        return QVariant(Qt::AlignRight | Qt::AlignVCenter);
    if (role == Qt::EditRole && column == kColour) return ToQColor(pen.colour);
    if (role != Qt::DisplayRole && role != Qt::EditRole) return {};
    // The row is the pen's number here; the number in the record is set to match on saving.
    if (column == kPen) return index.row();
    if (column == kGreyIndex) return pen.greyIndex;
    if (column == kWidth) return WidthText(pen, m_unit);
    return QString::fromStdString(kColumns[column].text(pen));
}

bool CPenSetModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    // An equal value is no edit: it emits nothing and leaves the document unmodified.
    if (value == data(index, role)) return false;
    Pen& pen = m_penSet.pens[index.row()];
    switch (index.column()) {
        case kPen: pen.enabled = pen.drawn = value.toInt() == Qt::Checked; break;
        case kGreyIndex: pen.greyIndex = std::clamp(value.toInt(), 0, 16); break;
        case kWidth: {
            // Negative input becomes 0, as does text that is no number. In pixels the fraction is
            // cut, not rounded: 2.9 becomes 2.
            const double width = std::max(value.toDouble(), 0.0);
            pen.width = static_cast<float>(m_unit == kUnitPixel ? std::trunc(width) : width);
            // What was typed is meant in the shown unit, so the pen takes over that unit, even if
            // it had another before.
            pen.widthUnit = m_unit;
            break;
        }
        case kColour: pen.colour = ToColourRef(value.value<QColor>()); break;
        default: kColumns[index.column()].set(pen, value.toString().toStdString());
    }
    ShowChange(index.row(), index.row());
    return true;
}

QVariant CPenSetModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    // The title of the width column is null in the table, because it names the current unit.
    return section == kWidth ? FindWidthUnit(m_unit).heading : kColumns[section].title;
}

Qt::ItemFlags CPenSetModel::flags(const QModelIndex& index) const {
    const Qt::ItemFlags flags = QAbstractTableModel::flags(index);
    // Only checkable, not editable: a click on the box changes it, and no editor opens over the
    // pen's number.
    if (index.column() == kPen) return flags | Qt::ItemIsUserCheckable;
    return index.column() == kColour ? flags : flags | Qt::ItemIsEditable;  // colours have a dialog
}
