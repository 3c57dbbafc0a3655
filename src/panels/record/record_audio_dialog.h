// Records a narration from a microphone or another sound device into a WAVE file, and adds it to the project.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListRecordingCommands(LWindow& window);
