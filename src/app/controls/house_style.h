#pragma once

#include <QIcon>
#include <QString>

class QApplication;

/// Gives the program its look: style, palette, fonts. Call it once, right after the application object is made.
void ApplyHouseStyle(QApplication& application);

/// One of the program's own icons by its name ("print", "rotate-left"); null with a line in the log when there is none.
/// Drawn from vectors at any size and scale; the grey of the disabled state is made here.
QIcon HouseIcon(const QString& name);
