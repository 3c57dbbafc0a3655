/*
 * Caches pictures by time and renders missing or outdated ones on a thread, one job at a time.
 * Find answers at once with what there is and may start a job. When that is done, Take stores the
 * picture and calls arrived_, after which Find has to be called again to get the next one going.
 */
#include "timeline/storyboard/slide_pictures.h"

namespace {

constexpr size_t kMemory = size_t{256} << 20;  // in bytes, for photos and videos that several slides use
constexpr size_t kMostPictures = 200;

}  // namespace

MVSlidePictures::MVSlidePictures(std::function<void()> arrived)
    : arrived_(std::move(arrived)), render_(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = kMemory}) {
    render_.SetEffectThreads(false);
}

MVSlidePictures::~MVSlidePictures() {
    // The thread uses the job, so it has to stop before the job is ended.
    thread_.StopAndWait();
    if (job_) render_.EndPreview(*job_);
}

void MVSlidePictures::MarkChanged() {
    render_.MarkObjectChanged(0);
    // A job that is running began before the change. Its picture will be stored as old, so the
    // next Find for that time renders it again.
    isJobOld_ = true;
    for (auto& [time, picture] : pictures_) picture.isOld = true;
}

void MVSlidePictures::ForgetFiles() {
    MarkChanged();
    render_.Clear();
}

void MVSlidePictures::Clear() {
    ForgetFiles();
    pictures_.clear();
}

const LImageBuffer* MVSlidePictures::Find(const MVSourceComposition& composition, int64_t time, LSize size) {
    const auto found = pictures_.find(time);
    const LImageBuffer* const image = found == pictures_.end() ? nullptr : found->second.image.get();
    const bool isKnown = found != pictures_.end() && !found->second.isOld;
    if (isKnown && (!image || image->GetSize() == size)) return image;  // images that failed aren't rendered again
    if (job_ || size.width <= 0 || size.height <= 0) return image;  // Find is called again when the running job is done

    const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());
    job_ = render_.BeginPreview(composition, time, view, size);
    jobTime_ = time;
    isJobOld_ = false;
    const bool isRunning = thread_.StartThread([this, job = job_, link = notify_.Link()](LTaskContext& task) {
        job->Run(task);
        link.PostNotifyData([this, job] {
            // A notice for a job that has already been taken is ignored.
            if (job == job_) Take();
        });
    });
    if (!isRunning) Take();
    return image;
}

void MVSlidePictures::Take() {
    thread_.StopAndWait();  // the thread has finished its job
    // The whole cache is dropped, not just the oldest pictures; those still needed are rendered
    // again on demand. Pointers from Find can become invalid here, so don't keep them.
    if (pictures_.size() >= kMostPictures) pictures_.clear();
    pictures_[jobTime_] = {render_.EndPreview(*job_), isJobOld_};
    // Must come before arrived_, because Find starts no job while this one is set.
    job_ = nullptr;
    arrived_();
}
