// Receives the result of a sign-in in the browser. The service redirects to an address with the program's own scheme;
// the desktop starts the program with it, and this second start passes it on to the running program.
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

// Passes the address to the latest waiter for its first word, or drops it. Any web page can send one, so sign-ins must
// check the answer.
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
