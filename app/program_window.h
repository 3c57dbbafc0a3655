// What the main window of any program of ours does: it stands where the user left it, has a menu bar, closes when its
// document may go, and answers the commands that have to do with the program as a whole.
#pragma once

#include <string>
#include <vector>

#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/menu.h"

class LMainWindow : public LTabbedToolBarDialog {
public:
    // Builds and shows it. Then it opens the documents, which are paths.
    void Start(const std::vector<std::string>& documents);

    bool QuitRequested();  // false: the user wants to go on

    virtual void OpenDocuments(const std::vector<std::string>& arguments) = 0;

    void OnCommand(int id, int notifyCode) override;
    void DestroyWindow() override;

protected:
    virtual void ShowOptions() {}

    void BuildMenuBar(std::span<const MenuTableRow> rows, LShortcuts shortcuts);
    void SetDocument(const std::string& path, bool modified);  // in the title

    LMenu menu_;
};
