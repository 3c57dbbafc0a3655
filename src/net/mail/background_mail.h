// Sends mail in the background. Failed messages are tried again for up to a day.
//
//   LBackgroundEmailThread mail;
//   mail.Send({.request = {.recipients = {"a@example.org"}, .subject = "Привет", .body = "..."}});
#pragma once

#include <chrono>
#include <functional>
#include <list>
#include <mutex>
#include <utility>

#include "corelib/threads/thread.h"
#include "net/mail/message.h"

// Uses the method from the section "Email" of the settings. Recipients who haven't got the mail are left in the
// request.
LResult SendMail(LTaskContext& task, LMailRequest& request);

struct LMailJob {
    LMailRequest request;
    bool deletesFiles = false;  // deletes the attachments after sending or giving up
    int retries = 0;
    std::chrono::steady_clock::time_point failedAt = {};
};

// Only Send may be called from other threads.
class LBackgroundEmailThread {
public:
    using Sender = std::function<LResult(LTaskContext& task, LMailRequest& request)>;
    explicit LBackgroundEmailThread(Sender sender = SendMail) : sender_(std::move(sender)) {}
    ~LBackgroundEmailThread();  // unsent mail is lost

    void Start();
    void Send(LMailJob job);

    const LSignalObject& Idle() const { return idle_; }  // set while nothing waits for its first try

    std::chrono::milliseconds pause{600'000};  // before the first retry; each pause is longer by this time

private:
    void Run(LTaskContext& task);
    bool TakeJob(LMailJob& job);
    int TimeToNextRetry() const;
    void Finish(LMailJob& job, LResult result);

    const Sender sender_;
    LSignalObject newJob_, idle_;
    std::mutex lock_;
    std::list<LMailJob> pending_;
    std::list<LMailJob> retries_;  // used by the thread only
    LThread thread_;
};
