// The image of the composition on the canvas. It is ready when the canvas is painted, or nearly always so: a frame
// that takes longer is finished beside the program's work, and the one before is seen until then.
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

    void MarkChanged() { isChanged_ = true; }  // the composition looks different

    // Renders the frame when it isn't there yet. Doesn't wait long: `arrived` tells when to paint again.
    void Update(const MVSourceComposition& composition, const MVRenderArea& area);

    void Clear();  // nothing is shown any more

    // What there is to see. It may show the composition as it was, or another part of it.
    const LImageBuffer* GetImage(const MVSourceComposition& composition) const;  // null: nothing
    const MVRenderArea& GetArea() const { return shown_.area; }
    int64_t GetTime() const { return shown_.time; }
    bool IsFinished(const MVSourceComposition& composition) const;  // nothing is being made for its current time

private:
    struct What {
        MVSerial composition = 0;
        int64_t time = 0;
        std::optional<int64_t> previousKey;  // shines through
        MVRenderArea area;
        bool operator==(const What&) const = default;
    };

    void TakeFrame();

    MVManagerRender& render_;
    const std::function<void()> arrived_;
    std::shared_ptr<const LImageBuffer> image_;
    What shown_, begun_;  // begun_: also when nothing came of it
    bool isChanged_ = true;
    std::shared_ptr<MVFrameJob> job_;  // null: none is being made
    std::chrono::steady_clock::time_point begin_;
    std::chrono::steady_clock::duration lastTook_{};  // after a slow one it isn't worth waiting for the next
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
