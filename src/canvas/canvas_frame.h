// The image of the composition on the canvas. Usually it is rendered when the canvas is painted. If a frame takes
// longer, it is finished in the background, and the previous frame is shown meanwhile.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "canvas/canvas_layout.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "render/manager_render.h"

class MVCanvasFrame {
public:
    MVCanvasFrame(MVManagerRender& render, std::function<void()> arrived);
    ~MVCanvasFrame();

    void MarkChanged() { isChanged_ = true; }  // call it after a change of the composition

    // Renders the frame if necessary, but waits only a short time. When a later frame is ready, `arrived` is called.
    void Update(const MVSourceComposition& composition, const MVRenderArea& area);

    void Clear();  // after this, nothing is shown

    // The latest image. It may show an earlier state of the composition, or another part of it.
    const LImageBuffer* GetImage(const MVSourceComposition& composition) const;  // null if there is none
    const MVRenderArea& GetArea() const { return shown_.area; }
    int64_t GetTime() const { return shown_.time; }
    // True if no frame is being rendered for the current time.
    bool IsFinished(const MVSourceComposition& composition) const;

private:
    struct What {
        MVSerial composition = 0;
        int64_t time = 0;
        std::optional<int64_t> previousKey;  // the time of the key that is shown behind the frame
        MVRenderArea area;
        bool operator==(const What&) const = default;
    };

    void TakeFrame();

    MVManagerRender& render_;
    const std::function<void()> arrived_;
    std::shared_ptr<const LImageBuffer> image_;
    What shown_, begun_;  // `begun_` stays set even if rendering has failed
    bool isChanged_ = true;
    bool hasOverlay_ = false;          // of the cached frames
    std::shared_ptr<MVFrameJob> job_;  // null if nothing is being rendered
    std::chrono::steady_clock::time_point begin_;
    std::chrono::steady_clock::duration lastTook_{};  // after a slow frame, Update doesn't wait for the next one
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
