// Bubbles with tips for new users: at a path when it is opened, at the handles of a frame, and after some time without
// input.
#pragma once

#include "canvas/canvas_display.h"
#include "platform/loop.h"

class MVCanvasTips {
public:
    explicit MVCanvasTips(MVCanvasDisplay& display);

    void OnChange();  // called after changes of the session, except for steps of a drag
    void Stop() {     // no tips until the next change
        resting_.stop();
        handle_.stop();
    }

private:
    void ShowAnimatedTextTip();
    void ShowShapePathTip();
    void ShowProportionsTip();
    void ShowRestingTip();  // tells how to move the view, or how to rotate the selected object
    void ShowRotationTip();
    bool ShowBubbleTipAt(const char* key, const std::string& text, platform::Point onCanvas);

    MVCanvasDisplay& display_;
    const MVCanvasView& view_;
    bool isPathEdited_ = false;
    MVTool tool_ = MVTool::Select;  // the tool at the last change
    platform::Timer resting_{[this] { ShowRestingTip(); }}, handle_{[this] { ShowProportionsTip(); }};
};
