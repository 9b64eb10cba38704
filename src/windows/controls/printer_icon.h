#pragma once

#include <QIcon>

/// A printer with the mark of its family (PrinterType).
QIcon PrinterIcon(int printerType);
