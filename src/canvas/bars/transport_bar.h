// The playback buttons at the left end of the bar below the canvas.
#pragma once

#include "editor/pane_refresh.h"
#include "gui/windows/embedded_window.h"

// Follows the session: a change of any kind but time updates the buttons, provided the window has
// been created. session_ has to stay declared above refresh_, because the initialiser of refresh_
// uses it.
class MVTransportBar : public LEmbeddedWindow {
public:
    explicit MVTransportBar(MVEditorSession& session) : session_(session) {}

    static double GetWidth();

    void Build() override;
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    void ShowModeMenu();

    MVEditorSession& session_;
    MVPaneRefresh refresh_{session_, [this](const MVChange& change) {
                               if (change.kind != MVChange::Time && IsCreated()) UpdateControls();
                           }};
    LConnection playing_;
};
