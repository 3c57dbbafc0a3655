// The first frames of slides, rendered one after the other beside the program's work.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "render/manager_render.h"

class MVSlidePictures {
public:
    explicit MVSlidePictures(std::function<void()> arrived);
    ~MVSlidePictures();

    void MarkChanged();  // the composition looks different: its images show until there are new ones
    void Clear();        // another composition

    // Null: it is still being made, or can't be.
    const LImageBuffer* Find(const MVSourceComposition& composition, int64_t time, LSize size);

private:
    struct Picture {
        std::shared_ptr<const LImageBuffer> image;
        bool isOld = false;
    };
    void Take();

    const std::function<void()> arrived_;
    MVManagerRender render_;
    std::map<int64_t, Picture> pictures_;  // by their times
    std::shared_ptr<MVFrameJob> job_;      // null: none is being made
    int64_t jobTime_ = 0;
    bool isJobOld_ = false;
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
