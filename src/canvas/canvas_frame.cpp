#include "canvas/canvas_frame.h"

#include <algorithm>
#include <utility>

#include "model/time_math.h"

using std::chrono::steady_clock;

namespace {

constexpr auto kWait = std::chrono::milliseconds(25);  // too short for users to notice
// An outdated frame is rendered for at least this long before it is stopped.
constexpr auto kPatience = std::chrono::seconds(1);

// Returns the time of the last key before the current time. Ignores keys of masks, effects and the volume.
std::optional<int64_t> FindPreviousKey(const MVSourceComposition& composition) {
    std::optional<int64_t> latest;
    for (MVObject& object : composition.Objects()) {
        std::vector<MVAnimationBase*> parameters = CollectParameters(object.GetTransform());
        for (const auto& child : object.GetChildren()) {
            if (!IsParameter(child->Type()) || child->Id() == MVPropertyId::Volume) continue;
            parameters.push_back(static_cast<MVAnimationBase*>(child.get()));
        }
        for (MVAnimationBase* parameter : parameters) {
            for (const MVKey& key : parameter->KeyList()) {
                const int64_t time = object.origin + RoundToInteger(key.time);
                if (time >= 0 && time < composition.currentTime - 1) latest = std::max(latest.value_or(time), time);
            }
        }
    }
    return latest;
}

}  // namespace

MVCanvasFrame::MVCanvasFrame(MVManagerRender& render, std::function<void()> arrived)
    : render_(render), arrived_(std::move(arrived)) {}

MVCanvasFrame::~MVCanvasFrame() {
    thread_.StopAndWait();
    if (job_) render_.EndPreview(*job_);
}

void MVCanvasFrame::Update(const MVSourceComposition& composition, const MVRenderArea& area) {
    if (job_ && thread_.Finished().IsSet()) TakeFrame();
    const What what = {composition.Serial(), composition.currentTime,
                       composition.previousKeyOverlay ? FindPreviousKey(composition) : std::nullopt, area};
    if (!isChanged_ && what == begun_) return;
    if (job_) {
        isChanged_ = true;  // the next frame begins when this one is done
        // Slow frames aren't stopped at once; otherwise playback of a slow composition would never show any.
        if (steady_clock::now() - begin_ > std::max<steady_clock::duration>(kPatience, 2 * lastTook_)) {
            thread_.SignalStop();
        }
        return;
    }
    isChanged_ = false;
    begun_ = what;
    const bool hasOverlay = composition.previousKeyOverlay;
    if (std::exchange(hasOverlay_, hasOverlay) != hasOverlay) render_.Frames().Clear();
    if (auto known = render_.FindPreview(composition, what.time, area.toPixels, area.size)) {
        image_ = std::move(known);
        shown_ = what;
        return;
    }

    job_ = render_.BeginPreview(composition, what.time, area.toPixels, area.size, what.previousKey);
    begin_ = steady_clock::now();
    const bool isRunning = thread_.StartThread([this, job = job_, link = notify_.Link()](LTaskContext& task) {
        job->Run(task);
        link.PostNotifyData([this, job] {
            if (job != job_) return;  // the result was taken already
            TakeFrame();
            arrived_();
        });
    });
    if (!isRunning || (lastTook_ <= kWait && thread_.Finished().Wait(kWait.count()))) TakeFrame();
}

void MVCanvasFrame::TakeFrame() {
    lastTook_ = steady_clock::now() - begin_;
    thread_.StopAndWait();  // the thread has finished its work
    if (auto image = render_.EndPreview(*job_)) {
        image_ = std::move(image);
        shown_ = begun_;
    }
    job_ = nullptr;
}

void MVCanvasFrame::Clear() {
    image_ = nullptr;
    isChanged_ = true;
}

bool MVCanvasFrame::IsFinished(const MVSourceComposition& composition) const {
    return !job_ && !isChanged_ && begun_.composition == composition.Serial() && begun_.time == composition.currentTime;
}

const LImageBuffer* MVCanvasFrame::GetImage(const MVSourceComposition& composition) const {
    return shown_.composition == composition.Serial() ? image_.get() : nullptr;
}
