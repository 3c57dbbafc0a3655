// Resizable dialogs with a toolbar and a status bar. They open where the user has left them.
#pragma once

#include <string>

#include "gui/windows/dialog.h"

class LWindowDialog : public LDialog {
public:
    // Like RunModal, with sizes in character cells. If it is open already, it comes to the front; returns false.
    bool OpenAsWindow(LWindow* owner, const std::string& placementSection, platform::Size size, platform::Size minimum);

    void Cancel() override;  // counts as OK in panels, which can't take anything back
    void DestroyWindow() override;
    void OnSize(platform::Size content) override;

protected:
    virtual double PlaceToolbar(double width) { return (void)width, 0; }  // returns its height

private:
    std::string placementSection_;
};
