// The base of the main windows of our programs: remembers its place, has a menu bar, asks before it closes, and handles
// the commands that have to do with the program as a whole.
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

    // Opens what a later start was given, as soon as no dialog is open. False: the window has closed.
    bool HandOverArguments(const LArguments& arguments);
    void PassArgumentsOn();  // at the end of the program: starts it again for arguments that still wait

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
