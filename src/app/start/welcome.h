// What people see when they start the program without a document: the ways to begin, and what they worked on last.
// There are two forms of it, a dialog and the start screen (app/start/start_screen.h).
#pragma once

#include <string>

#include "app/recent_files.h"

class LWindow;

enum class MVWelcomeAction { Close, NewProject, OpenProject, OpenSample, ShowGuide, ShowVideos };

struct MVWelcomeAnswer {
    MVWelcomeAction action = MVWelcomeAction::Close;
    std::string path = {};  // of the project to open; "": the user is to choose it
};

bool IsWelcomeEnabled();
void EnableWelcome(bool enable);
bool HasVideoLessons();  // they are on the web, and there is an address for them

MVWelcomeAnswer RunWelcomeDialog(LWindow& owner, LRecentFileList& recentFiles);
