#pragma once

#include <QIcon>
#include <QString>
#include <QStringList>

class QApplication;

/// Gives the program its look: style, colours, fonts. Call it once, right after the application object is made.
void ApplyHouseStyle(QApplication& application);

/// One of the program's own icons by its name ("print", "rotate-left"); a null icon when there is none of that name.
/// Sharp at every size and screen scale; the grey of disabled buttons is made here.
QIcon HouseIcon(const QString& name);

/// All names, sorted.
QStringList HouseIconNames();
