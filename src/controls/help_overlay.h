// Covers a whole window, and explains its parts with bubbles. It disappears when the user clicks, presses a key or
// activates another window.
//
//   constexpr LHelpTip kTips[] = {{"Экспорт анимации в HTML5, GIF или видеофайл", 0.51, 0.09}};
//   helpOverlay_.ShowOver(*this, kTips);  // a member of the window
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "corelib/base/notifier.h"
#include "gui/paint/paint_control.h"

struct LHelpTip {
    const char* text;
    double x, y;  // the explained point, as parts of the window's size
};

class LHelpOverlay : public LPaintControl {
public:
    void ShowOver(LWindow& window, std::span<const LHelpTip> tips);  // `tips` must exist until the program ends
    void Hide();
    bool IsShown() const { return GetView() != nullptr; }

    int closeCommand = 0;  // sent to the window after the overlay has disappeared; 0 sends nothing

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonUp(platform::Point) override { Hide(); }
    void OnRButtonUp(platform::Point) override { Hide(); }

private:
    platform::Rect GetStartButton() const;

    std::span<const LHelpTip> tips_;
    bool hovered_ = false;  // true if the pointer is on the button
    std::unique_ptr<platform::EventFilter> keys_;
    std::vector<LConnection> ends_;  // events of the window that hide the overlay
};
