// Dialogs for long jobs. They show the progress, and let the user stop the job.
//
//   const LResult result = RunTask(this, {.title = "Загрузка проекта..."}, [&](LTaskContext& task) {
//       return LoadProject(task, path);
//   });
//
// The job runs on the main thread. Its calls of the task run the event loop: only this dialog gets input, but timers
// and posted functions run, too. If the job isn't a single function, use the dialog directly:
//
//   LModalWaitDialog wait({.title = "Удаление временных файлов"});
//   wait.Show(this);
//   DeleteFilesOlderThan(wait, GetCachesFolder(), kMonth);
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "dialogs/time_left.h"

class LWindow;
struct LMessageBox;

inline constexpr std::chrono::milliseconds kWaitDelay{300};  // for jobs that are usually shorter than this

struct LWaitOptions {
    std::string title;
    std::string cancelQuestion = {};  // tells what would be lost; if empty, the dialog doesn't ask
    bool showsTimeLeft = false;
    std::chrono::milliseconds delay{0};  // the dialog opens after this time, if the job still runs
};

// Without an owner, the dialog opens above the active window. Returns Failed without running the job if the owner is
// disabled.
LResult RunTask(LWindow* owner, const LWaitOptions& options, const std::function<LResult(LTaskContext& task)>& job);

class LModalWaitDialog : public LTaskContext {
public:
    explicit LModalWaitDialog(LWaitOptions options);
    ~LModalWaitDialog() override;  // closes the dialog

    bool Show(LWindow* owner);  // false if the owner is disabled. Texts and progress may be set before
    void Close();
    void Cancel();  // without a question; the next ShouldStop returns true

    bool ShouldStop() override;
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) override;

    void SetStatus(const std::string& text) override;  // shows the text in a message box
    void SetStatusLine(const std::string& text, unsigned line = 0) override;
    void SetProgress(double fraction) override;
    void BeginIndeterminateProgress() override;
    void EndIndeterminateProgress() override;

private:
    using Clock = std::chrono::steady_clock;
    class Window;
    struct Session;

    void SetIndeterminate(bool on);
    void RequestCancel();
    void Turn();
    int Ask(LMessageBox& box);

    const LWaitOptions options_;
    std::unique_ptr<Window> window_;
    std::unique_ptr<Session> session_;
    bool stopped_ = true;
    std::string lines_[2];
    double progress_ = 0;
    bool isIndeterminate_ = false;
    Clock::time_point turned_, painted_[2];  // the status lines
    LTimeLeft timeLeft_;
};
