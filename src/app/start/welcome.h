// The welcome for users who start the program without a document. It offers ways to begin, and the recent projects.
// There are two forms: a dialog, and the start screen (app/start/start_screen.h).
#pragma once

#include <string>

#include "app/recent_files.h"

class LWindow;

enum class MVWelcomeAction { Close, NewProject, OpenProject, OpenSample, ShowGuide, ShowVideos };

struct MVWelcomeAnswer {
    MVWelcomeAction action = MVWelcomeAction::Close;
    std::string path = {};  // of the project to open; "" if the user still has to choose it
};

bool IsWelcomeEnabled();
void EnableWelcome(bool enable);
bool HasVideoLessons();  // true if the web address of the lessons is set up

MVWelcomeAnswer RunWelcomeDialog(LWindow& owner, LRecentFileList& recentFiles);
void CloseWelcomeDialog();  // as if the user had skipped it; does nothing if it isn't open
