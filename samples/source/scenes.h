// The sample projects. Each function fills an empty one.
#pragma once

#include <string>

class MVProject;

void MakeNorthernLights(MVProject& project);
void MakeDance(MVProject& project, const std::string& music);
void MakeGoodMorning(MVProject& project);
void MakeYearInNumbers(MVProject& project);
void MakeMeeting(MVProject& project);
