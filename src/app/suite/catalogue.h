// The other programs of the maker, and what people do with them.
#pragma once

#include <span>
#include <string_view>

struct LSuiteProgram {
    const char *name, *title;
    const char* page;  // its folder on the maker's main web site; behind a plus: on the second one
    int order;         // higher ones come first; those with 0 follow by title
    const char* description;
};

struct LSuiteTask {
    const char *category, *program, *text;
};

std::span<const LSuiteTask> GetSuiteTasks();                   // category by category
const LSuiteProgram* FindSuiteProgram(std::string_view name);  // ignores case; null: unknown
