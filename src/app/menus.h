// The menu bar, and the menus that open from the toolbar: made of the tables in app/command_tables.h as this user's
// feature variants want them. Whether an item can be chosen is what MVEditorSession::commands says.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/recent_files.h"
#include "editor/session.h"
#include "gui/input/menu.h"

class MVMenus {
public:
    // The bar is the main window's, which builds it of ListMenuBarRows.
    MVMenus(const MVEditorSession& session, const LRecentFileList& recentFiles, LMenu& bar)
        : session_(session), recentFiles_(recentFiles), bar_(bar) {}

    std::vector<MenuTableRow> ListMenuBarRows() const;
    void FinishMenuBar();
    void ShowRecentFiles();
    void Update();  // what can be chosen, the marks, and titles that tell what would be done

    std::optional<LMenu> MakeButtonMenu(int command) const;  // none: that button opens no menu

private:
    LMenu MakeOpenProjectMenu() const;
    LMenu MakeSaveVideoMenu() const;
    LMenu MakeAddObjectMenu() const;
    LMenu MakeDrawingToolsMenu() const;
    LMenu MakeCompositionMenu() const;  // those that the active one can show
    LMenu MakeBlendingMenu() const;
    LMenu MakeEffectMenu() const;
    LMenu MakeVideoEffectMenu() const;
    LMenu MakeSoundEffectMenu() const;
    void DisableUnknown(platform::Menu& menu) const;
    void UpdateItems(platform::Menu& menu) const;

    const MVEditorSession& session_;
    const LRecentFileList& recentFiles_;
    LMenu& bar_;
};
