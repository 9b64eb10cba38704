#include "windows/frame/typed_text.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QPointer>

namespace {

/// The list in whose cell the operator types.
QAbstractItemView* ListOfOpenCell() {
    const QWidget* const field = QApplication::focusWidget();
    for (QWidget* each = field ? field->parentWidget() : nullptr; each && !each->isWindow();
         each = each->parentWidget())
        if (auto* const list = qobject_cast<QAbstractItemView*>(each)) return list;
    return nullptr;
}

}  // namespace

bool TakeTypedText() {
    if (const QPointer<QAbstractItemView> list = ListOfOpenCell()) {
        list->setFocus(Qt::ShortcutFocusReason);
        // What was typed is taken once the cell is closed.
        if (list) QApplication::sendPostedEvents(list, QEvent::MetaCall);
        return !ListOfOpenCell();
    }
    // Other fields of panes tell their text when they are left.
    const QPointer<QWidget> field = QApplication::focusWidget();
    if (!field || !field->inherits("QLineEdit")) return true;
    field->clearFocus();
    if (field && !QApplication::focusWidget()) field->setFocus(Qt::ShortcutFocusReason);
    return true;
}
