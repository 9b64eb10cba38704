/*
 * Number boxes that take a comma for the point ("2,5" becomes "2.5") and, for lengths, convert
 * from and to inches through SheetLengthField.
 */
#include "windows/controls/length_edit.h"

DecimalEdit::DecimalEdit(QWidget* parent) : QDoubleSpinBox(parent) { setLocale(QLocale::c()); }

QValidator::State DecimalEdit::validate(QString& text, int& position) const {
    text.replace(',', '.');
    return QDoubleSpinBox::validate(text, position);
}

LengthEdit::LengthEdit(QWidget* parent) : DecimalEdit(parent) {
    setDecimals(4);
    setRange(0, 16384);
    setMinimumWidth(fontMetrics().horizontalAdvance("-0000.0000") + 24);
}

void LengthEdit::SetInches(double inches, bool metric) {
    m_field = SheetLengthField(inches, metric);
    setValue(m_field.Shown());
    // Read back after rounding to four decimals, so that Inches() can recognise an untouched value
    // and convert the unrounded one.
    m_firstValue = value();
}

double LengthEdit::Inches() const {
    // The box rounds what it shows.
    return m_field.ToInches(value() == m_firstValue ? m_field.Shown() : value());
}

QString LengthEdit::textFromValue(double value) const {
    QString text = QString::number(value, 'f', decimals());
    while (text.endsWith('0')) text.chop(1);
    // "12.0000" has become "12." by now.
    if (text.endsWith('.')) text.chop(1);
    return text;
}
