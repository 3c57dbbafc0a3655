// Lies over a whole window and explains its parts with bubbles that point at them. A click, a key or another window
// ends it.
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
    double x, y;  // where it points, as shares of the window's content
};

class LHelpOverlay : public LPaintControl {
public:
    void ShowOver(LWindow& window, std::span<const LHelpTip> tips);  // the tips live as long as the program
    void Hide();
    bool IsShown() const { return GetView() != nullptr; }

    int closeCommand = 0;  // told to the window when it has gone; 0: nothing

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonUp(platform::Point) override { Hide(); }
    void OnRButtonUp(platform::Point) override { Hide(); }

private:
    platform::Rect GetStartButton() const;

    std::span<const LHelpTip> tips_;
    bool hovered_ = false;  // the button
    std::unique_ptr<platform::EventFilter> keys_;
    std::vector<LConnection> ends_;  // other reasons to go
};
