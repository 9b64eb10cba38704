/*
 * Finds the main window among the top-level widgets; the default AddSet refuses its set, which is
 * thereby destroyed.
 */
#include "windows/controls/main_frame_interface.h"

#include <QApplication>

#include "records/work_order.h"

bool IFramePane::AddSet(std::unique_ptr<_tagMOSectionInfo>) { return false; }

IMainFrame* MainFrame() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* frame = dynamic_cast<IMainFrame*>(window)) return frame;
    return nullptr;
}
