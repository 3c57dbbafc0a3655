// What the editor can do for its user, one row a command. Menus, toolbars and keys give commands by their ids and read
// here when they make sense. Each group of commands is a list of rows in editor/commands/, or beside the window that it
// needs.
//
//   {.id = kCmdCut, .isEnabled = HasSelection, .run = Cut, .texts = {.nothingThere = "Вырезать нечего"}},
#pragma once

#include <concepts>
#include <functional>
#include <map>
#include <string>
#include <vector>

class MVEditorSession;

// Takes a function of the session alone; that of a range may ask for the command's place in it.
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
    int lastId = 0;  // of a range; 0: it stands alone
    std::function<bool(const MVEditorSession&)> isEnabled;
    MVCommandAction run;
    std::function<bool(const MVEditorSession&)> isChecked;  // null: its button doesn't stay pressed

    // Hints shown when the command is disabled. Those that are "" are made of the tool's name.
    struct Texts {
        const char* tool = "";
        const char* nothingThere = "";  // no object in the composition
        const char* notNow = "";        // nothing suitable is selected
        const char* noProject = "";
    } texts;
    std::function<const char*(const MVEditorSession&)> explain;  // what is wrong with the selection; "": texts.notNow
};

class MVCommandTable {
public:
    void Add(std::vector<MVCommand> group);

    const MVCommand* Find(int id) const;                                  // null: the command is unknown
    const std::map<int, MVCommand>& GetAll() const { return commands_; }  // by their (first) ids

    bool IsEnabled(const MVEditorSession& session, int id) const;
    std::string GetDisabledReason(const MVEditorSession& session, int id) const;  // "": there is nothing to say

    // Tells the user why, when it is disabled. False: there is no such command.
    bool Run(MVEditorSession& session, int id) const;

private:
    std::map<int, MVCommand> commands_;
};
