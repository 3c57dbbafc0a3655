#include <QApplication>
#include <algorithm>
#include <chrono>
#include <vector>

#include "platform/windows/loop_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

std::vector<Window*> blocking;  // the windows of all modal runs and sessions; the innermost is the last

// Makes a window modal, so that it blocks the others. Qt applies this only when the window is shown, so a visible one
// is hidden and shown again. Windows with Level::Modal don't need it: they are modal from the start.
class Blocker {
public:
    explicit Blocker(Window& window) : window_(&window) {
        blocking.push_back(&window);
        changed_ = window.impl().widget->windowModality() != Qt::ApplicationModal;
        if (changed_) set(Qt::ApplicationModal);
        if (!window.isVisible()) window.show();
    }
    ~Blocker() {
        blocking.erase(std::find(blocking.rbegin(), blocking.rend(), window_.get()).base() - 1);
        if (changed_) set(Qt::NonModal);
    }

private:
    void set(Qt::WindowModality modality) {
        QWidget* const widget = window_->impl().widget;
        const bool visible = widget->isVisible();
        if (visible) widget->hide();
        widget->setWindowModality(modality);
        if (visible) widget->show();
    }

    const Ref<Window> window_;
    bool changed_ = false;
};

}  // namespace

int runModal(Window& window) {
    const Ref<Window> held(&window);
    Window::Impl& impl = window.impl();
    if (!impl.modalCode) {
        const Blocker blocker(window);
        while (!impl.modalCode && !impl.closed && !loop::quitting()) loop::turn(true);
    }
    return std::exchange(impl.modalCode, {}).value_or(0);
}

void stopModal(Window& window, int code) { window.impl().modalCode = code; }
Window* modalWindow() { return blocking.empty() ? nullptr : blocking.back(); }

struct ModalSession::Impl {
    explicit Impl(Window& window) : window(&window), blocker(window) {}

    // The caller may work for a long time before the next pass, so the window has to be visible after the first one.
    void waitUntilPainted() {
        using Clock = std::chrono::steady_clock;
        constexpr double kStep = 0.01;  // seconds
        const auto end = Clock::now() + std::chrono::milliseconds(200);
        while (!window->impl().exposed && Clock::now() < end) runOnce(kStep);
    }

    const Ref<Window> window;
    Blocker blocker;
    bool painted = false;
};

ModalSession::ModalSession(Window& window) : impl_(std::make_unique<Impl>(window)) {}
ModalSession::~ModalSession() = default;

void ModalSession::pass() {
    if (!std::exchange(impl_->painted, true)) impl_->waitUntilPainted();
    runOnce(0);
}

}  // namespace platform
