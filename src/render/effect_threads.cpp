/*
 * Queues the work for a limited number of threads and gets the results back as posted
 * notifications. The lock guards waiting_ and running_, which the workers share. It doesn't guard
 * jobs_, so the methods that use it and the notifications must run on the same thread.
 */
#include "render/effect_threads.h"

#include <algorithm>
#include <thread>

bool MVEffectThreads::Start(const MVObjectPlace& place, std::shared_ptr<const MVObjectEffects> effects,
                            MVObjectRender raw) {
    const uint64_t number = ++lastNumber_;
    auto work = [this, place, number, effects = std::move(effects), raw, link = notify_.Link()](LTaskContext& task) {
        // If an effect fails, the object is shown without effects, since another try wouldn't help.
        MVObjectRender render = raw;
        auto image = std::make_shared<LImageBuffer>();
        if (image->CopyFrom(*raw.image) && effects->Apply(task, *image)) render.image = std::move(image);
        if (task.ShouldStop()) return;
        link.PostNotifyData([this, place, number, render = std::move(render)]() mutable {
            const auto job = jobs_.find(place);
            if (job == jobs_.end() || job->second.number != number) return;  // it was stopped in the meantime
            render.isValid = job->second.isValid;
            // Erased before the delivery, so that deliver_ may already start the next job for this
            // place.
            jobs_.erase(job);
            deliver_(place, std::move(render));
        });
    };
    // hardware_concurrency may return 0 if the number is unknown.
    static const size_t mostThreads = std::max(2U, std::thread::hardware_concurrency());
    {
        const std::lock_guard guard(lock_);
        waiting_.push_back(std::move(work));
        jobs_[place] = {number, raw.isComposition};
        if (running_ == mostThreads) return true;
        ++running_;
    }
    if (threads_.StartDetachedThread([this](LTaskContext& task) { Work(task); })) return true;
    const std::lock_guard guard(lock_);
    // Workers leave only when the queue is empty. So if none is running, the work left over is the
    // one added above.
    if (--running_ > 0 || waiting_.empty()) return true;  // the other threads go on
    waiting_.pop_back();
    jobs_.erase(place);
    return false;
}

void MVEffectThreads::Work(LTaskContext& task) {
    for (;;) {
        LThread::Work next;
        {
            const std::lock_guard guard(lock_);
            if (waiting_.empty()) {
                // Under the same lock as the check, or Start could queue work in between and rely
                // on a thread that is about to leave.
                --running_;
                return;
            }
            next = std::move(waiting_.front());
            waiting_.pop_front();
        }
        next(task);
    }
}

void MVEffectThreads::MarkChanged(MVSerial object) {
    for (auto& [place, job] : jobs_) {
        if (object == 0 || object == place.object || job.isComposition) job.isValid = false;
    }
}

void MVEffectThreads::Stop() {
    {
        const std::lock_guard guard(lock_);
        waiting_.clear();
    }
    // The lock must be free here, since workers need it to finish. Results that were already
    // posted find no job afterwards and are ignored.
    threads_.StopAll();
    jobs_.clear();
}
