// "Сохранить видео": asks where to, and makes the film.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListExportCommands(LWindow& window);
