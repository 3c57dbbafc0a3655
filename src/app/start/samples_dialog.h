// The dialog in which users choose a sample project.
#pragma once

#include <string>

class LWindow;

// Downloads the sample with all its files, and returns the path of its project; "" if the user has cancelled.
std::string RunSampleProjectsDialog(LWindow& owner);
