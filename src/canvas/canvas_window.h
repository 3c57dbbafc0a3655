// The pane of the main window in which the active composition is edited.
#pragma once

#include "canvas/canvas_bar.h"
#include "canvas/canvas_display.h"
#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"

class MVCanvas : public LEmbeddedWindow {
public:
    MVCanvas(MVProject& project, MVManagerRender& render);

    void RefreshCanvas();  // the active composition is another one, or looks different
    void SetTool(MVCanvasTool tool) { display_.SetTool(tool); }
    MVCanvasTool GetTool() const { return display_.GetTool(); }
    bool NudgeSelection(int x, int y, bool recordUndo) { return display_.NudgeSelection(x, y, recordUndo); }
    void SetLiveDrawing(bool live) { display_.SetLiveDrawing(live); }

    void Build() override;
    void Layout(platform::Rect area) override;
    bool OnMessage(const LWindowMessage& message) override;

private:
    MVCanvasDisplay display_;
    MVToolbarCanvas bar_;
    LDropTarget drops_;
};
