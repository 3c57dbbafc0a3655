// The end of a sign-in in the browser: the service sends it to an address of the program's own scheme, the desktop
// starts the program with that address, and the start hands it over to the program that runs.
//
//   LRedirectWaiter waiter("googleauth");
//   platform::openUrl(signInPage);
//   std::string answer;  // "googleauth?code=..."
//   LResult result = waiter.Wait(task, answer);
#pragma once

#include <deque>
#include <mutex>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/signal.h"
#include "corelib/threads/task_context.h"

inline constexpr char kSignInScheme[] = "tessaly.morvane:";

// Gives the address to the latest waiter for its first word; dropped when there is none. Any web page can send one, so
// sign-ins check that it answers their own question.
void DeliverRedirect(std::string_view url);

class LRedirectWaiter {
public:
    explicit LRedirectWaiter(std::string word);
    ~LRedirectWaiter();
    LRedirectWaiter(const LRedirectWaiter&) = delete;
    LRedirectWaiter& operator=(const LRedirectWaiter&) = delete;

    LResult Wait(LTaskContext& task, std::string& answer);  // each call gives one address, without its scheme

private:
    friend void DeliverRedirect(std::string_view url);

    const std::string word_;
    LSignalObject arrived_;
    std::mutex lock_;
    std::deque<std::string> answers_;
};
