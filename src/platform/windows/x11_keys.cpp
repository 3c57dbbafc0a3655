#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <array>

#include <X11/XKBlib.h>  // after Qt: it defines common words as macros
#include <xcb/xproto.h>

#include "platform/windows/input.h"

namespace {

std::array<quint64, 256> releases{};  // for each scan code: the time of the last release

// Qt tells nobody of keys that are released behind a modal window.
struct ReleaseWatcher : QAbstractNativeEventFilter {
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        if (type != "xcb_generic_event_t") return false;
        const auto* const event = static_cast<const xcb_key_release_event_t*>(message);
        if ((event->response_type & 0x7F) == XCB_KEY_RELEASE) releases[event->detail] = event->time;
        return false;
    }
};

}  // namespace

// By default, X11 sends a release before each repeat of a held key. Qt takes it for a real one, unless the next press
// has already arrived. This switches these releases off.
void platform::input::separateRepeatsFromPresses() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11 || !x11->display()) return;
    XkbSetDetectableAutoRepeat(x11->display(), True, nullptr);
    static ReleaseWatcher watcher;
    qGuiApp->installNativeEventFilter(&watcher);
}

std::bitset<256> platform::input::heldKeys() {
    std::bitset<256> held;
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    char bits[32];
    if (!x11 || !x11->display()) return held.set();
    XQueryKeymap(x11->display(), bits);
    for (size_t code = 0; code < held.size(); ++code) held[code] = bits[code / 8] >> code % 8 & 1;
    return held;
}

quint64 platform::input::lastRelease(quint32 scanCode) { return releases[scanCode % releases.size()]; }
