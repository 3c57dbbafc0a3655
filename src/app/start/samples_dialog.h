// Where the user chooses one of the sample projects.
#pragma once

#include <string>

class LWindow;

// The path of its project, on this machine with all its files; "" when the user has changed their mind.
std::string RunSampleProjectsDialog(LWindow& owner);
