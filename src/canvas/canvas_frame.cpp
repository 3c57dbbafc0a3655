#include "canvas/canvas_frame.h"

#include <algorithm>

#include "model/time_math.h"

using std::chrono::steady_clock;

namespace {

constexpr auto kWait = std::chrono::milliseconds(25);  // nobody sees that the program stands still
constexpr auto kPatience = std::chrono::seconds(1);    // an outdated frame may go on for at least this long

// The last key before now. Those of masks, effects and the volume don't count.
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
        isChanged_ = true;  // the next one follows when this one has ended
        // Not at once: where all frames take long, playback would never show one.
        if (steady_clock::now() - begin_ > std::max<steady_clock::duration>(kPatience, 2 * lastTook_)) {
            thread_.SignalStop();
        }
        return;
    }
    isChanged_ = false;
    begun_ = what;
    if (!what.previousKey) {
        if (auto known = render_.FindPreview(composition, what.time, area.toPixels, area.size)) {
            image_ = std::move(known);
            shown_ = what;
            return;
        }
    }

    job_ = render_.BeginPreview(composition, what.time, area.toPixels, area.size, what.previousKey);
    begin_ = steady_clock::now();
    const bool isRunning = thread_.StartThread([this, job = job_, link = notify_.Link()](LTaskContext& task) {
        job->Run(task);
        link.PostNotifyData([this, job] {
            if (job != job_) return;  // it has been taken already
            TakeFrame();
            arrived_();
        });
    });
    if (!isRunning || (lastTook_ <= kWait && thread_.Finished().Wait(kWait.count()))) TakeFrame();
}

void MVCanvasFrame::TakeFrame() {
    lastTook_ = steady_clock::now() - begin_;
    thread_.StopAndWait();  // it has nothing left to do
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
