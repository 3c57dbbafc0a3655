// Receives the result when the user has signed in with the browser. The service redirects the browser to an address
// with the program's own scheme. The desktop then starts the program a second time, and this instance passes the
// address to the first one.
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

// Passes the address to the newest waiter for its first word, or ignores it if there is none. Any web page can send
// such an address, so the waiter must check the answer.
void DeliverRedirect(std::string_view url);

class LRedirectWaiter {
public:
    explicit LRedirectWaiter(std::string word);
    ~LRedirectWaiter();
    LRedirectWaiter(const LRedirectWaiter&) = delete;
    LRedirectWaiter& operator=(const LRedirectWaiter&) = delete;

    LResult Wait(LTaskContext& task, std::string& answer);  // returns the next address, without its scheme

private:
    friend void DeliverRedirect(std::string_view url);

    const std::string word_;
    LSignalObject arrived_;
    std::mutex lock_;
    std::deque<std::string> answers_;
};
