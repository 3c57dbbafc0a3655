// The sample projects. Each function fills an empty one.
#pragma once

class MVProject;

void MakeNorthernLights(MVProject& project);
void MakeDance(MVProject& project);
void MakeGoodMorning(MVProject& project);
void MakeYearInNumbers(MVProject& project);
void MakeMeeting(MVProject& project);
