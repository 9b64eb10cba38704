/*
 * Watches the events of the whole application and swaps English texts for their translations just
 * before they are seen. The filter hands widgets and actions to the Translate functions, which
 * look up the present text and write back only a different one. Nothing is remembered: a text is
 * looked up afresh at each painting, so one that is set later is found as well.
 */
#include "windows/controls/translated_windows.h"

#include <QAbstractButton>
#include <QAction>
#include <QActionEvent>
#include <QApplication>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTabBar>

#include "platform/translation.h"

namespace {

/// Sets only what changes: setting a text asks for the next painting.
template <class Set>
void Translate(const QString& text, Set set) {
    if (text.isEmpty()) return;
    const QString translated = QString::fromStdString(Translated(text.toStdString()));
    if (translated != text) set(translated);
}

void TranslateAction(QAction& action) {
    // Setting the text raises ActionChanged again and leads back here; the chain ends as soon as a
    // lookup changes nothing.
    Translate(action.text(), [&](const QString& text) { action.setText(text); });
    // Without one of its own an action shows its text.
    Translate(action.toolTip(), [&](const QString& text) { action.setToolTip(text); });
}

void TranslateHeader(QHeaderView& header) {
    QAbstractItemModel* model = header.model();
    // A header may have no model yet. One whose model doesn't accept header texts keeps what it
    // has.
    for (int i = 0; model && i < header.count(); ++i)
        Translate(model->headerData(i, header.orientation()).toString(),
                  [&](const QString& text) { model->setHeaderData(i, header.orientation(), text); });
}

void TranslateWidget(QWidget& widget) {
    Translate(widget.windowTitle(), [&](const QString& text) { widget.setWindowTitle(text); });
    Translate(widget.toolTip(), [&](const QString& text) { widget.setToolTip(text); });
    Translate(widget.accessibleName(), [&](const QString& text) { widget.setAccessibleName(text); });
    // Labels and buttons have no common base with a text, hence the generic parameter.
    const auto setText = [&](auto* control) {
        Translate(control->text(), [&](const QString& text) { control->setText(text); });
    };
    if (auto* label = qobject_cast<QLabel*>(&widget)) {
        setText(label);
    } else if (auto* button = qobject_cast<QAbstractButton*>(&widget)) {
        setText(button);
    } else if (auto* group = qobject_cast<QGroupBox*>(&widget)) {
        Translate(group->title(), [&](const QString& text) { group->setTitle(text); });
    } else if (auto* menu = qobject_cast<QMenu*>(&widget)) {
        Translate(menu->title(), [&](const QString& text) { menu->setTitle(text); });
    } else if (auto* edit = qobject_cast<QLineEdit*>(&widget)) {
        // Only the hint of an empty field is translated; its text belongs to the operator.
        Translate(edit->placeholderText(), [&](const QString& text) { edit->setPlaceholderText(text); });
    } else if (auto* tabs = qobject_cast<QTabBar*>(&widget)) {
        for (int i = 0; i < tabs->count(); ++i)
            Translate(tabs->tabText(i), [&](const QString& text) { tabs->setTabText(i, text); });
    } else if (auto* header = qobject_cast<QHeaderView*>(&widget)) {
        TranslateHeader(*header);
    }
}

/// Texts are there when a control is shown first; those that are set later come with its next painting.
class Translator : public QObject {
public:
    using QObject::QObject;
    // Called for objects of all kinds, so others than widgets are turned away first. The answer is
    // false throughout, which lets the event go on to its receiver.
    bool eventFilter(QObject* object, QEvent* event) override {
        auto* widget = object->isWidgetType() ? static_cast<QWidget*>(object) : nullptr;
        if (!widget) return false;
        switch (event->type()) {
            // Sent to the widget that holds the action, so a menu's entries are translated as they
            // are added, before it opens.
            case QEvent::ActionAdded:
            case QEvent::ActionChanged: TranslateAction(*static_cast<QActionEvent*>(event)->action()); break;
            // Polish comes before the first showing, Paint catches later changes. A text set
            // during painting causes one more painting, which finds it already translated.
            case QEvent::Polish:
            case QEvent::Paint: TranslateWidget(*widget); break;
            default: break;
        }
        return false;
    }
};

}  // namespace

// Needs the application object to exist; as the filter's parent it also deletes it.
void TranslateWindows() { qApp->installEventFilter(new Translator(qApp)); }
