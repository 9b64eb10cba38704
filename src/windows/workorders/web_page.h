#pragma once

#include <QString>
#include <QVariant>
#include <functional>
#include <memory>

#include "platform/result.h"

class QUrl;
class QWidget;

/// A page shown by the web engine. UI thread.
class IWebPage {
public:
    /// What the page tells. Each comes from the event loop, never from inside the page's own work.
    struct Events {
        std::function<void()> loaded;
        /// A script of the page went to "event:…". The address as it was written, with its escapes.
        std::function<void(const std::string& address)> event;
        /// A question of a script, or only a message. True for OK.
        std::function<bool(const std::string& text, bool isQuestion)> ask;
        /// The page's own process has ended: nothing works any more.
        std::function<void()> broken;
    };

    virtual ~IWebPage() = default;
    virtual QWidget* Widget() = 0;
    virtual void Load(const QUrl& address) = 0;
    /// Waits for the script's value; meanwhile the windows are drawn but take no input. Invalid after a failure of the
    /// script.
    virtual QVariant Run(const QString& script) = 0;
};

/// The engine is loaded with the first page: nobody pays for it who opens none.
Result<std::unique_ptr<IWebPage>> MakeWebPage(IWebPage::Events events);

/// The module's only entry.
inline constexpr char kWebPageEntry[] = "MakeWebFormPage";
using WebPageEntry = IWebPage*(IWebPage::Events* events);
