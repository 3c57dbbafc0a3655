// The table of everything that users can do in the editor, with one row for each command. Menus, toolbars and keys send
// the ids of commands, and look up here whether they are enabled. Each group of commands is a list of rows in
// editor/commands/, or beside the window that it needs.
//
//   {.id = kCmdCut, .isEnabled = HasSelection, .run = Cut, .texts = {.nothingThere = "Вырезать нечего"}},
#pragma once

#include <concepts>
#include <functional>
#include <map>
#include <string>
#include <vector>

class MVEditorSession;

// Holds a function that takes the session. For a range of commands, the function can also take the command's index in
// the range.
class MVCommandAction {
public:
    MVCommandAction() = default;
    template <class Function>
    requires std::invocable<Function, MVEditorSession&> || std::invocable<Function, MVEditorSession&, int>
    explicit(false) MVCommandAction(Function run) {
        if constexpr (std::invocable<Function, MVEditorSession&, int>) {
            run_ = std::move(run);
        } else {
            run_ = [run = std::move(run)](MVEditorSession& session, int) { std::invoke(run, session); };
        }
    }
    void operator()(MVEditorSession& session, int index) const {
        if (run_) run_(session, index);
    }

private:
    std::function<void(MVEditorSession&, int index)> run_;
};

struct MVCommand {
    int id = 0;
    int lastId = 0;  // the last id of a range; 0 for a single command
    std::function<bool(const MVEditorSession&)> isEnabled;
    MVCommandAction run;
    std::function<bool(const MVEditorSession&)> isChecked;  // null if the button never stays pressed

    // Hints shown when the command is disabled. Empty ones are made from the tool's name.
    struct Texts {
        const char* tool = "";
        const char* nothingThere = "";  // the composition has no objects
        const char* notNow = "";        // no suitable object is selected
        const char* noProject = "";
    } texts;
    // Describes what is wrong with the selection; if it returns "", notNow is shown.
    std::function<const char*(const MVEditorSession&)> explain;
};

class MVCommandTable {
public:
    void Add(std::vector<MVCommand> group);

    const MVCommand* Find(int id) const;                                  // null if the command is unknown
    const std::map<int, MVCommand>& GetAll() const { return commands_; }  // by their first ids

    bool IsEnabled(const MVEditorSession& session, int id) const;
    std::string GetDisabledReason(const MVEditorSession& session, int id) const;  // "" if there is no hint

    // If the command is disabled, tells the user why. False if the command is unknown.
    bool Run(MVEditorSession& session, int id) const;

private:
    std::map<int, MVCommand> commands_;
};
