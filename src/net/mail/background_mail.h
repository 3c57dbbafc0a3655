// Mail that goes out while the program does something else. What fails is tried again later, up to a day long.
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

// By the way that the settings in the section "Email" choose. Those who don't get it are left in the request.
LResult SendMail(LTaskContext& task, LMailRequest& request);

struct LMailJob {
    LMailRequest request;
    bool deletesFiles = false;  // the attachments, once it is sent or given up
    int retries = 0;
    std::chrono::steady_clock::time_point failedAt = {};
};

// On one thread, but for Send.
class LBackgroundEmailThread {
public:
    using Sender = std::function<LResult(LTaskContext& task, LMailRequest& request)>;
    explicit LBackgroundEmailThread(Sender sender = SendMail) : sender_(std::move(sender)) {}
    ~LBackgroundEmailThread();  // what hasn't been sent is gone

    void Start();
    void Send(LMailJob job);

    const LSignalObject& Idle() const { return idle_; }  // set while nothing waits for its first try

    std::chrono::milliseconds pause{600'000};  // before the first retry; each further one waits so much longer

private:
    void Run(LTaskContext& task);
    bool TakeJob(LMailJob& job);
    int TimeToNextRetry() const;
    void Finish(LMailJob& job, LResult result);

    const Sender sender_;
    LSignalObject newJob_, idle_;
    std::mutex lock_;
    std::list<LMailJob> pending_;
    std::list<LMailJob> retries_;  // of the thread alone
    LThread thread_;
};
