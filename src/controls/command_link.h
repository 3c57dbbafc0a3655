// Large buttons that say what they will do: a title, and a note below it. Dialogs that offer a choice stack them.
#pragma once

#include <string>

#include "controls/button.h"

class LCommandLinkButton : public LButton {
public:
    LCommandLinkButton(const std::string& title, std::string note);

    platform::Size naturalSize() const override;
    platform::Image image;  // before the title, in place of the usual sign

    double GetHeight(double width) const;  // the title and the note take more lines where there is less room

protected:
    ~LCommandLinkButton() override;
    void draw(platform::Painter& painter, platform::Rect dirty) override;

private:
    struct Texts;
    Texts LayOut(double width) const;
    double GetTextLeft() const;

    const std::string note_;
};
