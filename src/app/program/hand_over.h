// One instance of the program runs for each user. A later start gives it its arguments over a local socket, and ends.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/program/run_marker.h"
#include "corelib/os/local_socket.h"
#include "corelib/threads/queued_notify.h"

using LArguments = std::vector<std::string>;  // without the program itself

// What this start is to open. The running instance has another working folder, so paths are absolute.
LArguments GetStartArguments();

enum class LStart {
    Instance,    // no other one runs; this one has the marker
    HandedOver,  // the running one has taken the arguments
    NoAnswer,    // one runs, but hangs
};
LStart HandOverToRunningInstance(RunMarker& marker, const LArguments& arguments, int timeoutMs = 15'000);

// The same for another program of ours, which listens as we do but doesn't answer. Failed: it doesn't run, doesn't
// read, or an argument is too long for it.
LResult SendToRunningInstance(LTaskContext& task, const std::string& program, const LArguments& arguments);

// What the instance gets from later starts.
class LHandOverListener {
public:
    // On the main thread. False: it takes nothing any more, and the other start becomes the instance once this one has
    // ended.
    using Take = std::function<bool(const LArguments& arguments)>;

    explicit LHandOverListener(Take take);

private:
    const Take take_;
    LQueuedNotifyDataHandler mainThread_;
    LPipeListenerWithThreads listener_;
};
