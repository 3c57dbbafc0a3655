// A grid of images with names below them, from which the user chooses. Items can be in groups with titles.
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
    int icon = -1;  // -1 for none
    int64_t data = 0;
    bool selected = false;
};

class LPaintListControl : public LScrollPaintControl, public LCommandTable {
public:
    static constexpr int kNoGroup = -1;
    // Several: users select more items with Shift or Command, or by drawing a frame around them. Ranges: as for files,
    // Shift selects all items up to the clicked one, and a click on one of several selected items selects only that
    // one.
    enum Selection { One, Several, Ranges };

    explicit LPaintListControl(Selection selection = One);

    // The size of the room for each image, which keeps its proportions. Cells share the width; `least` is their
    // smallest size.
    void SetIconSize(platform::Size size);
    void SetCellSize(platform::Size least);

    int AddImage(const platform::Image& image);  // returns the icon's number
    void SetImage(int icon, const platform::Image& image);
    void LoadIcons(const std::vector<int>& pictures);  // replaces all icons; missing pictures leave an empty place
    void AddGroup(int key, const std::string& title);
    // Returns the item's index, or -1 if there is no such group. Items without a group come first.
    int AddItem(const std::string& label, int icon, int64_t data = 0, int group = kNoGroup);
    void Clear();  // deletes all items and icons
    int GetItemCount() const { return static_cast<int>(items_.size()); }
    const LPaintListItem& GetItem(int index) const { return items_[static_cast<size_t>(index)]; }

    void SelectItem(int index);  // selects only this item, and scrolls to it; -1 selects none
    void AddToSelection(int index);
    int GetSelectedItem() const;  // the first selected item; -1 if there is none
    int CountSelectedItems() const;
    // Selects the item; -1 if there is none. If not `whole`, the name only has to begin with `text`.
    int FindItemByName(const std::string& text, bool whole);

    // Commands that are sent to the window; 0 for none. clickCommand is also sent for clicks beside the items, and for
    // Return. dragCommand is sent when the user begins to drag items: call StartDrag then.
    int selectionCommand = 0, clickCommand = 0, dragCommand = 0;
    int menuCommand = 0;  // sent at once for a right click; if 0, that sends clickCommand
    void SetCommand(LControlEvent event, int command) override;  // sets the commands above, for SetControlCommandId

    LDragImage GetDragImage() const;  // shows the visible selected items, for StartDrag

    bool usesAllKeys = true;  // if false, the window gets all keys but the arrows

    // Returns the text of an item's tool tip. If it isn't set, tool tips show names that are cut.
    std::function<std::string(int item)> describe;

    void SetBackgroundColor(const platform::Colour& color);
    void SetBackgroundImage(const platform::Image& image);  // in the lower right corner
    void SetDefaultText(const std::string& text);           // visible while there are no items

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
    struct Band {  // a frame drawn by the user, which selects items inside, or deselects them if they were selected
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
    std::vector<LPaintListItem> items_;  // in the order of the groups
    std::vector<Group> groups_{{}};
    std::vector<platform::Image> icons_;
    platform::Size iconSize_{48, 48}, leastCell_;
    LIconGrid grid_;

    int current_ = -1;  // the item from which the arrow keys move
    int hovered_ = -1;
    int toggledOnRelease_ = -1;  // this item is deselected at the release, unless it was dragged
    int leftOnRelease_ = -1;     // only this item stays selected after the release, unless it was dragged
    std::optional<platform::Point> pressedAt_;  // set while an item is pressed and not dragged yet
    std::optional<Band> band_;
    platform::Timer bandScrolls_;
    std::string typed_;  // the text that was typed without a pause
    platform::Timer typingEnds_;

    platform::Colour background_ = platform::look::kWindow;
    platform::Image corner_;
    std::string defaultText_;
};
