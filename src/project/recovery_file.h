// The present state of the project on the disk, for the next start after a crash. It is written beside the work of the
// main thread, which never waits for it; of states that follow each other quickly the last one is enough.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <utility>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "project/snapshot.h"

class MVRecoveryFile {
public:
    // Of the files "000.apj", "001.apj" and so on the last one before a gap; "": there is none.
    static std::string Find(const std::string& folder);

    // What an earlier run has left there stays until the first state of this one.
    explicit MVRecoveryFile(std::string folder) : folder_(std::move(folder)) {}
    ~MVRecoveryFile();  // a normal end: nothing is left to recover

    void Write(MVSnapshot state);
    void Delete();  // there is nothing to recover
    void Finish();  // waits until the disk has the last state

    // Once, when writing begins to fail: what to tell the user. On the main thread.
    std::function<void(const std::string& message)> onFailure;

private:
    bool TakeNext(MVSnapshot& state);
    void WriteNow(const MVSnapshot& state);
    void TellFailure(int error);

    const std::string folder_;
    std::string path_;  // "" before the first state; the writer's own while it runs
    bool isFailing_ = false;

    std::mutex lock_;
    MVSnapshot next_;
    bool isWriting_ = false;
    LQueuedNotifyDataHandler mainThread_;
    LThread writer_;
};
