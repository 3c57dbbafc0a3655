// The window "О программе": the version and the maker of the program, and the licences of its components.
#pragma once

#include <string>
#include <vector>

#include "gui/windows/modeless_dialog.h"

class LAboutBox : public LModelessDialog {
public:
    ~LAboutBox() override { DestroyWindow(); }

    void ShowAboutBox(LWindow& owner);  // opens the window, or brings it to the front

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void Layout(platform::Rect area) override;

private:
    void ShowPage(int page);

    std::vector<std::string> texts_;  // the texts of all pages except the first
};
