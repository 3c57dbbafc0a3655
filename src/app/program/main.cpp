/*
 * Chooses the role of this process and runs it: crash handler, worker for a single job, or editor.
 * RunEditor first settles whether it should install the program or hand its arguments to a running
 * instance. Only the process that holds the marker goes on to prepare the program, open the main
 * window and run the event loop, and it does the final work after the loop has ended.
 */
#include <ctime>

#include "app/install/install.h"
#include "app/main_window.h"
#include "app/news/update_check.h"
#include "app/program/crash_log.h"
#include "app/program/crash_report.h"
#include "app/program/hand_over.h"
#include "app/program/program_start.h"
#include "app/program/run_statistics.h"
#include "app/program/web_client.h"
#include "app/program/web_links.h"
#include "corelib/os/memory.h"
#include "corelib/os/program.h"
#include "corelib/os/worker.h"
#include "corelib/threads/thread.h"
#include "dialogs/promised_files.h"
#include "effects/records/object_effects.h"
#include "gui/input/promised_drop.h"
#include "gui/paint/pictures.h"
#include "imagecodecs/codecs.h"
#include "platform/loop.h"
#include "platform/testing.h"

namespace {

struct Desktop : platform::App {
    Desktop() : App("morvane") {
        setIcon(LoadResourceImage(LPicture::ProgramIcon));
#ifdef PLATFORM_DRIVER
        platform::startShellDriver();
#endif
    }
};

int RunEditor() {
    const LDateTime startTime = time(nullptr);
    const LArguments arguments = GetStartArguments();
    if (IsInstallerStart()) {
        if (InstallProgram(arguments)) return 0;
        const Desktop desktop;
        return ReportFailedInstallation();
    }
    RunMarker marker;
    // Comes before the Desktop is created, so that a start which only hands over its arguments
    // ends without one.
    const LStart start = HandOverToRunningInstance(marker, arguments);
    if (start == LStart::HandedOver) return 0;
    Desktop desktop;
    if (start == LStart::NoAnswer) return ReportHangingInstance();
    // Reached only with LStart::Instance, as the other two results have returned above.
    marker.Begin();

    PrepareProgram();
    RegisterImageCodecs();
    RegisterEffects();
    ConnectHelp();
    ConnectWebClient();
    SetPromisedFilesReceiver(ReceivePromisedFiles);
    const bool isFirstRun = NeedsInstallationStep();
    if (isFirstRun && !RunFirstRunInstallation()) return 0;
    bool asksForVersion;
    if (!StartupVersionCheck(asksForVersion)) return 0;
    MainDialog window;
    window.onTermination = [&marker] { marker.Clear(); };  // such an end doesn't count as a crash
    window.onRecoveryOffered = [&marker] {
        // Zero means that no earlier run was cut off, and then nothing is asked.
        if (marker.CutOffRunStart()) CheckPreviousRun(marker.CutOffRunStart());
    };
    bool sessionEnds = false;
    desktop.mayQuit = [&](platform::QuitCause cause) {
        const bool mayQuit = window.QuitRequested();
        // Set anew at each request: if the window refuses to quit, an earlier "session ends" no
        // longer counts.
        sessionEnds = mayQuit && cause == platform::QuitCause::SessionEnds;
        return mayQuit;
    };
    // Declared after the window, which it refers to, and so destroyed before it.
    const LHandOverListener listener([&](const LArguments& later) { return window.HandOverArguments(later); });
    window.Start(arguments);
    LThread background;
    // Copies the two flags, so the thread doesn't depend on local variables of this function.
    background.StartThread([isFirstRun, asksForVersion](LTaskContext& task) {
        CheckGraphics();
        if (isFirstRun) FetchRefData(task);
        if (asksForVersion) LookForNewVersion(task);
    });
    ThankAfterLogIn();
    const int exitCode = desktop.run();
    FinishInstallation();
    RecordRunStatistics(startTime, sessionEnds);
    // At the end of a session, no arguments are passed on.
    if (!sessionEnds) window.PassArgumentsOn();
    return exitCode;
}

}  // namespace

// The program also runs as its own crash handler, and as a worker for jobs that may crash ("-exe").
int main(int argc, char** argv) {
    ShareFreedMemory();
    InitProgram(argc, argv);
    const std::vector<std::string>& given = GetArguments();
    // Must stay above InstallCrashCatcher, which the crash handler must not call. The exact count
    // keeps a longer command line with this option from being taken for a handler start.
    if (given.size() == 2 && given[1] == kCrashHandlerOption) {
        const Desktop desktop;
        ConnectWebClient();
        return RunCrashHandlerMode();
    }
    // Covers the worker as well as the editor, so a job that crashes also leaves a log and starts
    // the reporter.
    InstallCrashCatcher();
    if (given.size() >= 3 && given[1] == "-exe") return RunExeSubprogram(given[2]) == LResult::Done ? 0 : 1;
    return RunEditor();
}
