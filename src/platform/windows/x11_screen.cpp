/*
 * Reads the default screen's height in pixels over a brief X connection of its own; 0 if none
 * opens.
 */
#include <X11/Xlib.h>

#include "platform/windows/app_impl.h"

int platform::x11ScreenHeight() {
    Display* const display = XOpenDisplay(nullptr);
    if (!display) return 0;
    const int height = DisplayHeight(display, DefaultScreen(display));
    XCloseDisplay(display);
    return height;
}
