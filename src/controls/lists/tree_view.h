// Trees of items, such as folders or categories. Create them by CreateTreeView, and find them by GetTreeView.
//
//   LListItem* const root = AddTreeItem(kFolders, nullptr, "Проекты");
//   AddTreeItem(kFolders, root, "Отпуск", folder.serial);
//   SelectTreeItem(kFolders, root);
#pragma once

#include <functional>
#include <string>

#include "controls/lists/outline_view.h"
#include "gui/windows/window_controls.h"

class LTreeView : public LOutlineView {
public:
    explicit LTreeView(const LTreeFlags& flags = {});

    // Without a parent, the new item is on the top level.
    LListItem* AddItem(LListItem* parent, const std::string& text, int64_t data = 0, int image = -1);  // sorted by name
    LListItem* InsertItem(LListItem* parent, size_t index, const std::string& text, int64_t data = 0, int image = -1);
    void DeleteItem(LListItem& item);  // and all items in it
    LListItem* GetFirstItem() const { return items_.empty() ? nullptr : items_.front().get(); }
    int GetItemCount() const;  // includes the items inside collapsed ones

    void ExpandItem(LListItem& item, bool expand = true);
    void SelectItem(LListItem& item);  // expands the items around it, and scrolls to it
    LListItem* GetSelectedItem();      // null if there is none

    std::function<void(LListItem& item)> onEdited;  // the item already has its new name, or the old one after Escape

protected:
    ~LTreeView() override;
    void editEnded(platform::Row row, int column, const std::string& text) override;
};
