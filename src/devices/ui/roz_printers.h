#pragma once

#include <optional>
#include <string>

class QWidget;

/// A ROZ printer that answered on the network.
struct KDevice {
    std::string name, address, model;
    int rolls = 0;
};

/// Searches the network and lets the operator pick a printer. Nothing when he picked none.
std::optional<KDevice> ChooseRozPrinter(QWidget* owner);
