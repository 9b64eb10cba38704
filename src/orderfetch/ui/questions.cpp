#include "orderfetch/ui/questions.h"

#include <QGuiApplication>

int AskDownloads(unsigned style, const std::string& text) {
    return AskOperator(style, text, QGuiApplication::applicationDisplayName().toStdString());
}
