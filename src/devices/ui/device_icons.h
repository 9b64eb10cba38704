#pragma once

#include <QIcon>

/// The sign of a family of printers by its code: two letters in a colour of its own; others are a plain printer.
QIcon PrinterTypeIcon(int printerType);
