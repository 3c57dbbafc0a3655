// Sliders with integer positions. In vertical ones the minimum is at the top.
#pragma once

#include "controls/command_control.h"
#include "gui/tool_tip.h"
#include "platform/controls.h"

class LTrackBar : public LCommandControl<platform::Slider> {
public:
    explicit LTrackBar(bool showsValue = false, int ticks = 10);

    void SetRange(int minimum, int maximum);
    void SetPosition(int position);
    int GetPosition() const;

protected:
    ~LTrackBar() override;
    bool mouse(const platform::MouseEvent& event) override;
    void changed() override {
        ShowValue();
        Send(LControlEvent::Action);
    }
    void trackingEnded() override;
    void frameChanged() override;
    void draw(platform::Painter& painter, platform::Rect dirty) override;
    void ShowValue();

private:
    const bool showsValue_;  // beside the knob while the user drags it
    const int ticks_;
    bool upright_ = false;
    LToolTip tip_{LToolTip::Bubble};
};

// A track bar from 0 to 100, between an icon for quiet and one for loud.
class LVolumeSlider : public LCommandControl<platform::Control> {
public:
    LVolumeSlider(const platform::Image& quiet, const platform::Image& loud);

    LTrackBar& Bar() const;
    void SetCommand(LControlEvent event, int command) override;
    void setEnabled(bool enabled) override;

protected:
    ~LVolumeSlider() override;
    void frameChanged() override;

private:
    class Level;
    const platform::Ref<platform::ImageView> quiet_, loud_;
    const platform::Ref<Level> bar_;
};
