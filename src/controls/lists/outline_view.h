// The base of lists and trees. It owns the items, and sends their events to the window. See platform::OutlineView for
// more operations.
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

// The image and other contents of a cell, besides its text.
struct LListCell {
    int image = -1;  // before the text, by its index in the view's images; -1 for none
    int64_t data = 0;
};

// A row of a list, or an item of a tree. Call update() of the view after changing one.
struct LListItem {
    std::vector<std::string> texts;  // by column
    std::vector<LListCell> cells;    // by column; only those created by Cell
    int64_t data = 0;
    int image = -1;          // before the first text, by its index in the view's images; -1 for none
    int selectedImage = -1;  // used while the item is selected; -1 for the same image
    bool checked = false, hasCheckBox = true;
    std::optional<LGuiColor> color, background;  // empty for the usual colours

    // In trees:
    LListItem* parent = nullptr;  // null on the top level
    std::vector<std::unique_ptr<LListItem>> items;

    const std::string& Text(int column = 0) const;  // empty if the column has no text
    LListCell& Cell(int column);                    // not for the first column
};

class LOutlineView : private platform::RowSource, public LCommandControl<LDropView<platform::OutlineView>> {
public:
    // Loads pictures by their numbers. Missing ones leave an empty place.
    void SetImages(const std::vector<int>& pictures);
    int AddImage(const platform::Image& image);  // returns its index

    // New items appear together, in the next pass of the event loop, but not before the end of an update.
    void ShowAdded();                   // at once; call it before using platform::OutlineView's operations on them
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
