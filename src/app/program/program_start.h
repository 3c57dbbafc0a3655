// What the program does before its window opens.
#pragma once

void PrepareProgram();

// For a start that found another one running, which doesn't answer. Gives the exit code.
int TellThatItHangs();
