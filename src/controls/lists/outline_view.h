// What lists and trees have in common: they own their items and tell their window what happens to them. What
// platform::OutlineView can do, they can, too.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "controls/command_control.h"
#include "corelib/base/color.h"
#include "gui/input/drag.h"
#include "platform/outline.h"

// What a cell has beside its text.
struct LListCell {
    int image = -1;  // before the text, by its index in the view's images; -1: none
    int64_t data = 0;
};

// A row of a list, or an item of a tree. Call update() of the view after changing one.
struct LListItem {
    std::vector<std::string> texts;  // by column
    std::vector<LListCell> cells;    // likewise, as far as Cell has made them
    int64_t data = 0;
    int image = -1;          // before the first text, by its index in the view's images; -1: none
    int selectedImage = -1;  // in its place while the item is selected; -1: the same
    bool checked = false, hasCheckBox = true;
    std::optional<LGuiColor> color, background;  // none: as all have them

    // Of a tree.
    LListItem* parent = nullptr;  // null on the top level
    std::vector<std::unique_ptr<LListItem>> items;

    const std::string& Text(int column = 0) const;  // empty: it has none there
    LListCell& Cell(int column);                    // of a column behind the first
};

class LOutlineView : private platform::RowSource, public LCommandControl<LDropView<platform::OutlineView>> {
public:
    // Pictures by number; where one is missing, its index shows an empty place.
    void SetImages(const std::vector<int>& pictures);
    int AddImage(const platform::Image& image);  // its index

    // Items that are added show together, in the next pass of the event loop, and not before the end of an update.
    void ShowAdded();                   // now: call it before asking platform::OutlineView about them
    void BeginUpdate() { ++updates_; }  // may be nested
    void EndUpdate();

    void DeleteAllItems();

protected:
    using Items = std::vector<std::unique_ptr<LListItem>>;

    LOutlineView();
    ~LOutlineView() override;

    Items& ItemsOf(LListItem* parent) { return parent ? parent->items : items_; }
    void Insert(LListItem* parent, size_t index, std::unique_ptr<LListItem> item);
    void ShowItems();  // after any other change

    int count(platform::Row parent) override;
    platform::Row child(platform::Row parent, int index) override;
    bool canExpand(platform::Row row) override;
    platform::Cell cell(platform::Row row, int column) override;
    std::optional<platform::Colour> background(platform::Row row) override;

    void selectionChanged() override;
    void checked(platform::Row row, int column, bool on) override;
    bool dragRows(const std::vector<platform::Row>& rows, std::vector<platform::DragItem>& out) override;
    bool mouse(const platform::MouseEvent& event) override;
    bool key(const platform::KeyEvent& event) override;

    Items items_;

private:
    void ShowSoon();

    std::vector<platform::Image> images_;
    int updates_ = 0;
    bool hasAdded_ = false, showsSoon_ = false;
};
