// How the preview is doing: whether it is still being rendered, how many frames a second are seen during playback, and
// whether its memory is too small.
#pragma once

#include <functional>
#include <string>

#include "editor/session.h"
#include "gui/paint/paint_control.h"
#include "gui/timer_owner.h"

class MVStatusIndicator : public LPaintControl, private LTimerOwner {
public:
    explicit MVStatusIndicator(MVEditorSession& session);
    std::function<void()> onMemoryNews;  // there is too little, or no longer
    void Stop() { KillAllTimers(); }     // before its window goes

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
