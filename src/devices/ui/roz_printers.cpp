#include "devices/ui/roz_printers.h"

#include "app/core/operator.h"

std::optional<KDevice> ChooseRozPrinter(QWidget*) {
    AskOperator(kBoxOk | kBoxWarning, "The search for ROZ printers is not available.");
    return {};
}
