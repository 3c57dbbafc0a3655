/*
 * Starts another program as a step of a task that can be cancelled, and installs it first if it is
 * missing. RunRelatedProgram opens the dialog and leaves the work to StartRelatedProgram, which
 * goes through the installation and the settings to Run. RunProgramAndWait enters at Run and so
 * installs nothing. A cancelled step ends the whole job without an error text, while a failure
 * leaves one in the status, except in InstallRelatedProgram, whose caller has to set it.
 */
#include "app/suite/related_programs.h"

#include "app/install/applications.h"
#include "app/program/web_links.h"
#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/wait_dialog.h"
#include "gui/system_services.h"

namespace {

// If the program was already running, it has taken the arguments, and the new process ends at once. This function then
// waits for the other process.
LResult WaitUntilClosed(LTaskContext& task, const std::string& program, int process) {
    while (process) {
        const LDescriptor end = WatchApplicationQuit(process);
        // Without a descriptor there is nothing to wait for, and the program counts as closed.
        if (!end) break;
        LWaitSet ended;
        ended.Add(end.Get());
        if (task.WaitAny(ended) == LWait::Stopped) return LResult::Cancelled;
        const int other = FindRunningProcess(program);
        // If process 500 handed over to 320 and ended, the loop goes on with 320. If the search
        // still finds the process that has just ended, 0 ends the loop instead of waiting for it
        // again.
        process = other == process ? 0 : other;
    }
    return LResult::Done;
}

LResult Run(LTaskContext& task, const std::string& name, const LCommand& command, bool wait) {
    // FindApplication returns an empty command for a missing program, so command[0] must not be
    // read before this check.
    const std::string program = command.empty() ? "" : ResolveToolPath(command[0]);
    if (!FileExists(program)) {
        task.SetStatus(FormatString("%s не существует", command.empty() ? name : command[0]));
        return LResult::Failed;
    }
    task.SetStatusLine(FormatString("Запуск %s", name));
    const int process = LaunchProgram(command);
    // Process 0 means that the launch failed, and there is nothing to wait for.
    const LResult launched = process ? WaitApplicationToLaunch(task, process) : LResult::Failed;
    if (launched == LResult::Failed) task.SetStatus(FormatString("%s не запущен.", name));
    if (launched != LResult::Done || !wait) return launched;

    task.SetStatusLine(FormatString("Ожидание %s", name));
    task.SetStatusLine(FormatString("%s возобновит работу, когда %s закроется.", kProgramName, name), 1);
    return WaitUntilClosed(task, program, process);
}

// For "Pictavo" the file is "pictavomaci.zip" and the program "pictavo", but the checksum key
// keeps the capitals: "PictavoChecksum".
LProgramArchive GetArchive(const std::string& name) {
    const std::string program = MakeLowerCase(name), file = program + "maci.zip";
    return {.name = program,
            .program = program,
            .addresses = {BuildMakerUrl(LMakerHost::Downloads, "/components/ru/" + file),
                          BuildMakerUrl(LMakerHost::Downloads, "/components/" + file),
                          BuildMakerUrl(LMakerHost::Site, "/components/" + file)},
            .checksumName = name + "Checksum"};
}

}  // namespace

LResult RunRelatedProgram(LWindow* owner, const LRelatedProgram& program) {
    return RunTask(owner, {.title = FormatString("Пуск %s", program.name)},
                   [&](LTaskContext& task) { return StartRelatedProgram(task, program); });
}

LResult StartRelatedProgram(LTaskContext& task, const LRelatedProgram& program) {
    if (!IsSuiteProgramInstalled(program.name)) {
        const LResult installed = InstallRelatedProgram(task, program.name, program.installedBy);
        if (installed == LResult::Failed) {
            // Tells a failed download apart from an archive for which no download is set up, where
            // checking the connection wouldn't help.
            task.SetStatus(GetArchive(program.name).IsSetUp()
                               ? "Загрузка не удалась, проверьте свое интернет соединение и попытайтесь снова"
                               : FormatString("Программа %s не установлена.", program.name));
        }
        if (installed != LResult::Done) return installed;
    }
    WriteAppSetting(program.name, "Settings", "RelatedProgramsInstalled", "1");
    // Looks the program up again, because it may have been installed just now.
    return Run(task, program.name, FindApplication(program.name, program.arguments), program.wait);
}

LResult RunProgramAndWait(LTaskContext& task, const LCommand& command, bool wait) {
    return Run(task, command.empty() ? "" : FileTitle(command[0]), command, wait);
}

bool IsSuiteProgramInstalled(const std::string& name) { return !FindApplication(name).empty(); }

LResult InstallRelatedProgram(LTaskContext& task, const std::string& name, const std::string& installedBy) {
    task.SetStatusLine("Загрузка компонента по требованию");
    task.SetStatusLine(name, 1);
    const LResult result = InstallProgramArchive(task, GetArchive(name));
    // Only a successful installation is marked, so a program that the user already had keeps its
    // settings.
    if (result == LResult::Done && !installedBy.empty()) {
        WriteAppSetting(name, "Software", "InstalledBy", installedBy);
        WriteAppSetting(name, "Software", "InstallerSVar", ReadSetting("Software", "SVar"));
    }
    return result;
}
