// A row of tabs. If there isn't enough room, arrows at both ends scroll them while they are pressed.
//
//   tabs_.selectedCommand = kShowPage;
//   tabs_.Attach(*this, kTabs);
//   tabs_.AddTab({.name = "Композиции"});
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "controls/text/text_line.h"
#include "gui/paint/paint_control.h"
#include "platform/look.h"
#include "platform/loop.h"

class LTabBar : public LPaintControl {
public:
    struct Tab {
        std::string name, detail, toolTip;  // the detail follows the name in smaller letters
        int64_t data = 0;
        bool closable = true;  // if the bar has close boxes
    };

    LTabBar();

    void AddTab(Tab tab);
    void RemoveTab(int index);
    int GetTabCount() const { return static_cast<int>(tabs_.size()); }
    const Tab& GetTab(int index) const { return tabs_[static_cast<size_t>(index)].tab; }

    void SelectTab(int index);                          // also scrolls to the tab; ignores an invalid index
    int GetSelectedIndex() const { return selected_; }  // -1 if there is none

    // Commands that are sent at once when the user does something; 0 for none.
    int selectingCommand = 0, selectedCommand = 0;  // before and after another tab is selected
    int closeCommand = 0, menuCommand = 0;          // for GetCommandTab; the bar doesn't close tabs itself
    int GetCommandTab() const { return commandTab_; }

    bool hasCloseBoxes = false, middleClickCloses = false;
    LKey closeKey;        // shown in the tool tip of the close box
    double tabWidth = 0;  // of all tabs; if 0, the width depends on the texts

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override;
    void OnShow(bool visible) override;
    void OnMouseMove(platform::Point at) override { SetHovered(HitTest(at)); }
    void OnMouseLeave() override { SetHovered({}); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnMButtonDown(platform::Point at) override;
    void OnMButtonUp(platform::Point at) override;
    void OnRButtonUp(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;

private:
    struct Item {
        Tab tab;
        LTextLine name, detail;
    };
    struct Spot {
        enum Part { Nothing, OnTab, OnCloseBox, OnLeftArrow, OnRightArrow } part = Nothing;
        int index = -1;
        bool operator==(const Spot&) const = default;
    };

    double GetTabWidth(const Item& item) const;
    bool HasCloseBox(const Item& item) const { return hasCloseBoxes && item.tab.closable; }
    double GetContentWidth() const;
    platform::Rect GetRoom() const;              // the area between the arrows
    platform::Rect GetTabArea(int index) const;  // changes with the scroll position
    static platform::Rect GetCloseBox(platform::Rect tab);
    double GetLastOffset() const;
    bool CanScroll(Spot::Part arrow) const;

    Spot HitTest(platform::Point at) const;
    void SetHovered(Spot spot);
    platform::look::State GetState(Spot spot) const;
    void ChooseTab(int index);
    void SendTabCommand(int command, int index);

    void EnsureTabVisible(int index);
    void ScrollTo(double offset);
    void SlideTo(double offset);
    void SlideToWholeTab(Spot::Part arrow);
    void Tick();

    void PaintTab(LPaintContext& context, int index) const;
    void PaintArrow(LPaintContext& context, Spot::Part arrow) const;

    std::vector<Item> tabs_;
    int selected_ = -1, commandTab_ = -1;
    Spot hovered_, pressed_;

    double offset_ = 0;  // the scroll position
    double slideFrom_ = 0, slideTo_ = 0;
    int slideStep_ = 0;
    platform::Timer tick_;
};
