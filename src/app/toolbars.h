// The toolbar of the main window. It is made from the tables in app/command_tables.h, according to the user's feature
// variants.
#pragma once

#include "app/menus.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "editor/session.h"

class MVToolbars {
public:
    MVToolbars(const MVEditorSession& session, const MVMenus& menus, LTabbedToolBar& bar)
        : session_(session), menus_(menus), bar_(bar) {}

    void BuildToolbars(LWindow& window);
    void Update();  // updates enabled and checked buttons, and their tool tips

    std::vector<MVCommand> ListCommands(LWindow& window) const;  // the commands of buttons that open menus

private:
    void ShowToolbarPopup(LWindow& window, int command, int button) const;  // opens the menu below the button

    const MVEditorSession& session_;
    const MVMenus& menus_;
    LTabbedToolBar& bar_;
};
