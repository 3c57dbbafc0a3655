// The files that the main window lets the user choose, and the jobs that they wait for.
#pragma once

#include <functional>
#include <string>

#include "corelib/threads/task_context.h"
#include "gui/window.h"

// Paths of project files; "" when the user chose none.
std::string ChooseProjectToOpen(LWindow& window, const std::string& folder, const std::string& name);
std::string ChooseProjectToSave(LWindow& window, const std::string& folder, const std::string& name);
std::string ChooseFolder(LWindow& window, const std::string& folder, const std::string& message = {});

// Runs a job that the user waits for.
LResult RunWaitJob(LWindow& window, const std::string& title, const std::function<LResult(LTaskContext& task)>& job);
