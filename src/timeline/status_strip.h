// Shows the state of the preview: whether frames are still being rendered, the frame rate during playback, and whether
// the memory for cached frames is too small.
#pragma once

#include <functional>
#include <string>

#include "editor/session.h"
#include "gui/paint/paint_control.h"
#include "gui/timer_owner.h"

class MVStatusStrip : public LPaintControl, private LTimerOwner {
public:
    explicit MVStatusStrip(MVEditorSession& session);
    std::function<void()> onMemoryNews;  // called when memory becomes too small, or sufficient again
    void Stop() { KillAllTimers(); }     // call it before the window is destroyed

protected:
    void Paint(LPaintContext& context) override;

private:
    void OnTimer(int) override;
    void ShowFrameRate();
    void Show(const std::string& text, const char* toolTip);

    MVEditorSession& session_;
    std::string text_;
    bool isSlow_ = false, lacksMemory_ = false;
    int dots_ = 0;
    LConnection changes_, playing_, measured_;
};
