// Renders a frame of each slide in the background.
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

    // Old images are shown until new ones are ready.
    void MarkChanged();  // call it after the composition has changed
    void ForgetFiles();  // call it after photos or videos have changed
    void Clear();        // call it when another composition is shown

    // Null if the image isn't ready, or can't be rendered.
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
    std::shared_ptr<MVFrameJob> job_;      // null if nothing is being rendered
    int64_t jobTime_ = 0;
    bool isJobOld_ = false;
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
