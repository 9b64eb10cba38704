/*
 * Asks through AskOperator, reading the title anew for each box.
 */
#include "companions/orderfetch/questions.h"

#include <QCoreApplication>

int AskDownloads(unsigned style, const std::string& text) {
    return AskOperator(style, text, QCoreApplication::applicationName().toStdString());
}
