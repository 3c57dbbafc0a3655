// The other programs of the maker, and the tasks that users can do with them.
#pragma once

#include <span>
#include <string_view>

struct LSuiteProgram {
    const char *name, *title;
    const char* page;  // the folder on the maker's main web site; with a plus in front, on the second one
    int order;         // programs with higher numbers come first; equal ones are sorted by title
    const char* description;
};

struct LSuiteTask {
    const char *category, *program, *text;
};

std::span<const LSuiteTask> GetSuiteTasks();                   // grouped by category
const LSuiteProgram* FindSuiteProgram(std::string_view name);  // ignores case; null if the program is unknown
