/*
 * Lets the user pick a colour, with the desktop's own eyedropper if it runs, otherwise from a
 * screenshot. The picture is shown in a modal window at its place on the screen. Releasing a mouse
 * button stores the colour in the view and ends the modal loop; Escape or the loss of the focus
 * ends it without a colour.
 */
#include "dialogs/eyedropper.h"

#include <limits>
#include <utility>

#include "gui/input/menu_lock.h"
#include "gui/paint/pictures.h"
#include "paint/brush.h"
#include "platform/events.h"
#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/panels.h"
#include "platform/view.h"
#include "platform/window.h"

using platform::Image;
using platform::MouseEvent;
using platform::Point;
using platform::Rect;
using platform::Window;

namespace {

constexpr Point kCursorTip{1, 22};
constexpr int kPicked = 1, kLeft = 0;

std::optional<LGuiColor> ColorAt(const Image& picture, Point at) {
    const platform::PixelView pixels = picture.pixels(std::numeric_limits<double>::max());  // the sharpest ones
    const platform::Size size = picture.size();
    // The button can be released outside the picture, which gives no colour.
    if (!pixels.data || at.x < 0 || at.y < 0 || at.x >= size.w || at.y >= size.h) return {};
    // Converts from the picture's units to its pixels: if 1000 units have 2000 pixels, 10.5
    // becomes pixel 21.
    const int x = static_cast<int>(at.x * pixels.width / size.w), y = static_cast<int>(at.y * pixels.height / size.h);
    const uint8_t* const pixel = pixels.data + y * pixels.stride + x * 4;
    return LGuiColor{pixel[2], pixel[1], pixel[0]};
}

class LTransparentOverlayWindow : public Window {
public:
    explicit LTransparentOverlayWindow(Rect place) : Window(place, Plain, Kind::Window) { setLevel(Level::Modal); }

    int Run() {
        isOpen_ = true;
        return platform::runModal(*this);
    }
    void End(int code) {
        // Only the first call counts. Closing the window after a pick can take the focus away and
        // call this again with kLeft.
        if (std::exchange(isOpen_, false)) platform::stopModal(*this, code);
    }

protected:
    ~LTransparentOverlayWindow() override = default;
    void resignedKey() override { End(kLeft); }
    void escape() override { End(kLeft); }

private:
    bool isOpen_ = false;
};

class ScreenPicture : public platform::View {
public:
    ScreenPicture(LTransparentOverlayWindow& window, Image picture, Rect place)
        : picked({}), window_(window), picture_(std::move(picture)), place_(place) {
        const platform::Cursor cursor(LoadResourceImage(LPicture::CursorEyedropper), kCursorTip);
        setCursor(&cursor);
    }

    std::optional<LGuiColor> picked;

protected:
    ~ScreenPicture() override = default;

    // Draws each pixel at its place on the screen, even if the desktop has moved the window.
    void draw(platform::Painter& painter, Rect) override {
        const Point corner = fromScreen({place_.x, place_.y});
        painter.draw(picture_, {corner.x, corner.y, place_.w, place_.h});
    }

    bool mouse(const MouseEvent& event) override {
        // The press is taken too, but the colour waits for the release, so the button is up before
        // the window closes.
        if (event.kind != MouseEvent::Up) return true;
        // Another button also ends the loop with kPicked, but without a colour.
        picked = event.button == 0 ? ColorAt(picture_, {event.screen.x - place_.x, event.screen.y - place_.y})
                                   : std::nullopt;
        window_.End(kPicked);
        return true;
    }

private:
    LTransparentOverlayWindow& window_;
    const Image picture_;
    const Rect place_;
};

}  // namespace

std::optional<LGuiColor> PickColorFromPicture(Window* owner, const Image& picture, Rect onScreen) {
    if (!picture) return {};
    const LModalMenuLock lock;
    const auto window = platform::makeRef<LTransparentOverlayWindow>(onScreen);
    // This reference keeps the view alive after the window is closed, when `picked` is read.
    const auto screen = platform::makeRef<ScreenPicture>(*window, picture, onScreen);
    window->setContent(screen);
    if (owner) owner->addChild(*window);
    const int code = window->Run();
    window->close();
    return code == kPicked ? screen->picked : std::nullopt;
}

std::optional<LGuiColor> PickScreenColor(Window* owner) {
    std::optional<platform::Colour> picked;
    // True means that the desktop's eyedropper ran, so an empty `picked` is the user's refusal and
    // no screenshot follows.
    if (platform::runDesktopEyedropper(owner, picked))
        return picked ? std::optional(FromNativeColor(*picked)) : std::nullopt;
    const platform::Screen main = platform::mainScreen();
    // Counted from the corner of this screen, while `main.frame` is its place on the desktop.
    const Rect all{0, 0, main.frame.w, main.frame.h};
    return PickColorFromPicture(owner, platform::captureScreen(main.id, all), main.frame);
}
