// The main window's toolbar, made of the tables in app/command_tables.h as this user's feature variants want it.
#pragma once

#include "app/menus.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "editor/session.h"

class MVToolbars {
public:
    MVToolbars(const MVEditorSession& session, const MVMenus& menus, LTabbedToolBar& bar)
        : session_(session), menus_(menus), bar_(bar) {}

    void Build(LWindow& window);
    void Update();  // enabled and checked buttons, and their tool tips

    std::vector<MVCommand> ListCommands(LWindow& window) const;  // of the buttons that open menus

private:
    void ShowMenu(LWindow& window, int command, int button) const;  // below the button

    const MVEditorSession& session_;
    const MVMenus& menus_;
    LTabbedToolBar& bar_;
};
