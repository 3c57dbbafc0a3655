// What the user does to the values of properties in the rows of the timeline. With keys there is one at the current
// time afterwards; without, the user may be asked whether there should be some.
#pragma once

#include <functional>

#include "editor/edit.h"
#include "editor/gesture.h"
#include "timeline/rows/lines.h"

class LWindow;

// The number is the first or second one of the line (0, 1), as it is shown (timeline/property_numbers.h).
void TypeNumber(MVEditorSession& session, const MVTimelineLine& line, int index, double number);
void ToggleProportionLock(MVEditorSession& session, const MVTimelineLine& line);

// Ask in a dialog for what the swatch of the line shows.
void ChooseSwatch(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner);
void RemoveFill(MVEditorSession& session, const MVTimelineLine& line);

// Changes a number by the way to the right or left.
class MVDragNumber : public MVGesture {
public:
    // `onClick`: the mouse was let go without a drag.
    MVDragNumber(MVEditorSession& session, const MVTimelineLine& line, int index, double x,
                 std::function<void()> onClick);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override { return platform::Cursor::LeftRight; }

private:
    MVEditorSession& session_;
    const MVTimelineLine line_;
    const int index_;
    const double pressedX_;
    const std::function<void()> onClick_;
    std::unique_ptr<MVModelNode> before_;  // the parameter at the press
    bool isDrag_ = false;
    MVPoint value_;  // now
    MVEdit edit_;
};
