// Records a narration from a microphone or another sound device into a WAVE file, which then joins the project.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListRecordingCommands(LWindow& window);
