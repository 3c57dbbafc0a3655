/*
 * Offers the request to a running editor first and starts the program only if that fails or the
 * caller wants to wait.
 */
#include "app/suite/sound_editor.h"

#include <chrono>

#include "app/program/hand_over.h"
#include "app/suite/related_programs.h"
#include "dialogs/wait_dialog.h"

bool SendToSoundEditor(LWindow* owner, const std::string& request, bool wait) {
    constexpr char kName[] = "Sonvelt";
    const LResult sent = RunTask(owner, {.title = "Пуск Sonvelt", .delay = std::chrono::milliseconds(500)},
                                 [&](LTaskContext& task) { return SendToRunningInstance(task, kName, {request}); });
    if (sent == LResult::Cancelled) return false;
    const bool isSent = sent == LResult::Done;
    if (isSent && !wait) return true;
    // The running editor already has the request; passing it again would deliver it twice. The
    // second start then serves only for waiting.
    const LArguments arguments = isSent ? LArguments{} : LArguments{request};
    return RunRelatedProgram(owner, {.name = kName, .arguments = arguments, .wait = wait}) == LResult::Done;
}
