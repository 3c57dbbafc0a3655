// The programs that the launcher lists for a category. Each program is listed once, with its tasks in that category.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/suite/catalogue.h"

struct LSuiteEntry {
    const LSuiteProgram* program;
    std::vector<const LSuiteTask*> tasks;
    bool isInstalled;
};

std::vector<std::string> ListSuiteCategories();
std::vector<const LSuiteTask*> ListSuiteTasks(const std::string& category);  // without the tasks of this program

// Programs that aren't installed come first.
std::vector<LSuiteEntry> ListSuitePrograms(const std::vector<const LSuiteTask*>& tasks,
                                           const std::function<bool(const std::string& program)>& isInstalled);

// Returns up to three tasks, chosen at random.
std::vector<const LSuiteTask*> ChooseFeaturedTasks(const std::vector<const LSuiteTask*>& tasks);

// Counts in the settings how the launcher is used.
void RecordSuiteUsage(const LSuiteEntry& entry, const std::string& category, const std::string& task);
