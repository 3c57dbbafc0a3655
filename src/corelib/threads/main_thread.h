// Runs functions on the main thread. The desktop's event loop sets its hooks when it starts; what is posted before that
// waits for it.
#pragma once

#include <functional>

struct MainThreadHooks {
    void (*post)(std::function<void()>) = nullptr;
    bool (*isMain)() = nullptr;
};
void SetMainThreadHooks(MainThreadHooks hooks);

void PostToMainThread(std::function<void()> call);  // runs in a later pass of the loop, in the order of posting
bool IsMainThread();                                // before there are hooks: the thread that asked first
