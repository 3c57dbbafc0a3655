// Large buttons with a title and an explanation below it, for dialogs that offer several actions.
#pragma once

#include <string>

#include "controls/button.h"

class LCommandLinkButton : public LButton {
public:
    LCommandLinkButton(const std::string& title, std::string note);

    platform::Size naturalSize() const override;
    platform::Image image;  // before the title, instead of the usual arrow

    double GetHeight(double width) const;  // narrow buttons wrap their texts

protected:
    ~LCommandLinkButton() override;
    void draw(platform::Painter& painter, platform::Rect dirty) override;
    bool key(const platform::KeyEvent& event) override;  // the arrow keys go to the other choices

private:
    struct Texts;
    Texts LayOut(double width) const;
    double GetTextLeft() const;

    const std::string note_;
};
