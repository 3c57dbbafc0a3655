#include <QSocketNotifier>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <tuple>
#include <utility>

#include <sys/eventfd.h>
#include <unistd.h>

#include "platform/windows/loop_impl.h"

namespace platform {

namespace {

constexpr int kSignals[] = {SIGTERM, SIGHUP, SIGINT};
// After this time, the program ends even if the main thread doesn't run its loop.
constexpr unsigned kLongestSeconds = 5;

bool active = false;             // true while there is a LastChance
std::function<void()> saveOnce;  // its call, until it has run
int wakeUp = -1;
volatile sig_atomic_t received = 0;

void onSignal(int number) {
    received = number;
    alarm(kLongestSeconds);
    const uint64_t one = 1;
    std::ignore = write(wakeUp, &one, sizeof one);
}

void save() {
    if (saveOnce) std::exchange(saveOnce, nullptr)();
}

}  // namespace

struct LastChance::Impl {
    QSocketNotifier notifier{wakeUp, QSocketNotifier::Read};
};

LastChance::LastChance(std::function<void()> call) {
    if (wakeUp < 0) {
        wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        std::atexit(loop::displayLost);  // libraries below Qt call exit() when they lose the display
    }
    active = true;
    saveOnce = std::move(call);
    impl_ = std::make_unique<Impl>();
    QObject::connect(&impl_->notifier, &QSocketNotifier::activated, &impl_->notifier, [] {
        save();
        std::signal(received, SIG_DFL);
        std::raise(received);
    });
    struct sigaction action {};
    action.sa_handler = onSignal;
    action.sa_flags = SA_RESTART | SA_RESETHAND;  // a second signal ends the program at once
    for (const int number : kSignals) sigaction(number, &action, nullptr);
}

LastChance::~LastChance() {
    for (const int number : kSignals) std::signal(number, SIG_DFL);
    active = false;
    saveOnce = nullptr;
}

void loop::displayLost() {
    if (!active) return;
    save();
    _exit(1);  // exit() would destroy static objects that other threads still use
}

}  // namespace platform
