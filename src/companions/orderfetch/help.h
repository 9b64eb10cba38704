#pragma once

#include <functional>

#include "orderfetch/package.h"

class QWidget;

/// F1 in the window opens its page on the website that the order names.
void GiveHelp(QWidget& window, const CFolderPackage& package, std::function<const char*()> page);
