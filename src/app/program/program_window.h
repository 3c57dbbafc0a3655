// The base class of the main windows of our programs. It remembers its position, has a menu bar, asks before it closes,
// and handles the commands that concern the whole program.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "app/program/about_box.h"
#include "app/program/hand_over.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/input/menu.h"
#include "platform/loop.h"

class LMainWindow : public LTabbedToolBarDialog {
public:
    // Creates and shows the window, and then opens the documents in `arguments`.
    void Start(const LArguments& arguments);

    // Opens the documents of a later start as soon as no dialog is open. False if the window has closed.
    bool HandOverArguments(const LArguments& arguments);
    // Call it at the end of the program; starts the program again for arguments that are still waiting.
    void PassArgumentsOn();

    bool QuitRequested();  // false if the user has cancelled, or a dialog is open

    virtual void OpenDocuments(const std::vector<std::string>& arguments) = 0;
    // Called when documents arrive, to close a dialog that only helps users to choose one. They wait for other dialogs.
    virtual void MakeWayForDocuments() {}

    void OnCommand(int id, int notifyCode) override;
    void DestroyWindow() override;

protected:
    virtual void ShowOptions() {}

    void BuildMenus(std::span<const MenuTableRow> rows, LShortcuts shortcuts);
    void AddProgramMenus();  // before and after the other menus (app/program/program_menus.cpp)
    void SetDocument(const std::string& path, bool modified);  // shows the document in the title
    // They won't be opened. Returns the last ones.
    LArguments DropWaitingDocuments();

    LMenu menu_;

private:
    void OpenNextArguments();

    LAboutBox aboutBox_;
    std::deque<LArguments> handedOver_;
    platform::Timer nextArguments_{[this] { OpenNextArguments(); }};
};
