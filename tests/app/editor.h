// Runs the whole editor, with all its windows.
#pragma once

#include <functional>
#include <random>
#include <set>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "app/main_window.h"
#include "platform/loop.h"
#include "platform/testing.h"

class EditorTest : public testing::Test {
protected:
    EditorTest();  // resets the feature variants and the settings of earlier tests

    struct Editor : MainDialog {
        using LMainWindow::menu_;
        using LMainWindow::toolBar_;
    };

    // Starts the editor, runs the script, and closes the editor without asking about changes.
    void Run(const std::vector<std::string>& arguments, const std::function<void(platform::Driver&)>& script);

    // Operations on the running editor. Scripts may call these.
    std::string Title();
    std::string ObjectNames();  // in the active composition, for example "круг, текст"; "-" without a composition
    std::set<int> EnabledCommands();                                   // in the menu bar and on the toolbar
    int AnyCommand(std::mt19937& random);                              // returns an enabled command in most cases
    void ChooseFile(platform::Driver& user, const std::string& path);  // in the open file panel

    std::string MakeProject(const std::string& name = "Сцена.apj");  // with a circle and a square; returns its path

    platform::App app_{"test"};
    const std::string folder_;
    Editor* editor_ = nullptr;
};
