#include "app/main_window.h"
#include "corelib/os/program.h"
#include "imagecodecs/codecs.h"
#include "platform/loop.h"
#include "platform/testing.h"

int main(int argc, char** argv) {
    InitProgram(argc, argv);
    RegisterImageCodecs();
    platform::App app("morvane");

    MainDialog window;
    app.mayQuit = [&](platform::QuitCause) { return window.QuitRequested(); };
    window.Start({GetArguments().begin() + 1, GetArguments().end()});
#ifdef PLATFORM_DRIVER
    platform::startShellDriver();
#endif
    return app.run();
}
