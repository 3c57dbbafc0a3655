// The base of views that belong to a window or a painted control. It passes on mouse events and drops.
#pragma once

#include "gui/input/drag.h"
#include "platform/view.h"

class LMouseHandler;

class LViewBase : public LDropView<platform::View> {
public:
    using LDropView::LDropView;

    void SetMouseHandler(LMouseHandler* handler);
    LMouseHandler* GetMouseHandler() const { return handler_; }

protected:
    ~LViewBase() override;
    bool mouse(const platform::MouseEvent& event) override;
    void captureLost() override;

private:
    void TellDueLeave();
    bool IsHandlers(const platform::MouseEvent& event);

    LMouseHandler* handler_ = nullptr;
    unsigned pressed_ = 0;  // a bit for each button that was pressed here
    bool inside_ = false, leaveIsDue_ = false;
};
