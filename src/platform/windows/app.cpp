#include <QApplication>
#include <QEvent>
#include <QFont>
#include <QIcon>
#include <QPalette>
#include <QPixmapCache>
#include <QSessionManager>
#include <QWindow>
#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include <unistd.h>

#include "corelib/text/font_catalog.h"
#include "platform/look.h"
#include "platform/raster/image_impl.h"
#include "platform/text.h"
#include "platform/widgets/look_style.h"
#include "platform/windows/app_impl.h"
#include "platform/windows/input.h"
#include "platform/windows/loop_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

App* current = nullptr;
bool quitting = false;  // true if all loops have to end
int delivering = 0;     // the number of events that Qt is delivering, one inside the other

class Application : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override {
        loop::countEvent(receiver);
        ++delivering;
        const bool result = input::filter(receiver, event) || QApplication::notify(receiver, event);
        --delivering;
        return result;
    }
    bool deliver(QObject* receiver, QEvent* event) { return QApplication::notify(receiver, event); }

protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::Quit) return QApplication::event(event);
        if (!current->mayQuit || current->mayQuit(QuitCause::User)) current->quit();
        return true;
    }
};

// On its platform "offscreen", Qt can't change the order of windows, and prints a warning each time a window is raised.
QtMessageHandler printMessage = nullptr;
void dropComplaints(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    if (!message.startsWith("This plugin does not support")) printMessage(type, context, message);
    // Qt ends the program right after this message; under Wayland in a way that calls nothing of ours any more.
    if (message.startsWith("The X11 connection broke") || message.startsWith("The Wayland connection"))
        loop::displayLost();
}

// If no display works, Qt would print a message for each one that it has tried, and abort. This prints one message
// instead.
void endWithoutDisplay(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    if (type == QtFatalMsg) {
        std::fputs("Не удалось открыть экран: окна показать негде.\n", stderr);
        _exit(1);
    }
    const bool isAboutDisplays = !context.category || std::string_view(context.category).starts_with("qt.qpa");
    if (!isAboutDisplays) dropComplaints(type, context, message);
}

void chooseDesktop() {
    // Under Wayland, programs can neither place their windows nor ask for the position of the pointer. Under X11 they
    // can, and most Wayland desktops support X11 programs, too.
    if (std::getenv("DISPLAY")) setenv("QT_QPA_PLATFORM", "xcb;wayland", 0);
}

// FreeType makes small letters of some fonts bolder. On screens with a scale above 1, Qt lets it do this at the size in
// points, and enlarges the letters afterwards: they would be bolder than in our own texts. Such screens don't need it,
// so it is switched off there. Call it before the first font is opened.
void keepLettersThin(const QGuiApplication& app) {
    if (app.devicePixelRatio() > 1)
        setenv("FREETYPE_PROPERTIES", "cff:darkening-parameters=500,0,1000,0,1667,0,2333,0", 0);
}

// The colours for everything that Qt draws: menus, text fields and its own panels.
QPalette palette() {
    QPalette palette;
    const auto set = [&](QPalette::ColorRole role, Colour normal, Colour disabled) {
        palette.setColor(role, toQt(normal));
        palette.setColor(QPalette::Disabled, role, toQt(disabled));
    };
    set(QPalette::Window, look::kWindow, look::kWindow);
    set(QPalette::Base, look::kControl, look::kControl);
    set(QPalette::AlternateBase, look::kWindow, look::kWindow);
    set(QPalette::Button, look::kControl, look::kControl);
    set(QPalette::ToolTipBase, look::kControl, look::kControl);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
        set(role, look::kText, look::kDisabledText);
    }
    set(QPalette::PlaceholderText, look::kPrompt, look::kPrompt);
    set(QPalette::Highlight, look::kTextSelection, look::kLine);
    set(QPalette::HighlightedText, look::kText, look::kDisabledText);
    set(QPalette::Link, look::kAccent, look::kDisabledText);
    return palette;
}

// Many Wayland desktops leave title bars and borders to the program, and draw no shadows. Qt paints them in the general
// colours, which only widgets can differ from. If they were the same, a dialog would run into the window below.
void colourFrames() {
    if (!isWayland()) return;
    QPalette frames = palette();
    frames.setColor(QPalette::Window, toQt(look::kOutline));
    QApplication::setPalette(frames);
    QApplication::setPalette(palette(), "QWidget");
}

// Lists fonts for stored texts, which name them without blanks: "Inter-SemiBold".
std::vector<LFontFamily> installedFamilies() {
    std::vector<LFontFamily> families, faces;
    for (const std::string& name : fontFamilies()) {
        LFontFamily family{name, {}};
        for (const FontFace& face : fontFaces(name)) {
            faces.push_back({face.name, {}});  // texts may name "Inter Black" like a family
            std::string font = name + '-' + face.style;
            std::erase(font, ' ');
            const bool isPlain = face.weight == 400 && !face.italic;
            family.fonts.insert(isPlain ? family.fonts.begin() : family.fonts.end(), std::move(font));
        }
        families.push_back(std::move(family));
    }
    families.insert(families.end(), faces.begin(), faces.end());
    return families;
}

}  // namespace

