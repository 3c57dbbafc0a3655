#include "app/suite/related_programs.h"

#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/wait_dialog.h"
#include "gui/system_services.h"

namespace {

// One that runs already takes the arguments of a new start, which ends at once: then the older one is waited for.
LResult WaitUntilClosed(LTaskContext& task, const std::string& program, int process) {
    while (process) {
        const LDescriptor end = WatchApplicationQuit(process);
        if (!end) break;
        LWaitSet ended;
        ended.Add(end.Get());
        if (task.WaitAny(ended) == LWait::Stopped) return LResult::Cancelled;
        const int other = FindRunningProcess(program);
        process = other == process ? 0 : other;
    }
    return LResult::Done;
}

LResult Run(LTaskContext& task, const std::string& name, const LCommand& command, bool wait) {
    const std::string program = command.empty() ? "" : ResolveToolPath(command[0]);
    if (!FileExists(program)) {
        task.SetStatus(FormatString("%s не существует", command.empty() ? name : command[0]));
        return LResult::Failed;
    }
    task.SetStatusLine(FormatString("Запуск %s", name));
    const int process = LaunchProgram(command);
    const LResult launched = process ? WaitApplicationToLaunch(task, process) : LResult::Failed;
    if (launched == LResult::Failed) task.SetStatus(FormatString("%s не запущен.", name));
    if (launched != LResult::Done || !wait) return launched;

    task.SetStatusLine(FormatString("Ожидание %s", name));
    task.SetStatusLine(FormatString("%s возобновит работу, когда %s закроется.", kProgramName, name), 1);
    return WaitUntilClosed(task, program, process);
}

}  // namespace

LResult RunRelatedProgram(LWindow* owner, const LRelatedProgram& program) {
    return RunTask(owner, {.title = FormatString("Пуск %s", program.name)},
                   [&](LTaskContext& task) { return StartRelatedProgram(task, program); });
}

LResult StartRelatedProgram(LTaskContext& task, const LRelatedProgram& program) {
    const LCommand command = FindApplication(program.name, program.arguments);
    if (command.empty()) {
        task.SetStatus(FormatString("%s не существует", program.name));
        return LResult::Failed;
    }
    WriteAppSetting(program.name, "Settings", "RelatedProgramsInstalled", "1");
    return Run(task, program.name, command, program.wait);
}

LResult RunProgramAndWait(LTaskContext& task, const LCommand& command, bool wait) {
    return Run(task, command.empty() ? "" : FileTitle(command[0]), command, wait);
}
