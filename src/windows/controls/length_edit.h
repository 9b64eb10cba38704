#pragma once

#include <QDoubleSpinBox>

#include "core/sheet_sizes.h"

/// A number with a point or a comma as its decimal mark, whatever the user's locale.
class DecimalEdit : public QDoubleSpinBox {
public:
    explicit DecimalEdit(QWidget* parent = nullptr);

protected:
    QValidator::State validate(QString& text, int& position) const override;
};

/// A length in whole millimetres or in inches. What the operator left
/// as it was comes back unchanged.
class LengthEdit : public DecimalEdit {
public:
    explicit LengthEdit(QWidget* parent = nullptr);
    void SetInches(double inches, bool metric);
    double Inches() const;

protected:
    QString textFromValue(double value) const override;

private:
    SheetLengthField m_field{0, false};
    double m_firstValue = 0;
};
