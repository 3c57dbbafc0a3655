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
    void BuildRecentMenu();
    void Update();  // updates enabled and checked items, and titles such as the one of undo

    std::optional<LMenu> BuildButtonMenu(int command) const;  // empty if the button has no menu

private:
    LMenu BuildOpenProjectMenu() const;
    LMenu BuildSaveVideoMenu() const;
    LMenu BuildAddObjectMenu() const;
    LMenu BuildDrawingToolsMenu() const;
    LMenu BuildCompositionMenu() const;  // the compositions that can be nested in the active one
    LMenu BuildBlendingMenu() const;
    LMenu BuildEffectMenu() const;
    LMenu BuildVideoEffectMenu() const;
    LMenu BuildSoundEffectMenu() const;
    void DisableUnknown(platform::Menu& menu) const;
    void UpdateItems(platform::Menu& menu) const;

    const MVEditorSession& session_;
    const LRecentFileList& recentFiles_;
    LMenu& bar_;
};
