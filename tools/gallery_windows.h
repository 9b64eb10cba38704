#pragma once

#include <QDialog>
#include <functional>
#include <utility>
#include <vector>

using DialogMaker = std::function<QDialog*(QWidget* owner)>;

/// The dialogs of the main program, the downloader and the accounting plug-in, with sample data.
std::vector<std::pair<const char*, DialogMaker>> ProgramDialogs();
