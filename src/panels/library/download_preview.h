// Shows an image that may have to be downloaded first, in a background thread.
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
    // Downloads the image to its path. It runs in the background thread, so it must own everything that it uses.
    using Fetch = std::function<LResult(LTaskContext& task)>;

    void ShowFile(const std::string& path, Fetch fetch);  // `fetch` is called only if the file doesn't exist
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
    platform::Image scaled_;  // scaled to the size at which it is painted
    LSize scaledFor_;
    int number_ = 0;  // number of the latest request; results of others are ignored

    std::mutex lock_;
    std::optional<Request> waiting_;  // the latest request, if the thread hasn't taken it yet
    bool isWorking_ = false;          // true while the thread will still check `waiting_`
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