struct App::Impl {
    explicit Impl(const char* program) : name(program) {}

    std::string name;
    int argc = 1;
    char* argv[2] = {name.data(), nullptr};  // Qt doesn't get the program's real arguments
    std::unique_ptr<Application> native;
};

App::App(const char* program) : impl_(std::make_unique<Impl>(program)) {
    current = this;
    chooseDesktop();
    printMessage = qInstallMessageHandler(endWithoutDisplay);
    impl_->native = std::make_unique<Application>(impl_->argc, impl_->argv);
    qInstallMessageHandler(dropComplaints);
    keepLettersThin(*impl_->native);
    input::separateRepeatsFromPresses();
    setlocale(LC_NUMERIC, "C");  // Qt has set the user's locale, which may use a decimal comma
    QLocale::setDefault({QLocale::Russian, QLocale::Russia});  // for dates and sizes in the language of the program
    QGuiApplication::setDesktopFileName(toQt(impl_->name));
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QApplication::setStyle(new LookStyle);
    QApplication::setPalette(palette());
    colourFrames();
    // In KB. Qt keeps each greyed icon of a menu here, though the next time the menu opens, its icons are new ones.
    QPixmapCache::setCacheLimit(1024);
    QFont font(QStringList{"Inter", "DejaVu Sans"});
    font.setPixelSize(13);
    QApplication::setFont(font);
    LFontFamilyCatalog::SetSource(installedFamilies);

    Application* const native = impl_->native.get();
    QObject::connect(native, &QGuiApplication::focusWindowChanged, [](QWindow* window) { setKeyWindow(window); });
    QObject::connect(native, &QGuiApplication::applicationStateChanged, [this](Qt::ApplicationState state) {
        (state == Qt::ApplicationActive ? activated : deactivated).Notify();
    });
    QObject::connect(
        native, &QGuiApplication::commitDataRequest, native,
        [this](QSessionManager& session) {
            if (mayQuit && session.allowsInteraction() && !mayQuit(QuitCause::SessionEnds)) session.cancel();
        },
        Qt::DirectConnection);
    loop::begin();
}

App::~App() {
    loop::end();
    LFontFamilyCatalog::SetSource(nullptr);  // fonts can only be listed while the application exists
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // see bury()
    impl_->native.reset();
    qInstallMessageHandler(printMessage);
    current = nullptr;
}

int App::run() {
    loop::letWait(true);
    while (!quitting) loop::turn(true);
    quitting = false;  // questions to the user at the end may run the loop again
    loop::letWait(false);
    return 0;
}

void App::quit() {
    quitting = true;
    impl_->native->exit();  // ends the loops that Qt runs for its own panels and menus
}

void App::setIcon(const Image& icon) { QGuiApplication::setWindowIcon(iconOf(icon)); }

bool App::active() const { return QGuiApplication::applicationState() == Qt::ApplicationActive; }

void App::activate() {
    const auto& windows = Window::Impl::all();
    const auto last = std::find_if(windows.rbegin(), windows.rend(), [](const Window* window) {
        const bool isOpen = window->isVisible() || window->isMinimised();
        return isOpen && window->enabled() && window->impl().kind != Window::Kind::Tip;
    });
    if (last != windows.rend()) (*last)->show();
}

App* app() { return current; }
bool loop::quitting() { return platform::quitting; }

bool deliver(QObject* receiver, QEvent* event) { return static_cast<Application*>(qApp)->deliver(receiver, event); }

void bury(QObject* object) {
    if (auto* widget = qobject_cast<QWidget*>(object)) {
        widget->hide();
        widget->setParent(nullptr);
    }
    // Outside of events, Qt would keep the object until the next exec(), which may never come.
    if (delivering) {
        object->deleteLater();
    } else if (loop::turning()) {  // Qt reports changes of focus outside of events, and still uses the window then
        // Deleted after the call, or at the end of the program.
        post([later = std::shared_ptr<QObject>(object, bury)] {});
    } else {
        delete object;
    }
}

void windowClosed() {
    post([] {
        if (!current) return;
        const auto& windows = Window::Impl::all();
        const bool open = std::any_of(windows.begin(), windows.end(), [](const Window* window) {
            return window->impl().kind == Window::Kind::Window && window->impl().widget->isVisible();
        });
        if (open || (current->quitAfterLastWindow && !current->quitAfterLastWindow())) return;
        if (!current->mayQuit || current->mayQuit(QuitCause::User)) current->quit();
    });
}

}  // namespace platform
