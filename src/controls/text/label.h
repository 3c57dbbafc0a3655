// Labels and links.
#pragma once

#include <string>

#include "controls/command_control.h"
#include "gui/windows/window_controls.h"
#include "platform/controls.h"

// A text that can be wrapped or shortened. Its alignment in use can differ from the one asked for,
// as it also depends on the height of the frame.
class LStaticText : public LCommandControl<platform::Label> {
public:
    static constexpr double kLineGap = 2;  // between wrapped lines

    explicit LStaticText(const std::string& text, const LStaticTextFormat& format = {});

protected:
    ~LStaticText() override;
    void frameChanged() override;

private:
    // The alignment asked for. It is kept because box.valign is overwritten whenever the frame
    // changes.
    const LStaticTextFormat::VAlign valign_;
};

// Opens its address, or sends its id as a command if it has none.
class LHyperLink : public LStaticText {
public:
    LHyperLink(const std::string& text, std::string url);

    std::string url;

    void setEnabled(bool enabled) override;

protected:
    ~LHyperLink() override;
    bool mouse(const platform::MouseEvent& event) override;
    bool key(const platform::KeyEvent& event) override;
    bool acceptsFocus() const override;
    void frameChanged() override;
    void draw(platform::Painter& painter, platform::Rect dirty) override;

private:
    void Follow();
    void ShowHand(bool show);

    // True from a press on the link until the button is released, wherever that happens.
    bool pressed_ = false;
};
