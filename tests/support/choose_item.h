// Runs the menu item with this title, in the menu or a submenu, as if the user had chosen it. Fails if there is none,
// or if it is disabled.
#pragma once

#include <gtest/gtest.h>

#include "gui/input/menu.h"

inline platform::Ref<platform::MenuItem> FindItemByTitle(const platform::Menu& menu, std::string_view title) {
    for (const platform::Ref<platform::MenuItem>& item : menu.items) {
        if (item->title == title) return item;
        if (!item->submenu) continue;
        if (platform::Ref<platform::MenuItem> found = FindItemByTitle(*item->submenu, title)) return found;
    }
    return nullptr;
}

inline void ChooseItem(const LMenu& menu, std::string_view title) {
    const platform::Ref<platform::MenuItem> item = FindItemByTitle(*menu.Native(), title);
    ASSERT_TRUE(item && item->enabled) << title;
    item->action(*item);
}
