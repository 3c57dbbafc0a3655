#include <QGuiApplication>

#include <X11/XKBlib.h>  // last: it defines common words as macros

#include "platform/windows/input.h"

// By default, X11 sends a release before each repeat of a held key. Qt takes it for a real one, unless the next press
// has already arrived. This switches these releases off.
void platform::input::separateRepeatsFromPresses() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->display()) XkbSetDetectableAutoRepeat(x11->display(), True, nullptr);
}
