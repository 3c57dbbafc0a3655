// What the program does before its window opens.
#pragma once

void PrepareProgram();
void CheckGraphics();  // takes a while, on any thread: without OpenGL the editor draws by itself

// For a start that found another one running, which doesn't answer. Gives the exit code.
int ReportHangingInstance();
