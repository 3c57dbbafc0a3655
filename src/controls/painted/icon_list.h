// A grid of images with names below them, in titled groups where there are many, from which the user chooses.
//
//   LPaintListControl samples_;
//
//   samples_.Attach(*this, kSamples);
//   samples_.SetIconSize({150, 100});
//   samples_.clickCommand = kOpenSample;
//   for (const Sample& sample : samples) samples_.AddItem(sample.name, samples_.AddImage(sample.image));
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "controls/command_control.h"
#include "controls/painted/icon_grid.h"
#include "gui/input/drag.h"
#include "gui/paint/scroll_paint_control.h"
#include "platform/look.h"
#include "platform/loop.h"

struct LPaintListItem {
    std::string label;
    int icon = -1;  // -1: none
    int64_t data = 0;
    bool selected = false;
};

class LPaintListControl : public LScrollPaintControl, public LCommandTable {
public:
    static constexpr int kNoGroup = -1;
    // Several: with Shift, Command, or a frame drawn around them. Ranges: as files are selected, so that Shift takes
    // all up to the clicked one, and a click on one of several leaves only it.
    enum Selection { One, Several, Ranges };

    explicit LPaintListControl(Selection selection = One);

    // The room for each image, which keeps its shape. Cells share the width; they are at least as large as this.
    void SetIconSize(platform::Size size);
    void SetCellSize(platform::Size least);

    int AddImage(const platform::Image& image);  // the icon's number
    void SetImage(int icon, const platform::Image& image);
    void LoadIcons(const std::vector<int>& pictures);  // in place of those before; a missing one shows nothing
    void AddGroup(int key, const std::string& title);
    // The item's index; -1: no such group. Without a group it stands before all of them.
    int AddItem(const std::string& label, int icon, int64_t data = 0, int group = kNoGroup);
    void Clear();  // items and icons
    int GetItemCount() const { return static_cast<int>(items_.size()); }
    const LPaintListItem& GetItem(int index) const { return items_[static_cast<size_t>(index)]; }

    void SelectItem(int index);  // alone, and scrolls to it; -1: none
    void AddToSelection(int index);
    int GetSelectedItem() const;  // the first of them; -1: none
    int CountSelectedItems() const;
    int FindItemByName(const std::string& text, bool whole);  // selects it; -1: none. In part: from the start

    // 0: nothing. A click is told on free room, too; Return on an item counts as one. Moving a selected item tells the
    // third: StartDrag it then.
    int selectionCommand = 0, clickCommand = 0, dragCommand = 0;
    int deleteCommand = 0;                                       // of the key
    int menuCommand = 0;                                         // of a right click, in place of clickCommand; at once
    void SetCommand(LControlEvent event, int command) override;  // the same, for SetControlCommandId

    LDragImage GetDragImage() const;  // the selected items that show, for StartDrag

    // What an item's tool tip says. Without it, names that are cut are shown in full.
    std::function<std::string(int item)> describe;

    void SetBackgroundColor(const platform::Colour& color);
    void SetBackgroundImage(const platform::Image& image);  // in the lower right corner
    void SetDefaultText(const std::string& text);           // shows while there are no items

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override;
    void OnShow(bool visible) override;
    void OnScroll() override { Invalidate(); }

    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { SetHovered(-1); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnChar(const std::string& text) override;

private:
    struct Group {
        int key = kNoGroup;
        std::string title = {};
        int items = 0;
    };
    struct Band {  // drawn around items; what lies in it is selected, or no longer
        platform::Point from, to;
        platform::Rect Area() const;
    };

    void Rearrange();
    void ToggleItems(const std::vector<int>& items);
    void SelectRange(int from, int to, bool adds);
    void SetHovered(int item);
    void ScrollBand();
    bool IsLabelCut(int item) const;
    void PaintItem(LPaintContext& context, int index, bool isSelected) const;

    const Selection selection_;
    std::vector<LPaintListItem> items_;  // group by group
    std::vector<Group> groups_{{}};
    std::vector<platform::Image> icons_;
    platform::Size iconSize_{48, 48}, leastCell_;
    LIconGrid grid_;

    int current_ = -1;  // where the arrow keys start
    int hovered_ = -1;
    int toggledOnRelease_ = -1;                 // unless it is dragged away
    int leftOnRelease_ = -1;                    // as the only selected one, unless it is dragged away
    std::optional<platform::Point> pressedAt_;  // on an item, until it is dragged away
    std::optional<Band> band_;
    platform::Timer bandScrolls_;
    std::string typed_;  // without a pause
    platform::Timer typingEnds_;

    platform::Colour background_ = platform::look::kWindow;
    platform::Image corner_;
    std::string defaultText_;
};
