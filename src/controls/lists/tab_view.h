// Pages with tabs, counted from 0. See platform::TabView for more operations.
//
//   LTabView* const tabs = CreateTabView(kTabs);
//   tabs->AddTab("Видео", videoPage);
#pragma once

#include <string>

#include "controls/command_control.h"
#include "platform/controls.h"

class LTabView : public LCommandControl<platform::TabView> {
public:
    explicit LTabView(Look look = Tabs);

    int AddTab(const std::string& label, platform::Ref<platform::View> page = nullptr);  // after the others

    // Sends Press before another page is shown, and Action after that, also if the program has selected it.

protected:
    ~LTabView() override;
    void willSelect(int) override { SendIfBound(LControlEvent::Press); }
    void didSelect(int) override { SendIfBound(LControlEvent::Action); }
};
