// Resizable dialogs with a toolbar and a status bar. They open where the user has left them.
#pragma once

#include <string>

#include "gui/windows/dialog.h"

class LWindowDialog : public LDialog {
public:
    // Like RunModal, with sizes in character cells. If the dialog is already open, brings it to the front and returns
    // false.
    bool OpenAsWindow(LWindow* owner, const std::string& placementSection, platform::Size size, platform::Size minimum);

    void Cancel() override;  // closes panels with OK, since they can't undo their changes
    void DestroyWindow() override;
    void OnSize(platform::Size content) override;

protected:
    virtual double PlaceToolbar(double width) { return (void)width, 0; }  // returns its height

private:
    std::string placementSection_;
};
