#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDesktopServices>
#include <QEventLoop>
#include <QLoggingCategory>
#include <QPointer>
#include <QQuickWindow>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>
#include <QWebEngineView>

#include "windows/workorders/web_page.h"

namespace {

constexpr char kEventScheme[] = "event";

/// The engine ends the whole program when it can't shut its processes in: as root, and where the system denies it.
bool CanUseSandbox() {
    if (geteuid() == 0) return false;
    const pid_t child = fork();
    if (child == 0) _exit(unshare(CLONE_NEWUSER) == 0 ? 0 : 1);
    int status = 1;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

void PrepareEngine() {
    static const bool prepared = [] {
        if (!CanUseSandbox()) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
        // Containers have little shared memory.
        if (!qEnvironmentVariableIsSet("QTWEBENGINE_CHROMIUM_FLAGS"))
            qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-dev-shm-usage");
        QLoggingCategory::setFilterRules(
            "qt.webenginecontext=false");                // it tells at length that it has no graphics card
        QQuickWindow::setSceneGraphBackend("software");  // a form needs no graphics card, and remote desktops have none
        QWebEngineUrlScheme scheme(kEventScheme);
        scheme.setSyntax(QWebEngineUrlScheme::Syntax::Path);
        QWebEngineUrlScheme::registerScheme(scheme);
        return true;
    }();
    (void)prepared;
}

/// The engine offers only those addresses to the page that somebody could answer.
class EventAddresses : public QWebEngineUrlSchemeHandler {
public:
    void requestStarted(QWebEngineUrlRequestJob* job) override { job->fail(QWebEngineUrlRequestJob::RequestAborted); }
};

class Page : public QWebEnginePage {
public:
    Page(QWebEngineProfile* profile, IWebPage::Events& events) : QWebEnginePage(profile), m_events(events) {
        connect(this, &QWebEnginePage::loadFinished, this, [this](bool done) {
            if (done && url().scheme() == "qrc") Later(m_events.loaded);
        });
        connect(this, &QWebEnginePage::renderProcessTerminated, this, [this] { Later(m_events.broken); });
    }

protected:
    bool acceptNavigationRequest(const QUrl& address, NavigationType type, bool isMainFrame) override {
        const QString scheme = address.scheme();
        if (scheme == kEventScheme) {
            Later([this, text = address.toEncoded().toStdString()] { m_events.event(text); });
            return false;
        }
        if (!isMainFrame || scheme == "qrc") return true;
        // The form stays with what was entered.
        if (type == NavigationTypeLinkClicked && (scheme == "http" || scheme == "https" || scheme == "mailto"))
            QDesktopServices::openUrl(address);
        return false;
    }
    void javaScriptAlert(const QUrl&, const QString& text) override { m_events.ask(text.toStdString(), false); }
    bool javaScriptConfirm(const QUrl&, const QString& text) override { return m_events.ask(text.toStdString(), true); }

private:
    void Later(std::function<void()> work) { QMetaObject::invokeMethod(this, std::move(work), Qt::QueuedConnection); }

    IWebPage::Events& m_events;
};

class WebPage : public IWebPage {
public:
    explicit WebPage(Events events) : m_events(std::move(events)) {
        m_profile.installUrlSchemeHandler(kEventScheme, &m_addresses);
        m_page = std::make_unique<Page>(&m_profile, m_events);
        QObject::connect(m_page.get(), &QWebEnginePage::renderProcessTerminated, m_page.get(),
                         [this] { m_ended = true; });
        m_page->setBackgroundColor("#eef1f4");  // as the form, so that nothing flashes
        m_view = new QWebEngineView;
        m_view->setPage(m_page.get());
        m_view->setContextMenuPolicy(Qt::NoContextMenu);
    }
    ~WebPage() override { delete m_view; }

    QWidget* Widget() override { return m_view; }
    void Load(const QUrl& address) override { m_page->load(address); }
    QVariant Run(const QString& script) override {
        if (m_ended) return {};  // nobody would answer
        struct Answer {
            QEventLoop loop;
            QVariant value;
            bool came = false;
        };
        const auto answer = std::make_shared<Answer>();
        m_page->runJavaScript(script, [answer](const QVariant& value) {
            answer->value = value;
            answer->came = true;
            answer->loop.quit();
        });
        QObject::connect(m_page.get(), &QWebEnginePage::renderProcessTerminated, &answer->loop, &QEventLoop::quit);
        // Work of the engine may stand behind the event that we are in. Only a new event lets an inner loop look at it.
        QMetaObject::invokeMethod(&answer->loop, [] {}, Qt::QueuedConnection);
        if (!answer->came) answer->loop.exec(QEventLoop::ExcludeUserInputEvents);
        return answer->value;
    }

private:
    Events m_events;
    EventAddresses m_addresses;
    QWebEngineProfile m_profile;  // keeps nothing on the disk
    std::unique_ptr<Page> m_page;
    QPointer<QWebEngineView> m_view;
    bool m_ended = false;  // the page's own process
};

}  // namespace

extern "C" __attribute__((visibility("default"))) IWebPage* MakeWebFormPage(IWebPage::Events* events) {
    PrepareEngine();
    return new WebPage(std::move(*events));
}
