/*
 * Ties the help key of a window to a page below the order's help address, or to a message if there
 * is no web address.
 */
#include "companions/orderfetch/help.h"

#include <QDesktopServices>
#include <QShortcut>
#include <QUrl>

#include "orderfetch/requests.h"
#include "windows/controls/file_choosers.h"

void GiveHelp(QWidget& window, const CFolderPackage& package, std::function<const char*()> page) {
    auto* key = new QShortcut(QKeySequence::HelpContents, &window);
    // The package is kept by reference and must outlive the window; its address is read at each
    // key press.
    QObject::connect(key, &QShortcut::activated, &window, [&package, page = std::move(page)] {
        if (!IsWebAddress(package.helpUrl)) ShowMessage("This order has no help pages.");
        else QDesktopServices::openUrl(QUrl(QString::fromStdString(package.helpUrl + page())));
    });
}
