// Preparations before the main window opens.
#pragma once

void PrepareProgram();
void CheckGraphics();  // stores in the settings how the canvas is painted; takes some time, and can run on any thread

// Tells the user that another instance runs but doesn't answer. Returns the exit code.
int ReportHangingInstance();
