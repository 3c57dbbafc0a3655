/*
 * Passes functions to the event loop through hooks kept under a lock. Until there is a post hook,
 * they collect in a list, which SetMainThreadHooks then hands over.
 */
#include "corelib/threads/main_thread.h"

#include <mutex>
#include <utility>
#include <vector>

#include <unistd.h>

namespace {

struct State {
    std::mutex lock;
    MainThreadHooks hooks;
    std::vector<std::function<void()>> early;  // posted before the event loop existed
};

State& GetState() {
    static State instance;
    return instance;
}

}  // namespace

void SetMainThreadHooks(MainThreadHooks hooks) {
    std::vector<std::function<void()>> early;
    {
        std::lock_guard guard(GetState().lock);
        GetState().hooks = hooks;
        if (hooks.post) early.swap(GetState().early);
    }
    // The lock is released by now: it isn't recursive, and a hook that posts again would block
    // itself.
    for (auto& call : early) hooks.post(std::move(call));
}

void PostToMainThread(std::function<void()> call) {
    MainThreadHooks hooks;
    {
        std::lock_guard guard(GetState().lock);
        hooks = GetState().hooks;
        if (!hooks.post) {
            GetState().early.push_back(std::move(call));
            return;
        }
    }
    hooks.post(std::move(call));
}

bool IsMainThread() {
    std::lock_guard guard(GetState().lock);
    // isMain runs under the lock, so it must not call these functions.
    return GetState().hooks.isMain ? GetState().hooks.isMain() : gettid() == getpid();
}
