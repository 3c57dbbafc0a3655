// The bar below the canvas: zoom, quality and grid of the view, playback buttons, and the current time.
#pragma once

#include <functional>

#include "canvas/bars/time_fields.h"
#include "canvas/bars/transport_bar.h"
#include "editor/pane_refresh.h"
#include "gui/windows/embedded_window.h"

class MVCanvasBar : public LEmbeddedWindow {
public:
    static constexpr double kHeight = UnitY(2.54);

    explicit MVCanvasBar(MVEditorSession& session) : session_(session) {}

    std::function<void(bool on)> onShowGrid;
    std::function<void()> onTyped;  // called after Return or Escape in one of the time fields

    const platform::View* GetPreviousKeyButton() const;

    void FinishTyping() { times_.EndTyping(); }
    void UpdateInfoBar();  // shows the current values of the composition

    void Build() override;
    void TearDown() override { tipEnds_.stop(); }
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnKeyDown(LKey key) override;

private:
    void ShowToggle(int id, bool on);
    void ShowGrid(bool show);
    void TogglePreviousKeyOverlay();
    void ShowAspectMenu();
    void ShowQualityMenu();
    void SetAspect(LAspectRatio aspect);
    void AskForAspect();
    void SetQuality(double quality);
    void SetZoom(double zoom);

    MVEditorSession& session_;
    MVTransportBar transport_{session_};
    MVTimeFields times_{*this, session_};
    platform::Timer tipEnds_{[this] { HideBubbleTip(); }};
    MVPaneRefresh refresh_{session_, [this](const MVChange&) { UpdateInfoBar(); }};
};
