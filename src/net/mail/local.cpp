#include "net/mail/local.h"

#include "corelib/files/path.h"
#include "corelib/os/process.h"
#include "corelib/threads/failure.h"

namespace {

constexpr int kProgramTimeout = 60'000;  // the longest time to wait for any reaction of the program
constexpr size_t kPipeBlock = 4096;      // the most bytes that a pipe accepts at once

constexpr char kNoSendmail[] =
    "Невозможно запустить unix инструмент \"sendmail\", чтобы отправить электронное письмо. Предлагаем попробовать "
    "опцию SMTP email, используя настройки электронной почты.";

LResult Wait(LTaskContext& task, int descriptor, short events) {
    LWaitSet ready;
    ready.Add(descriptor, events);
    const LWait wait = task.WaitAny(ready, kProgramTimeout);
    return wait == LWait::Ready ? LResult::Done : wait == LWait::Stopped ? LResult::Cancelled : LResult::Failed;
}

// Programs on this computer expect LF at the end of lines.
LResult Write(LTaskContext& task, LProcess& program, std::string text) {
    std::erase(text, '\r');
    for (std::string_view rest = text; !rest.empty();) {
        const std::string_view block = rest.substr(0, kPipeBlock);
        if (const LResult result = Wait(task, program.InputDescriptor(), POLLOUT); result != LResult::Done)
            return result;
        if (!program.WriteInput(block)) return LResult::Failed;
        rest.remove_prefix(block.size());
    }
    return LResult::Done;
}

}  // namespace

// Ensures that an incomplete message isn't sent: after an error, the program is killed before its input ends.
LResult SendMailWithSendmail(LTaskContext& task, const LMailRequest& request) {
    task.SetStatusLine("Посылается Email", 0);
    if (!CheckMailAddresses(task, request)) return LResult::Failed;
    LCommand command = {"sendmail", "-oi"};
    if (!request.sender.empty()) command.insert(command.end(), {"-f", request.sender});
    command.push_back("--");
    command.insert(command.end(), request.recipients.begin(), request.recipients.end());
    LProcess program;
    if (!program.Start(command)) {
        command.front() = "/usr/sbin/sendmail";  // a fixed path, in case the user's PATH doesn't contain it
        if (!program.Start(command)) return Fail(task, kNoSendmail);
    }
    LResult result = SendMailMessage(task, request,
                                     [&](std::string_view piece) { return Write(task, program, std::string(piece)); });
    if (result == LResult::Done) {
        program.CloseInput();
        result = Wait(task, program.ExitDescriptor(), POLLIN);
    }
    if (result == LResult::Cancelled) return result;
    return result == LResult::Done && program.ExitCode() == 0 ? LResult::Done : Fail(task, kNoSendmail);
}

LResult SendMailWithMailApp(LTaskContext& task, const LMailRequest& request) {
    if (request.subject.empty()) return Fail(task, "Subject must not be empty");
    if (request.recipients.empty()) return Fail(task, "Email address must not be empty");
    if (!CheckMailAddresses(task, request)) return LResult::Failed;
    LCommand command = {"xdg-email",     "--utf8", "--subject",
                        request.subject, "--body", request.body.empty() ? " " : request.body};
    for (const std::string& path : request.attachments) {
        if (!FileExists(path)) return Fail(task, "Приложение \"" + path + "\" не существует");
        command.insert(command.end(), {"--attach", path});
    }
    command.insert(command.end(), request.recipients.begin(), request.recipients.end());
    const LRunResult run = RunProgram(task, command);
    if (run.result == LResult::Cancelled) return run.result;
    if (run.result == LResult::Failed) {
        return Fail(task, "Скрипт для отправки электронных писем не был найден в пакете приложения");
    }
    return run.exitCode == 0 ? LResult::Done : Fail(task, "Произошла проблема с работой скрипта");
}
