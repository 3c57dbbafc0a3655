// The strip with the start times of the slides and the current time, which the mouse can set.
#pragma once

#include <functional>

#include "editor/session.h"
#include "gui/paint/paint_control.h"
#include "gui/timer_owner.h"
#include "timeline/storyboard/slide_layout.h"

class MVStoryBoardStrip : public LPaintControl, private LTimerOwner {
public:
    MVStoryBoardStrip(MVEditorSession& session, MVSlideLayout& layout) : session_(session), layout_(layout) {}

    std::function<void()> onTimeSet, onPageChanged;  // called after the mouse has set the time, or turned a page
    std::function<void()> onMenu;

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override { KillAllTimers(); }
    void OnRButtonDown(platform::Point) override {
        if (onMenu) onMenu();
    }

private:
    void SetTimeAt(double x);
    void OnTimer(int) override;  // turns pages while the pointer is held beyond an end

    MVEditorSession& session_;
    MVSlideLayout& layout_;
    double draggedTo_ = 0;
};

std::string FormatSlideTime(double milliseconds);  // for example "1:02:03.004"
