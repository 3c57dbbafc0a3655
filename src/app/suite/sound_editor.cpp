#include "app/suite/sound_editor.h"

#include "app/suite/related_programs.h"

bool SendToSoundEditor(LWindow* owner, const std::string& request, bool wait) {
    return RunRelatedProgram(owner, {.name = "Sonvelt", .arguments = {request}, .wait = wait}) == LResult::Done;
}
