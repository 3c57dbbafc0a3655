// The strip under the canvas: how the composition is shown, and the time that it shows.
#pragma once

#include "gui/windows/embedded_window.h"
#include "model/project.h"

class MVToolbarCanvas : public LEmbeddedWindow {
public:
    static constexpr double kHeight = UnitY(2.54);

    explicit MVToolbarCanvas(MVProject& project) : project_(project) {}

    void UpdateInfoBar();  // to the composition, or to what has changed of it

    void Build() override;
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    template <class Event>
    void Tell(const Event& event) {
        SendMessageToWindow(Id(), event);
    }
    void SetText(int id, const std::string& text);
    void ShowToggle(int id, bool on);
    void ShowGrid(bool show);
    void ShowAspectMenu();
    void ShowQualityMenu();
    void SetAspect(LAspectRatio aspect);
    void SetQuality(double quality);
    void SetZoom(double zoom);

    MVProject& project_;
};
