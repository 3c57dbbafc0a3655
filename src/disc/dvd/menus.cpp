#include "disc/dvd/menus.h"

#include <algorithm>
#include <utility>

LDvdMenuButton& LDvdMenuPgc::AddButton(const LRectangle& area, const std::string& text, LImageBuffer picture) {
    constexpr int kTop = 2;
    LDvdMenuButton& added = buttons.emplace_back();
    added.area = area.Moved(0, std::max(kTop - area.top, 0));
    added.text = text;
    added.picture = std::move(picture);
    const int count = static_cast<int>(buttons.size());
    for (int i = 0; i < count; ++i) {
        LDvdMenuButton& button = buttons[static_cast<size_t>(i)];
        button.up = button.left = i > 0 ? i : count;
        button.down = button.right = i + 1 < count ? i + 2 : 1;
    }
    return added;
}

bool LDvdMenuPgc::Render(LImageBuffer& target, LSize size) const { return RenderPreview(target, size); }

LDvdMenuPgc& LDvdVtsWriter::AddMenu() {
    LDvdMenuPgc& menu = menus.emplace_back();
    menu.palette = palette;
    return menu;
}

LResult RenderMenu(LTaskContext&, LDvdMenuPgc&, const std::string&) { return LResult::Done; }

LResult UpdateMenuVobHighlights(LTaskContext&, const std::string&, const LDvdVtsWriter&) { return LResult::Done; }
