// The pane below the canvas: the time of the active composition, its objects and their keys.
#pragma once

#include "gui/windows/embedded_window.h"
#include "timeline/layer_panel.h"

class MVControlComposition : public LEmbeddedWindow {
public:
    explicit MVControlComposition(MVEditorSession& session);

    void Build() override;
    void Layout(platform::Rect area) override;

private:
    void ShowComposition(const MVChange& change);

    MVEditorSession& session_;
    MVTimeScale scale_;
    MVSerial shown_ = 0;  // the composition that the scale belongs to
    MVPanelComposition rows_{session_, scale_};
    MVPaneRefresh refresh_;
};
