#include "render/effect_threads.h"

bool MVEffectThreads::Start(const MVObjectPlace& place, std::shared_ptr<const MVObjectEffects> effects,
                            MVObjectRender raw) {
    const uint64_t number = ++lastNumber_;
    const auto work = [this, place, number, effects = std::move(effects), raw,
                       link = notify_.Link()](LTaskContext& task) {
        // Where effects fail the object is shown without them: trying again wouldn't help.
        MVObjectRender render = raw;
        auto image = std::make_shared<LImageBuffer>();
        if (image->CopyFrom(*raw.image) && effects->Apply(task, *image)) render.image = std::move(image);
        if (task.ShouldStop()) return;
        link.PostNotifyData([this, place, number, render = std::move(render)]() mutable {
            const auto job = jobs_.find(place);
            if (job == jobs_.end() || job->second.number != number) return;  // stopped meanwhile
            render.isValid = job->second.isValid;
            jobs_.erase(job);
            deliver_(place, std::move(render));
        });
    };
    if (!threads_.StartDetachedThread(work)) return false;
    jobs_[place] = {number, raw.isComposition};
    return true;
}

void MVEffectThreads::MarkChanged(MVSerial object) {
    for (auto& [place, job] : jobs_) {
        if (object == 0 || object == place.object || job.isComposition) job.isValid = false;
    }
}

void MVEffectThreads::Stop() {
    threads_.StopAll();
    jobs_.clear();
}
