// All buttons of the program: push buttons, toggle buttons, check boxes, radio buttons, and flat ones with an image.
#pragma once

#include <functional>

#include "controls/command_control.h"
#include "platform/controls.h"

class LPaintContext;

class LButton : public LCommandControl<platform::Button> {
public:
    using LCommandControl::LCommandControl;

    void SetImage(const platform::Image& image);  // beside the title, or alone
    bool titleIsBelow = false;                    // true if the title is below the image instead of beside it

    // If a command is set for Press, the button sends it as soon as it is pressed, and sends Release instead of Action
    // afterwards, also if the mouse was released outside.

    std::function<void(LPaintContext& context, int id)> paint;  // replaces the usual painting

protected:
    ~LButton() override;
    bool mouse(const platform::MouseEvent& event) override;
    void clicked() override;
    void trackingEnded() override;
    void arrowPressed() override { Send(LControlEvent::MenuOpen); }
    void draw(platform::Painter& painter, platform::Rect dirty) override;

private:
    void SendAction();
    bool ActsWhileHeld() const { return GetCommand(LControlEvent::Press) != kNoCommand; }

    bool held_ = false;
};
