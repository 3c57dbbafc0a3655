// The toolbar at the top of a window: buttons with images and names, which may be divided into tabs. Buttons without
// room are in a menu at the right end.
//
//   constexpr LToolBar::ToolBarItem kItems[] = {
//       {LToolBar::Button, kOpen, LPicture::OpenProject, "Открыть", "Открыть существующий проект"},
//       {LToolBar::Separator},
//       {LToolBar::ToggleButton, kPencil, LPicture::Pencil, "Карандаш", "Рисовать карандашом"},
//   };
//
//   class LSketchDialog : public LTabbedToolBarDialog {
//       void Build() override { toolBar_.InitSingle(*this, kToolBar, kItems, kKeys); }
//       void UpdateControls() override { toolBar_.EnableCommand(kPencil, canDraw_); }
//       ...
//   };
//
// Buttons post their commands to the window. A toggle button has its new state by then. The second click of a double
// click has the notify code LControlEvent::DoubleClick. Operations for a command affect all buttons with that command,
// on all tabs.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "controls/text/text_line.h"
#include "controls/toolbar/toolbar_layout.h"
#include "gui/input/menu.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/window_dialog.h"
#include "platform/look.h"

struct LToolBar {
    enum Kind {
        Button,
        ToggleButton,    // stays down until it is pressed again
        RadioButton,     // only one of them is down on each tab
        SplitButton,     // its arrow sends another command, see SetDropDownCommand
        DropDownButton,  // sends its command as soon as it is pressed, to open a menu
        Separator,
        Space,  // the following items are at the right end
        ToggleSplitButton,
        RadioSplitButton,
        ToggleDropDownButton,  // only CheckCommand sets its state
        RadioDropDownButton,   // only CheckCommand sets its state
    };
    static constexpr bool IsToggle(Kind kind) {
        return kind == ToggleButton || kind == ToggleSplitButton || kind == ToggleDropDownButton;
    }
    static constexpr bool IsRadio(Kind kind) {
        return kind == RadioButton || kind == RadioSplitButton || kind == RadioDropDownButton;
    }
    static constexpr bool IsSplit(Kind kind) {
        return kind == SplitButton || kind == ToggleSplitButton || kind == RadioSplitButton;
    }
    static constexpr bool IsDropDown(Kind kind) {
        return kind == DropDownButton || kind == ToggleDropDownButton || kind == RadioDropDownButton;
    }
    struct ToolBarItem {
        Kind kind = Button;
        int command = 0;
        int image = 0;  // the number of a picture
        const char* label = "";
        const char* toolTip = "";
    };
    struct Tab {
        int id = 0;  // sent as a command when the user chooses the tab
        const char* title = "";
        std::span<const ToolBarItem> items = {};
    };
};

class LTabbedToolBar : public LPaintControl {
public:
    LTabbedToolBar();
    ~LTabbedToolBar() override;

    // Call one of these in Build. The tables of keys must exist until the program ends.
    void InitTabs(LWindow& window, int id, std::span<const LToolBar::Tab> tabs, LShortcuts shortcuts = {});
    void InitSingle(LWindow& window, int id, std::span<const LToolBar::ToolBarItem> items, LShortcuts shortcuts = {});
    double GetNaturalHeight() const;  // 0 before one of these was called

    // Adds small buttons before the tabs, which are always visible. The operations below also work for them, except for
    // HideCommand.
    void SetCaptionButtons(std::span<const LToolBar::ToolBarItem> items);

    void EnableCommand(int command, bool enable);
    bool IsCommandEnabled(int command) const;
    void CheckCommand(int command, bool checked);  // a radio button is unchecked only by checking another one
    bool IsCommandChecked(int command) const;
    void SetCommandIcon(int command, int image);
    void SetCommandTooltip(int command, const std::string& text);
    void SetDropDownCommand(int command, int dropDownCommand);
    void HideCommand(int command, bool hide = true, int tab = 0);  // `tab` 0 stands for all tabs
    void HideTab(int tab);

