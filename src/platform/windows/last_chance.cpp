#include <QSocketNotifier>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <tuple>
#include <utility>

#include <sys/eventfd.h>
#include <unistd.h>

#include "platform/loop.h"

namespace platform {

namespace {

constexpr int kSignals[] = {SIGTERM, SIGHUP, SIGINT};
// After this time, the program ends even if the main thread doesn't run its loop.
constexpr unsigned kLongestSeconds = 5;

LastChance* current = nullptr;
int wakeUp = -1;
volatile sig_atomic_t received = 0;

void onSignal(int number) {
    received = number;
    alarm(kLongestSeconds);
    const uint64_t one = 1;
    std::ignore = write(wakeUp, &one, sizeof one);
}

}  // namespace

struct LastChance::Impl {
    explicit Impl(std::function<void()> call) : save(std::move(call)) {}

    std::function<void()> save;
    QSocketNotifier notifier{wakeUp, QSocketNotifier::Read};

    void run() {
        if (save) std::exchange(save, nullptr)();
    }
};

LastChance::LastChance(std::function<void()> save) {
    if (wakeUp < 0) {
        wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        // Qt calls exit() when it loses the connection to the display. All objects still exist then.
        std::atexit([] {
            if (current) current->impl_->run();
        });
    }
    current = this;
    impl_ = std::make_unique<Impl>(std::move(save));
    QObject::connect(&impl_->notifier, &QSocketNotifier::activated, &impl_->notifier, [this] {
        impl_->run();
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
    current = nullptr;
}

}  // namespace platform
