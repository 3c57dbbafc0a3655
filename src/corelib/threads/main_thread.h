// Runs functions on the main thread. The event loop sets its hooks when it starts, and then runs everything that was
// posted earlier.
#pragma once

#include <functional>

struct MainThreadHooks {
    void (*post)(std::function<void()>) = nullptr;
    bool (*isMain)() = nullptr;
};
void SetMainThreadHooks(MainThreadHooks hooks);

void PostToMainThread(std::function<void()> call);  // runs when the event loop continues, in the order of posting
bool IsMainThread();                                // without hooks, true on the thread that has started the program
