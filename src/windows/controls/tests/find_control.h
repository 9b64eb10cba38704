/*
 * Finds controls for the tests by the name an operator sees, trying labels first, then accessible
 * names and button texts.
 */
#pragma once

#include <QAbstractButton>
#include <QLabel>
#include <QWidget>
#include <stdexcept>

/// The visible control that an operator would call by this name.
template <class Control>
Control* Find(QWidget& window, const QString& name) {
    // Mnemonic marks are removed before comparing, so tests give plain names.
    for (QLabel* label : window.findChildren<QLabel*>())
        if (label->isVisible() && label->text().remove('&') == name)
            if (auto* control = qobject_cast<Control*>(label->buddy())) return control;
    for (Control* control : window.findChildren<Control*>()) {
        if (!control->isVisible()) continue;
        if (control->accessibleName() == name) return control;
        if constexpr (std::is_base_of_v<QAbstractButton, Control>)
            if (control->text().remove('&') == name) return control;
    }
    // Throwing instead of returning null lets callers use the result directly.
    throw std::runtime_error("no control " + name.toStdString());
}
inline void Click(QWidget& window, const QString& name) { Find<QAbstractButton>(window, name)->click(); }
