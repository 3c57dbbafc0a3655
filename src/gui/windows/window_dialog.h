// Resizable dialogs that open where the user left them, with bars above and below their layout.
#pragma once

#include <string>

#include "gui/windows/dialog.h"

class LWindowDialog : public LDialog {
public:
    // A modal run; sizes of the content in character cells. Already open, it comes to the front: the answer is false.
    bool OpenAsWindow(LWindow* owner, const std::string& placementSection, platform::Size size, platform::Size minimum);

    void Cancel() override;  // a panel has nothing to take back: that counts as OK
    void DestroyWindow() override;
    void OnSize(platform::Size content) override;

protected:
    virtual double PlaceToolbar(double width) { return (void)width, 0; }  // across the top; how high it is

private:
    std::string placementSection_;
};
