// The whole editor, as a user has it in front of them.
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
    EditorTest();  // every feature in its usual form, nothing left by earlier tests

    struct Editor : MainDialog {
        using LMainWindow::menu_;
        using LMainWindow::toolBar_;
    };

    // Starts it, runs the script, and closes it without a question.
    void Run(const std::vector<std::string>& arguments, const std::function<void(platform::Driver&)>& script);

    // Of the running editor; the script may ask, too.
    std::string Title();
    std::string ObjectNames();             // of the active composition: "круг, текст"; "-": there is none
    std::set<int> EnabledCommands();       // in the menu bar and on the toolbar
    int AnyCommand(std::mt19937& random);  // mostly one that can be used now
    void ChooseFile(platform::Driver& user, const std::string& path);  // in the file panel that is open

    std::string MakeProject(const std::string& name = "Сцена.apj");  // with a circle and a square; its path

    platform::App app_{"test"};
    const std::string folder_;
    Editor* editor_ = nullptr;
};
