// The menu bar, and the menus that toolbar buttons open. They are made from the tables in app/command_tables.h, without
// the items that the user's feature variants switch off. MVEditorSession::commands decides which items are enabled.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/recent_files.h"
#include "editor/session.h"
#include "gui/input/menu.h"

class MVMenus {
public:
    // `bar` belongs to the main window, which fills it with the rows of ListMenuBarRows.
    MVMenus(const MVEditorSession& session, const LRecentFileList& recentFiles, LMenu& bar)
        : session_(session), recentFiles_(recentFiles), bar_(bar) {}

    std::vector<MenuTableRow> ListMenuBarRows() const;
    void FinishMenuBar();
    void ShowRecentFiles();
    void Update();  // updates enabled and checked items, and titles such as the one of undo

    std::optional<LMenu> MakeButtonMenu(int command) const;  // empty if the button has no menu

private:
    LMenu MakeOpenProjectMenu() const;
    LMenu MakeSaveVideoMenu() const;
    LMenu MakeAddObjectMenu() const;
    LMenu MakeDrawingToolsMenu() const;
    LMenu MakeCompositionMenu() const;  // the compositions that can be nested in the active one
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
