// Sends mail in the background. Messages that can't be sent are tried again for up to a day.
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

// Uses the method from the section "Email" of the settings. After a failure, `request` contains only the recipients who
// haven't received the mail.
LResult SendMail(LTaskContext& task, LMailRequest& request);

struct LMailJob {
    LMailRequest request;
    bool deletesFiles = false;  // deletes the attachments after sending the mail, or after the last try
    int retries = 0;
    std::chrono::steady_clock::time_point failedAt = {};
};

// Only Send may be called on other threads.
class LBackgroundEmailThread {
public:
    using Sender = std::function<LResult(LTaskContext& task, LMailRequest& request)>;
    explicit LBackgroundEmailThread(Sender sender = SendMail) : sender_(std::move(sender)) { idle_.Set(); }
    ~LBackgroundEmailThread();  // discards unsent mail

    void Start();
    void Send(LMailJob job);

    const LSignalObject& Idle() const { return idle_; }  // set if no message waits for its first try

    // The time before the first retry; each further pause is longer by the same time.
    std::chrono::milliseconds pause{600'000};

private:
    void Run(LTaskContext& task);
    bool TakeJob(LMailJob& job);
    int TimeToNextRetry() const;
    void Finish(LMailJob& job, LResult result);

    const Sender sender_;
    LSignalObject newJob_, idle_;
    std::mutex lock_;
    std::list<LMailJob> pending_;
    std::list<LMailJob> retries_;  // only the thread uses it
    LThread thread_;
};
