#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"
#include "platform/threads.h"

class QWidget;

/// A ROZ printer that answered on the network.
struct KDevice {
    std::string name, address, model;
    int rolls = 0;
};

/// The printers in the list that the search writes; other lines are left out.
std::vector<KDevice> ReadRozPrinters(const std::string& list);
/// Runs the program that searches the network, to its end or until the event; what was found until then counts.
Result<std::vector<KDevice>> FindRozPrinters(const std::string& program, std::shared_ptr<WaitEvent> cancel);

/// Searches the network and lets the operator pick a printer. Nothing when he picked none. The program is the one that
/// comes with this one when none is named.
std::optional<KDevice> ChooseRozPrinter(QWidget* owner, const std::string& program = {});
