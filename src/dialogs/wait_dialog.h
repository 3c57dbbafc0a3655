// Long jobs. A dialog shows how far they are and lets the user stop them.
//
//   const LResult result = RunTask(this, {.title = "Загрузка проекта..."}, [&](LTaskContext& task) {
//       return LoadProject(task, path);
//   });
//
// The job runs on the main thread. Whenever it calls its task the event loop turns: the dialog is alive, nothing else
// takes input, but timers fire and posted calls run. Where there is no function to pass, drive the dialog yourself:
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

inline constexpr std::chrono::milliseconds kWaitDelay{300};  // for jobs that are mostly over sooner

struct LWaitOptions {
    std::string title;
    std::string cancelQuestion = {};  // what would be lost; empty: it cancels without asking
    bool showsTimeLeft = false;
    std::chrono::milliseconds delay{0};  // what is over sooner needs no dialog; until then nothing else happens
};

// Without an owner it lies over what the user works in. Failed: the job never ran, as the owner takes no input now.
LResult RunTask(LWindow* owner, const LWaitOptions& options, const std::function<LResult(LTaskContext& task)>& job);

class LModalWaitDialog : public LTaskContext {
public:
    explicit LModalWaitDialog(LWaitOptions options);
    ~LModalWaitDialog() override;  // closes it

    bool Show(LWindow* owner);  // false: the owner takes no input now. Shows what has been set before, too
    void Close();
    void Cancel();  // without a question; the job learns it at its next call

    bool ShouldStop() override;
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) override;

    void SetStatus(const std::string& text) override;  // in a message box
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
