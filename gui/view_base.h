// The base of the views that stand for an object of ours: it hears the view's mouse events and drops.
#pragma once

#include "gui/drag.h"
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

private:
    LMouseHandler* handler_ = nullptr;
    bool leaveIsDue_ = false;  // the pointer has left with a button down
};
