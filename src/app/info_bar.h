// A bar at the bottom of the main window that shows a message without interrupting the user. It has up to three buttons
// and a close button. A click on any of them hides the bar.
//
//   infoBar_.Show("Хотите посмотреть пример проекта?", {{"Открыть пример проекта", kCmdSampleProjects}});
#pragma once

#include <string>
#include <vector>

#include "controls/text/text_line.h"
#include "gui/paint/paint_control.h"

class LInfoBar : public LPaintControl {
public:
    struct Button {
        std::string title;
        int command = 0;  // sent to the window
    };

    void SetUp(LWindow& window);  // the bar is hidden at first
    void Show(const std::string& text, const std::vector<Button>& buttons = {}, int closeCommand = 0);
    void Hide();
    bool IsShown() const { return shown_; }
    bool Shows(const std::string& text) const { return shown_ && text_.GetText() == text; }
    bool Offers(int command) const;  // true if the bar is visible and has a button for the command

    void Layout(platform::Rect& area);  // reserves the bottom of `area` while the bar is visible

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override { SetHovered(HitTest(at)); }
    void OnMouseLeave() override { SetHovered(kNothing); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override;

private:
    static constexpr int kNothing = -1, kCross = -2;  // other values are the index of a button
    struct Places {
        platform::Rect text, cross;
        std::vector<platform::Rect> buttons;
    };
    Places GetPlaces() const;
    int HitTest(platform::Point at) const;
    void SetHovered(int spot);
    void ShowStrip(bool show);

    LTextLine text_;
    std::vector<LTextLine> titles_;
    std::vector<int> commands_;
    int closeCommand_ = 0;  // sent by the close button; 0 if there is none
    bool shown_ = false;
    int hovered_ = kNothing, pressed_ = kNothing;
};
