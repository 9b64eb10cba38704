#pragma once

#include <QDoubleSpinBox>

#include "app/core/sheet_sizes.h"

/// A length in whole millimetres or in inches. Takes "8.5" and "8,5" whatever the user's locale. What the operator left
/// as it was comes back unchanged.
class LengthEdit : public QDoubleSpinBox {
public:
    explicit LengthEdit(QWidget* parent = nullptr);
    void SetInches(double inches, bool metric);
    double Inches() const;

protected:
    QString textFromValue(double value) const override;
    QValidator::State validate(QString& text, int& position) const override;

private:
    SheetLengthField m_field{0, false};
    double m_firstValue = 0;
};
