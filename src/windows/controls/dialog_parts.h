#pragma once

#include <QList>
#include <QString>
#include <string>

class QAbstractButton;
class QAbstractItemView;
class QKeyEvent;
class QLabel;
class QMenu;
class QPushButton;
class QWidget;

/// A text of the string table.
QString ResText(int id);

/// A label whose letter leads to the field.
QLabel* FieldLabel(const QString& text, QWidget* field);
/// The small "..." button beside a field; the tip says what it chooses.
QPushButton* BrowseButton(const QString& tip);

/// Tells what is wrong with a field, takes the operator there and keeps the text beside it. Always false.
bool Refuse(QWidget* field, const std::string& text);

/// Gives each button, box and labelled field without a keyboard letter one of its own text. Letters of the taken text
/// are left to others. To be called when all controls are there.
void GiveMnemonics(QWidget& window, const QString& taken = {});

/// The same for the commands of a menu.
void GiveMnemonics(QMenu& menu);

/// A list that gets the keyboard marks a row without choosing it. After an arrow key that had no other row to go to, it
/// is chosen.
void ChooseMarkedRow(const QAbstractItemView& list, const QKeyEvent& arrow);

/// In a window made before its pages: Tab goes through the page before it comes to the buttons.
void PutBeforeInTabOrder(const QWidget& page, const QList<QAbstractButton*>& buttons);
