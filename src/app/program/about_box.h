// What the program is, who made it, and the licences of what it is made of.
#pragma once

#include <string>
#include <vector>

#include "gui/windows/modeless_dialog.h"

class LAboutBox : public LModelessDialog {
public:
    ~LAboutBox() override { DestroyWindow(); }

    void ShowAboutBox(LWindow& owner);  // or brings it forward

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void Layout(platform::Rect area) override;

private:
    void ShowPage(int page);

    std::vector<std::string> texts_;  // of the pages behind the first one
};
