#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <array>

#include <X11/XKBlib.h>  // after Qt: it defines common words as macros
#include <xcb/xproto.h>

#include "platform/windows/input.h"

namespace {

std::array<quint64, 256> releases{};  // for each scan code: the time of the last release
quint32 dragSource = 0;

// Qt tells nobody of keys that are released behind a modal window, and of the window from which a drag comes.
struct Watcher : QAbstractNativeEventFilter {
    const xcb_atom_t dragEnters;
    explicit Watcher(Display* x11) : dragEnters(static_cast<xcb_atom_t>(XInternAtom(x11, "XdndEnter", False))) {}

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        if (type != "xcb_generic_event_t") return false;
        const auto* const event = static_cast<const xcb_key_release_event_t*>(message);
        const int kind = event->response_type & 0x7F;
        if (kind == XCB_KEY_RELEASE) releases[event->detail] = event->time;
        const auto* const sent = static_cast<const xcb_client_message_event_t*>(message);
        if (kind == XCB_CLIENT_MESSAGE && sent->type == dragEnters) dragSource = sent->data.data32[0];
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
    static Watcher watcher(x11->display());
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

quint32 platform::input::lastDragSource() { return dragSource; }

quint64 platform::input::lastRelease(quint32 scanCode) { return releases[scanCode % releases.size()]; }
