// Translates the English names of compositions and objects in sample projects.
#pragma once

#include <string>

class MVProject;

std::string TranslateSampleName(const std::string& name);  // other names stay as they are
void TranslateSampleNames(MVProject& project);
