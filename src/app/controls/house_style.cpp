/*
 * Sets Qt's Fusion style and loads icons from SVG resources.
 */
#include "app/controls/house_style.h"

#include <QApplication>

void ApplyHouseStyle(QApplication& application) { application.setStyle("Fusion"); }
QIcon HouseIcon(const QString& name) { return QIcon(":/icons/" + name + ".svg"); }
