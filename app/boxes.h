// What the main window asks and tells the user, and the files that it lets them choose.
#pragma once

#include <functional>
#include <string>

#include "corelib/threads/task_context.h"
#include "gui/window.h"

void ShowError(LWindow& window, const std::string& text, const std::string& headline = "Произошла ошибка");
void ShowWarning(LWindow& window, const std::string& headline, const std::string& text);

struct LQuestion {
    std::string headline, text;
    std::string buttons[3];  // the first answers Return, the second Escape
};
int AskUser(LWindow& window, const LQuestion& question);  // 1, 2 or 3

std::string AskForObjectName(LWindow& window, const std::string& name);  // never blank; "": cancelled

// Paths of project files; "" when the user chose none.
std::string ChooseProjectToOpen(LWindow& window, const std::string& folder, const std::string& name);
std::string ChooseProjectToSave(LWindow& window, const std::string& folder, const std::string& name);
std::string ChooseFolder(LWindow& window, const std::string& folder);

// Runs a job that the user waits for.
LResult RunWaitJob(LWindow& window, const std::string& title, const std::function<LResult(LTaskContext& task)>& job);

// When there is little room left on the disk of a folder.
enum class LLowDiskAnswer { GiveUp, TryAgain, ChooseOtherPlace };
LLowDiskAnswer HandleLowDiskSpace(LWindow& window);
