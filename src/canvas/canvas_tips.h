// Bubbles on the canvas that help newcomers: at a path when it opens, at the handles of a frame, and when nothing has
// been done for a while.
#pragma once

#include "canvas/canvas_display.h"
#include "platform/loop.h"

class MVCanvasTips {
public:
    explicit MVCanvasTips(MVCanvasDisplay& display);

    void OnChange();  // of the session, but for steps of a drag
    void Stop() {     // until the next change
        resting_.stop();
        handle_.stop();
    }

private:
    void ShowAnimatedTextTip();
    void ShowShapePathTip();
    void ShowProportionsTip();
    void ShowRestingTip();  // how to move the view, or to turn the selected object
    void ShowRotationTip();
    bool ShowBubbleTipAt(const char* key, const std::string& text, platform::Point onCanvas);

    MVCanvasDisplay& display_;
    const MVCanvasView& view_;
    bool isPathEdited_ = false;
    MVTool tool_ = MVTool::Select;  // the last one that it knows of
    platform::Timer resting_{[this] { ShowRestingTip(); }}, handle_{[this] { ShowProportionsTip(); }};
};
