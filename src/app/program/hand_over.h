// Only one instance of the program runs for each user. A later start sends its arguments to that instance over a local
// socket, and ends.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/program/run_marker.h"
#include "corelib/os/local_socket.h"
#include "corelib/threads/queued_notify.h"

using LArguments = std::vector<std::string>;  // without the program's own name

// Returns the arguments of this start. Paths are made absolute, since the running instance has another working folder.
LArguments GetStartArguments();

enum class LStart {
    Instance,    // no other instance runs; this one now holds the marker
    HandedOver,  // the running instance has taken the arguments
    NoAnswer,    // another instance runs, but doesn't answer
};
LStart HandOverToRunningInstance(RunMarker& marker, const LArguments& arguments, int timeoutMs = 15'000);

// Sends arguments to another program of ours. It listens in the same way, but doesn't answer. Failed if the program
// doesn't run, doesn't read the arguments, or if an argument is too long.
LResult SendToRunningInstance(LTaskContext& task, const std::string& program, const LArguments& arguments);

// Receives the arguments of later starts.
class LHandOverListener {
public:
    // Called on the main thread. Returns false if this instance no longer accepts arguments. The other start then
    // becomes the running instance as soon as this one has ended.
    using Take = std::function<bool(const LArguments& arguments)>;

    explicit LHandOverListener(Take take);

private:
    const Take take_;
    LQueuedNotifyDataHandler mainThread_;
    LPipeListenerWithThreads listener_;
};
