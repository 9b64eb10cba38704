#include "platform/application.h"

#include <clocale>

void AfterApplicationMade() {
    std::setlocale(LC_NUMERIC, "C");
    std::setlocale(LC_TIME, "C");
    std::setlocale(LC_MESSAGES, "C");
}
