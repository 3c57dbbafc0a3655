/*
 * Decides what this start is to be and, if it is the editor, runs it. Special modes come first,
 * then the search for a running instance, which may take over the arguments or fail to answer.
 * Only a start that remains registers codecs and effects, opens the window and enters the loop.
 */
#include <optional>

#include "app/hand_over.h"
#include "app/main_window.h"
#include "app/program_start.h"
#include "corelib/os/program.h"
#include "effects/records/object_effects.h"
#include "imagecodecs/codecs.h"
#include "platform/loop.h"
#include "platform/testing.h"

int main(int argc, char** argv) {
    InitProgram(argc, argv);
    if (const std::optional<int> exitCode = RunSpecialMode()) return *exitCode;

    const LArguments arguments = GetStartArguments();
    LRunMarker marker;
    const LStart start = FindInstance(marker, arguments);
    if (start == LStart::HandedOver) return 0;
    platform::App app("morvane");
#ifdef PLATFORM_DRIVER
    platform::startShellDriver();
#endif
    if (start == LStart::NoAnswer) return TellThatItHangs();

    PrepareProgram();
    RegisterImageCodecs();
    RegisterEffects();
    MainDialog window;
    app.mayQuit = [&](platform::QuitCause) { return window.QuitRequested(); };
    // Declared after the window, so it is destroyed first and can't call a window that is gone.
    const LHandOverListener listener([&](const LArguments& later) { return window.HandOverArguments(later); });
    window.Start(arguments);
    return app.run();
}
