// Keeps the current state of the project on the disk, for recovery after a crash. A separate thread writes it, at most
// once a second, and skips states that are outdated by then.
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
    // Returns the last of the files "000.apj", "001.apj" and so on; "": there is none.
    static std::string Find(const std::string& folder);
    // Returns the path of the project file to which this state belongs; "" if the project was never saved.
    static std::string GetProjectPath(const std::string& file);

    // Files of an earlier run stay until the first state is written.
    explicit MVRecoveryFile(std::string folder) : folder_(std::move(folder)) {}
    ~MVRecoveryFile();  // deletes the file, since the program ends normally

    void Write(MVSnapshot state, const std::string& projectPath);
    void Delete();  // if there is nothing to recover any more
    void Finish();  // writes the last state at once, and waits until the disk has it

    // Called once if writing fails, with a message for the user. On the main thread.
    std::function<void(const std::string& message)> onFailure;

private:
    struct State {
        MVSnapshot snapshot;
        std::string projectPath;
    };
    bool TakeNext(State& state);
    void WriteNow(const State& state);
    void TellFailure(int error);

    const std::string folder_;
    std::string path_;  // "" before the first state; used by the writer while it runs
    bool isFailing_ = false;

    std::mutex lock_;
    State next_;
    bool isWriting_ = false;
    LQueuedNotifyDataHandler mainThread_;
    LThread writer_;
};