    // The button's rectangle on the screen, for menus and pop-ups below it. If the button is in the menu at the right
    // end, returns the rectangle of the menu's button. Returns an empty rectangle if the button isn't on the selected
    // tab.
    platform::Rect GetCommandRect(int command) const;
    void ShowCommandHint(int command, const std::string& text);  // a bubble that points at it

    // The icons for sharing the program. They are visible if there is enough room.
    void ShowShareIcons(bool show = true);
    void HideShareIcons() { ShowShareIcons(false); }

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnShow(bool visible) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    void OnCommand(int command, int) override;  // gets commands from menus of the bar

private:
    struct Item {
        explicit Item(const LToolBar::ToolBarItem& row);

        LToolBar::Kind kind;
        int command, dropDownCommand = 0, image;
        LTextLine label;
        std::string toolTip;
        bool hidden = false, disabled = false, checked = false;
        const platform::Image& GetPicture();  // greyed while it is disabled

        std::optional<platform::Image> picture, greyed;  // loaded when they are first painted
    };
    struct Tab {
        Tab(int tabId, const char* tabTitle) : id(tabId), title(tabTitle) {}

        int id;
        LTextLine title;
        std::vector<Item> items;
        bool hidden = false;
    };
    // A part of the bar that can be pressed.
    struct Spot {
        enum Part { Nothing, OnCaptionButton, OnTab, OnItem, OnArrow, OnMenuButton, OnShareIcon, OnHelp };
        Part part = Nothing;
        size_t index = 0;
        bool operator==(const Spot&) const = default;
    };

    static bool HasArrow(LToolBar::Kind kind) { return LToolBar::IsSplit(kind) || LToolBar::IsDropDown(kind); }
    void Init(LWindow& window, int id, std::span<const LToolBar::Tab> tabs, LShortcuts shortcuts);
    std::span<Item> GetItems();  // of the chosen tab
    std::span<const Item> GetItems() const { return const_cast<LTabbedToolBar*>(this)->GetItems(); }
    Item* GetItem(Spot spot);  // null if it isn't a button
    const Item* GetItem(Spot spot) const { return const_cast<LTabbedToolBar*>(this)->GetItem(spot); }
    const Item* FindItem(int command) const;  // on any tab, or before the tabs
    template <class Change>
    void ChangeItems(int command, Change change);
    void SetChecked(Tab& tab, Item& item, bool checked);
    void InvalidateItem(const Item& item);

    void ShowTab(size_t index);

    LToolBarLayout GetLayout() const;
    static platform::Rect GetSpotRect(const LToolBarLayout& layout, Spot spot);
    Spot HitTest(platform::Point at) const;
    std::string GetToolTip(Spot spot) const;

    void PaintTabStrip(LPaintContext& context, const LToolBarLayout& layout);
    void PaintStripIcon(LPaintContext& context, platform::Rect area, Spot spot, const platform::Image& picture) const;
    void PaintItem(LPaintContext& context, platform::Rect area, size_t index);
    void PaintMenuButton(LPaintContext& context, platform::Rect area) const;
    platform::look::State GetState(Spot spot) const;

    void SetHovered(Spot spot);
    void Press(Spot spot);
    void Choose(Spot spot);
    std::vector<Spot> GetKeySpots() const;
    Spot GetFocus() const;
    bool IsDisabled(Spot spot) const;
    bool OpensMenu(Spot spot) const;  // true if it opens a menu as soon as it is pressed
    void OpenMenu(Spot spot);
    void ShowHiddenItems();
    void ChooseItem(Tab& tab, Item& item);
    void ChooseTab(size_t index);

    Tab caption_{0, ""};  // the buttons before the tabs
    std::vector<Tab> tabs_;
    size_t current_ = 0;
    bool hasTabStrip_ = true, wantsShareIcons_ = true;
    LShortcuts shortcuts_;

    Spot hovered_, pressed_;
    Spot focus_;   // the part that has the keyboard
    Spot opened_;  // painted as pressed while its menu opens
    platform::Timer openedEnds_;
};

// A dialog with a toolbar at its top, if Build creates one.
class LTabbedToolBarDialog : public LWindowDialog {
protected:
    double PlaceToolbar(double width) override;

    LTabbedToolBar toolBar_;
};
