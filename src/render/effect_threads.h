// Applies effects and masks to objects on threads, while the canvas shows their earlier state. Use it on the main
// thread only.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "render/object_effects.h"
#include "render/object_render.h"

class MVEffectThreads {
public:
    using Deliver = std::function<void(const MVObjectPlace& place, MVObjectRender render)>;
    explicit MVEffectThreads(Deliver deliver) : deliver_(std::move(deliver)) {}
    ~MVEffectThreads() { Stop(); }

    // One at a time for each object. Results for an older state of the object are marked as invalid.
    bool IsRendering(const MVObjectPlace& place) const { return jobs_.contains(place); }
    bool Start(const MVObjectPlace& place, std::shared_ptr<const MVObjectEffects> effects, MVObjectRender raw);
    void MarkChanged(MVSerial object);  // like MVManagerRenderCache::InvalidateEffectRenders

    void Stop();  // waits for the threads, and drops their results
    bool IsIdle() const { return jobs_.empty(); }

private:
    struct Job {
        uint64_t number;
        bool isComposition, isValid = true;
    };

    void Work(LTaskContext& task);

    Deliver deliver_;
    std::map<MVObjectPlace, Job> jobs_;
    uint64_t lastNumber_ = 0;
    LQueuedNotifyDataHandler notify_;

    std::mutex lock_;
    std::deque<LThread::Work> waiting_;  // for the next free thread; there are as many as processors
    size_t running_ = 0;
    LDetachedThreadsOwner threads_;
};
