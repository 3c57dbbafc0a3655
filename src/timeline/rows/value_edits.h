// Edits of property values in the rows of the timeline. If the property has keys, the new value becomes a key at the
// current time. If it has none, the user may be asked whether to animate it.
#pragma once

#include <functional>

#include "editor/edit.h"
#include "editor/gesture.h"
#include "timeline/rows/lines.h"

class LWindow;

// `index` is 0 for the first number of the line and 1 for the second. `number` is in the unit that is shown.
void TypeNumber(MVEditorSession& session, const MVTimelineLine& line, int index, double number);
void ToggleProportionLock(MVEditorSession& session, const MVTimelineLine& line);

// Opens the dialog for the colour or gradient of the line.
void ChooseSwatch(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner);
void RemoveFill(MVEditorSession& session, const MVTimelineLine& line);

// Changes a number by dragging to the right or left.
class MVDragNumber : public MVGesture {
public:
    // `onClick` is called if the mouse was released without dragging.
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
    std::unique_ptr<MVModelNode> before_;  // the parameter when the mouse was pressed
    bool isDrag_ = false;
    MVEdit edit_;
};
