/*
 * Hands a sign-in address from the desktop to the object that waits for it. Waiters enter one
 * process-wide list when constructed and leave it when destroyed. DeliverRedirect finds a waiter
 * by the address's first word, queues the address and sets the waiter's signal; Wait blocks on
 * that signal and takes the answers in order of arrival. Code that needs both locks takes the
 * list's before the waiter's.
 */
#include "net/auth/redirect.h"

#include <algorithm>
#include <list>
#include <utility>

#include "corelib/os/program.h"
#include "platform/desktop.h"

namespace {

constexpr size_t kMostAnswers = 100;  // limits what other web pages can send

struct Waiters {
    std::mutex lock;
    std::list<LRedirectWaiter*> all;  // the newest first
};
Waiters& GetWaiters() {
    static Waiters waiters;
    return waiters;
}

}  // namespace

void DeliverRedirect(std::string_view url) {
    if (!url.starts_with(kSignInScheme)) return;
    url.remove_prefix(std::size(kSignInScheme) - 1);
    if (url.starts_with("//")) url.remove_prefix(2);
    std::string_view word = url.substr(0, url.find_first_of("?#"));
    if (word.ends_with('/')) word.remove_suffix(1);

    Waiters& waiters = GetWaiters();
    // Held to the end, so that the destructor can't remove the waiter while its queue is filled.
    std::lock_guard guard(waiters.lock);
    const auto found = std::ranges::find_if(waiters.all, [&](const auto* waiter) { return waiter->word_ == word; });
    if (found == waiters.all.end()) return;
    std::lock_guard answersGuard((*found)->lock_);
    if ((*found)->answers_.size() < kMostAnswers) (*found)->answers_.emplace_back(url);
    (*found)->arrived_.Set();
}

LRedirectWaiter::LRedirectWaiter(std::string word) : word_(std::move(word)) {
    // Registers the scheme, so that the desktop starts the program with the answer.
    platform::addToDesktop(GetExecutablePath());
    std::lock_guard guard(GetWaiters().lock);
    GetWaiters().all.push_front(this);
}

LRedirectWaiter::~LRedirectWaiter() {
    std::lock_guard guard(GetWaiters().lock);
    GetWaiters().all.remove(this);
}

LResult LRedirectWaiter::Wait(LTaskContext& task, std::string& answer) {
    task.BeginIndeterminateProgress();
    task.SetStatusLine("Ожидание переадресации от веб-браузера", 0);
    task.SetStatusLine("Нажмите Отмена если возникла проблема с браузером.", 1);
    const LWait wait = task.WaitSignal(arrived_);
    task.SetStatusLine("", 1);
    task.EndIndeterminateProgress();
    if (wait != LWait::Ready) return wait == LWait::Stopped ? LResult::Cancelled : LResult::Failed;

    std::lock_guard guard(lock_);
    answer = std::move(answers_.front());
    answers_.pop_front();
    // Drained only when the queue is empty, since the signal stands for all queued answers.
    if (answers_.empty()) arrived_.Drain();
    return LResult::Done;
}
