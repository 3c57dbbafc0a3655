#include <QGuiApplication>

#include <X11/XKBlib.h>  // last: it defines common words as macros

#include "platform/windows/input.h"

// Otherwise X tells of a release before each repeat, which Qt takes for a real one unless the press behind it has
// already arrived.
void platform::input::separateRepeatsFromPresses() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->display()) XkbSetDetectableAutoRepeat(x11->display(), True, nullptr);
}
