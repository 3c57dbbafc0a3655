// What the launcher shows of a category: each program once, with the tasks it is good for.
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
std::vector<const LSuiteTask*> ListSuiteTasks(const std::string& category);  // without those of this program

// Those that the user hasn't got yet come first.
std::vector<LSuiteEntry> ListSuitePrograms(const std::vector<const LSuiteTask*>& tasks,
                                           const std::function<bool(const std::string& program)>& isInstalled);

// At most three of them, drawn at random.
std::vector<const LSuiteTask*> ChooseFeaturedTasks(const std::vector<const LSuiteTask*>& tasks);

// How the launcher is used, in the settings.
void RecordSuiteUsage(const LSuiteEntry& entry, const std::string& category, const std::string& task);
