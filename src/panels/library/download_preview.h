// Shows an image that may have to be fetched first, which happens on a thread of its own.
//
//   preview_.ShowFile(path, [=](LTaskContext& task) { return library.FetchFile(task, name, path); });
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "gui/paint/paint_control.h"
#include "imaging/core/image_buffer.h"

class LDownloadProgressControl : public LPaintControl {
public:
    // Puts the image into its place. Runs on the thread: it must hold all that it uses.
    using Fetch = std::function<LResult(LTaskContext& task)>;

    void ShowFile(const std::string& path, Fetch fetch);  // which is only called when there is no such file
    void Clear();

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }

private:
    enum class State { Blank, Downloading, Showing };
    struct Request {
        int number;
        std::string path;
        Fetch fetch;
    };
    void SetState(State state);
    void Work(LTaskContext& task);
    void OnFetched(const Request& request, LResult result);

    State state_ = State::Blank;
    LImageBuffer picture_;
    platform::Image scaled_;  // as large as it is painted
    LSize scaledFor_;
    int number_ = 0;  // of the request whose image is to be shown

    std::mutex lock_;
    std::optional<Request> waiting_;  // the latest
    bool isWorking_ = false;          // the thread will look at `waiting_` again
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
