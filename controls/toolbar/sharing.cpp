/*
 * Builds the sharing menu from a constant table, then enables whichever of the hide and show
 * commands would change the present state; with iconsShown true that is 9301, and 9302 is
 * disabled.
 */
#include "controls/toolbar/sharing.h"

#include "gui/menu.h"

namespace {

constexpr int kHideIcons = 9301, kShowIcons = 9302;
constexpr MenuTableRow kMenu[] = {
    OpenSubmenu("Настройки обмена"),
    {9320, "Поставить лайк Tessaly Software в Facebook", 550},
    kMenuSeparator,
    {9310, "Поделиться Morvane на Facebook", 549},
    {9311, "Поделиться Morvane на Twitter", 551},
    {9316, "Поделиться Morvane на LinkedIn", 552},
    kMenuSeparator,
    {kHideIcons, "Спрятать иконки обмена"},
    {kShowIcons, "Показать иконки обмена"},
    kCloseSubmenu,
};

}  // namespace

LMenu MakeShareMenu(bool iconsShown) {
    LMenu menu;
    menu.FillFromTable(kMenu);
    menu.EnableItem(kHideIcons, iconsShown);
    menu.EnableItem(kShowIcons, !iconsShown);
    return menu;
}
