#include "windows/controls/main_frame_interface.h"

#include <QApplication>

IMainFrame* MainFrame() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* frame = dynamic_cast<IMainFrame*>(window)) return frame;
    return nullptr;
}
