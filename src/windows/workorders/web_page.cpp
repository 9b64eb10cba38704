#include "windows/workorders/web_page.h"

#include <QApplication>
#include <QOpenGLContext>

#include "platform/module.h"

// Functions of Qt that no header declares.
Q_GUI_EXPORT void qt_gl_set_global_share_context(QOpenGLContext* context);
Q_GUI_EXPORT QOpenGLContext* qt_gl_global_share_context();

Result<std::unique_ptr<IWebPage>> MakeWebPage(IWebPage::Events events) {
    // The engine wants to find one. It draws without it, and a real one would slow the start of every program down.
    if (!qt_gl_global_share_context()) qt_gl_set_global_share_context(new QOpenGLContext(qApp));
    auto module = Module::Load("webform.so");
    if (!module)
        return Error{"The web engine, which shows work-order forms, can't be loaded.\n" + module.Failure().text};
    auto* make = module.Value()->Find<WebPageEntry>(kWebPageEntry);
    if (!make) return Error{module.Value()->Path() + " belongs to another version of the program."};
    module.Value()->StayLoaded();
    return std::unique_ptr<IWebPage>(make(&events));
}
