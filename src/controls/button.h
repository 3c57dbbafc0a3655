// Every button of the program: push buttons, switches, check boxes, radio buttons, flat ones with a picture.
#pragma once

#include <functional>

#include "controls/command_control.h"
#include "platform/controls.h"

class LPaintContext;

class LButton : public LCommandControl<platform::Button> {
public:
    using LCommandControl::LCommandControl;

    void SetImage(const platform::Image& image);  // beside the title, or alone
    bool titleIsBelow = false;                    // the image

    // A button with a Press command acts while it is held: in place of its Action at the end of a click it sends
    // Release when it is let go, wherever the pointer is by then.

    std::function<void(LPaintContext& context, int id)> paint;  // in place of the usual looks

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
