// What the main window of any program of ours does: it stands where the user left it, has a menu bar, closes when its
// document may go, and answers the commands that have to do with the program as a whole.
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
    // Builds and shows it. Then it opens what the program was started with.
    void Start(const LArguments& arguments);

    // What a later start was to open; it waits until the user is free. False: the window has gone.
    bool HandOverArguments(const LArguments& arguments);
    void PassArgumentsOn();  // gives arguments that still wait when the program ends to a new start of it

    bool QuitRequested();  // false: the user wants to go on

    virtual void OpenDocuments(const std::vector<std::string>& arguments) = 0;

    void OnCommand(int id, int notifyCode) override;
    void DestroyWindow() override;

protected:
    virtual void ShowOptions() {}

    void BuildMenuBar(std::span<const MenuTableRow> rows, LShortcuts shortcuts);
    void AddProgramMenus();                                    // around the others (app/program/program_menus.cpp)
    void SetDocument(const std::string& path, bool modified);  // in the title

    LMenu menu_;

private:
    void OpenNextArguments();

    LAboutBox aboutBox_;
    std::deque<LArguments> handedOver_;
    platform::Timer nextArguments_{[this] { OpenNextArguments(); }};
};
