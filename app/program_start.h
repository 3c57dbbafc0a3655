// What the program does before its window opens.
#pragma once

#include <optional>

// The same program also does other jobs than being the editor. Its exit code; none: it is to be the editor.
std::optional<int> RunSpecialMode();

void PrepareProgram();

// For a start that found another one running, which doesn't answer. Gives the exit code.
int TellThatItHangs();
