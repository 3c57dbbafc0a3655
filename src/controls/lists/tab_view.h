// Pages behind tabs, numbered from 0. What platform::TabView can do, it can.
//
//   LTabView& tabs = CreateTabView(kTabs);
//   tabs.AddTab("Видео", videoPage);
#pragma once

#include <string>

#include "controls/command_control.h"
#include "platform/controls.h"

class LTabView : public LCommandControl<platform::TabView> {
public:
    explicit LTabView(Look look = Tabs);

    int AddTab(const std::string& label, platform::Ref<platform::View> page = nullptr);  // behind the others

    // Sends Press before another page shows, whoever chose it, and Action after that.

protected:
    ~LTabView() override;
    void willSelect(int) override { SendIfBound(LControlEvent::Press); }
    void didSelect(int) override { SendIfBound(LControlEvent::Action); }
};
