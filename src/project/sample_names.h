// The sample projects come in English. Once they are open, their compositions and objects have Russian names.
#pragma once

#include <string>

class MVProject;

std::string TranslateSampleName(const std::string& name);  // the name itself when it isn't one of theirs
void TranslateSampleNames(MVProject& project);
