// The menu bar and the toolbar, made of the tables, as this user's variants want them.
#include "app/command_tables.h"
#include "app/main_window.h"
#include "corelib/settings/variants.h"

namespace {

constexpr int kToolBar = 2000;

bool IsVariantOn(const std::string& name) {
    return IsSplitVariantOn("MORVANE" + name + "on", "MORVANE" + name + "off");
}

const LToolBar::ToolBarItem& FindButton(int command) {
    static constexpr LToolBar::ToolBarItem kLine{LToolBar::Separator};
    const auto* const found = std::find_if(std::begin(ToolBarButtons), std::end(ToolBarButtons),
                                           [=](const LToolBar::ToolBarItem& item) { return item.command == command; });
    return found == std::end(ToolBarButtons) ? kLine : *found;
}

}  // namespace

void MainDialog::BuildMenus() { BuildMenuBar(MenuBarTable, MainWindowKeyTable); }

void MainDialog::BuildToolbars() {
    std::vector<std::vector<LToolBar::ToolBarItem>> items;
    std::vector<LToolBar::Tab> tabs;
    for (const LToolBarTab& tab : ToolBarTabs) {
        auto& row = items.emplace_back();
        const bool savingFirst = tab.id == kTabHome && IsVariantOn("Savevideohtml5");
        for (const int command : savingFirst ? HomeTabItemsSavingFirst : tab.buttons)
            row.push_back(FindButton(command));
        tabs.push_back({tab.id, tab.title, row});
    }
    toolBar_.InitTabs(*this, kToolBar, tabs, MainWindowKeyTable);
}
