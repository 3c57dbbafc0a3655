// The pane of the main window in which the active composition is edited.
#pragma once

#include "canvas/canvas_display.h"
#include "gui/drag.h"
#include "gui/embedded_window.h"

class MVCanvas : public LEmbeddedWindow {
public:
    MVCanvas(MVProject& project, MVManagerRender& render);

    void RefreshCanvas();  // the active composition is another one, or looks different

    void Build() override;
    void Layout(platform::Rect area) override;

private:
    MVCanvasDisplay display_;
    LDropTarget drops_;
};
