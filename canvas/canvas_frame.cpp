/*
 * Keeps the last finished image of a composition and renders the next one on a thread, one job at
 * a time. Update starts a job if composition, time or area differ from those last begun, or if
 * isChanged_ is set; a new request during a job only sets isChanged_. TakeFrame ends the job,
 * either at once if it finishes within 25 ms or when its notification arrives.
 */
#include "canvas/canvas_frame.h"

using std::chrono::steady_clock;

namespace {

constexpr int kWait = 25;                            // milliseconds: nobody sees that the program stands still
constexpr auto kPatience = std::chrono::seconds(1);  // with a frame that is out of date

}  // namespace

MVCanvasFrame::MVCanvasFrame(MVManagerRender& render, std::function<void()> arrived)
    : render_(render), arrived_(std::move(arrived)) {}

MVCanvasFrame::~MVCanvasFrame() {
    thread_.StopAndWait();
    // The thread has to stand still before its job is ended.
    if (job_) render_.EndPreview(*job_);
}

void MVCanvasFrame::Update(const MVSourceComposition& composition, const MVRenderArea& area) {
    const What what = {composition.Serial(), composition.currentTime, area};
    if (!isChanged_ && what == begun_) return;
    if (job_) {
        isChanged_ = true;  // the next one follows when this one has ended
        if (steady_clock::now() - begin_ > kPatience) thread_.SignalStop();
        return;
    }
    isChanged_ = false;
    begun_ = what;
    if (auto image = render_.FindPreview(composition, what.time, area.toPixels, area.size)) {
        image_ = std::move(image);
        shown_ = what;
        return;
    }

    job_ = render_.BeginPreview(composition, what.time, area.toPixels, area.size);
    begin_ = steady_clock::now();
    thread_.StartThread([this, job = job_, link = notify_.Link()](LTaskContext& task) {
        job->Run(task);
        link.PostNotifyData([this, job] {
            // Update may have taken this frame while the notification was on its way, and job_ is
            // then null or a newer job.
            if (job != job_) return;  // somebody has waited for it
            TakeFrame();
            arrived_();
        });
    });
    if (thread_.Finished().Wait(kWait)) TakeFrame();
}

void MVCanvasFrame::TakeFrame() {
    thread_.Finished().Wait();
    // Without a new image the last one stays, together with the description of what it shows.
    if (auto image = render_.EndPreview(*job_)) {
        image_ = std::move(image);
        shown_ = begun_;
    }
    job_ = nullptr;
}

const LImageBuffer* MVCanvasFrame::GetImage(const MVSourceComposition& composition) const {
    return shown_.composition == composition.Serial() ? image_.get() : nullptr;
}
