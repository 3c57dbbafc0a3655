/*
 * Keeps a modal progress dialog alive while a job works on the same thread. The job has to call in
 * regularly: ShouldStop, Sleep and WaitAny handle pending events through Turn, and report whether
 * the user has cancelled. Cancelling only sets stopped_; the job must notice it and return, and
 * the window stays until Close. Texts and progress are kept in members, so they can be set before
 * the window exists. RunTask either opens the dialog before the job starts or wraps it in a
 * LateDialog, which puts off opening it.
 */
#include "dialogs/wait_dialog.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>
#include <vector>

#include "dialogs/message_box.h"
#include "dialogs/panel_owner.h"
#include "gui/windows/dialog.h"
#include "paint/brush.h"
#include "platform/look.h"
#include "platform/loop.h"

using platform::Rect;
using platform::Size;

namespace {

enum Id { kLine0 = 101, kLine1, kBar = 104, kTimeLeft = 106, kCaption, kPicture = 110 };

constexpr int kHourglass = 614;
constexpr char kProductCaption[] = "Morvane Редактор анимации, Tessaly Software";

constexpr double kWidth = UnitX(62), kHeight = UnitY(7.5), kLineHeight = UnitY(1.23);
constexpr double kPictureSize = 64, kTop = UnitY(0.94);
constexpr double kTextLeft = kDialogMargin + kPictureSize + UnitX(1.25);

constexpr double kProgressStep = 0.001;  // smaller changes of the bar aren't visible

double Seconds(std::chrono::steady_clock::duration time) { return std::chrono::duration<double>(time).count(); }
double SecondsNow() { return Seconds(std::chrono::steady_clock::now().time_since_epoch()); }

// Translates the poll set for the event loop. A descriptor that waits for both input and output
// gives two items, with false for input and true for output.
std::vector<platform::FdWait::Item> WhatWakes(const LWaitSet& set) {
    std::vector<platform::FdWait::Item> items;
    for (const pollfd& item : set.Items()) {
        if (item.events & POLLIN) items.push_back({item.fd, false});
        if (item.events & POLLOUT) items.push_back({item.fd, true});
    }
    return items;
}

}  // namespace

class LModalWaitDialog::Window : public LDialog {
public:
    explicit Window(LModalWaitDialog& wait) : wait_(wait) {}

    bool Open(platform::Window* below);

protected:
    void Build() override;
    void EndDialog(int) override { wait_.RequestCancel(); }  // the job closes the dialog

private:
    LModalWaitDialog& wait_;
};

// While this exists, other windows get no input.
struct LModalWaitDialog::Session {
    explicit Session(platform::Window& window) : modal(window) {}

    // Members are destroyed in reverse order, so the modal session ends before the menu lock is
    // released.
    const LModalMenuLock menuLock;
    platform::ModalSession modal;
};

bool LModalWaitDialog::Window::Open(platform::Window* below) {
    LWindow* const owner = below ? GetWindowOfView(below->content()) : nullptr;
    CreateNativeWindow({kWidth, kHeight}, platform::Window::Titled, false, owner);
    SetTitle(wait_.options_.title);
    platform::Window& native = *GetNativeWindow();
    native.setLevel(platform::Window::Level::Modal);
    if (below) below->addChild(native);
    if (!FinishCreate(owner ? LPlacement::OnOwner : LPlacement::OnScreen, true)) return false;
    native.setFocus(nullptr);  // otherwise, a key that was meant for another window could press the button
    return true;
}

void LModalWaitDialog::Window::Build() {
    const double width = kWidth - kTextLeft - kDialogMargin;
    double y = kTop;
    const auto addLine = [&](int id, const std::string& text, LStaticTextFormat::Cut cut) {
        // Each call moves y down by one line, so the order of the calls is the order on the
        // screen.
        CreateStaticText(id, text, {.cut = cut}, {kTextLeft, y, width, kLineHeight});
        y += kLineHeight;
    };
    CreateImageControl(kPicture, kHourglass, {kDialogMargin, kTop, kPictureSize, kPictureSize});
    addLine(kLine0, wait_.lines_[0], LStaticTextFormat::CutEnd);
    addLine(kLine1, wait_.lines_[1], LStaticTextFormat::CutMiddle);
    y += kRowGap;
    CreateProgressBar(kBar, {kTextLeft, y, width, UnitY(0.35)});
    SetProgressPos(kBar, wait_.progress_);
    y += UnitY(0.35) + kRowGap;
    double height = kHeight;
    if (wait_.options_.showsTimeLeft) {
        addLine(kTimeLeft, "", LStaticTextFormat::CutEnd);
        height += kRowGap + kLineHeight;
    }
    SetClientSize({kWidth, height});
    CreateCancelButton();
    PlaceDialogButtons({0, 0, kWidth, height});
    // The caption starts at the left margin and may reach as far as the Cancel button, so that
    // button must have its place before this is computed.
    const double room = GetControlRect(kCommandCancel).x - kDialogMargin;
    CreateStaticText(
        kCaption, kProductCaption, {.cut = LStaticTextFormat::CutEnd},
        {kDialogMargin, height - kTop - kLineHeight, std::min(MeasureLabelText(kProductCaption), room), kLineHeight});
    SetStaticTextColor(kCaption, FromNativeColor(platform::look::kQuietText));
}

// The dialog

LModalWaitDialog::LModalWaitDialog(LWaitOptions options) : options_(std::move(options)) {}
LModalWaitDialog::~LModalWaitDialog() { Close(); }

bool LModalWaitDialog::Show(LWindow* owner) {
    Close();
    platform::Window* const below = BringPanelOwnerForward(owner);
    if (below && !below->enabled()) return false;
    window_ = std::make_unique<Window>(*this);
    if (!window_->Open(below)) return false;
    // Until here stopped_ is true from Close. If Show fails, a job that goes on regardless is told
    // to stop at its first call, and Turn never touches the missing session.
    stopped_ = false;
    timeLeft_ = LTimeLeft(SecondsNow());
    // A call before Show could only store the flag, as there were no controls yet.
    if (isIndeterminate_) SetIndeterminate(true);
    session_ = std::make_unique<Session>(*window_->GetNativeWindow());
    Turn();
    return true;
}

void LModalWaitDialog::Close() {
    stopped_ = true;
    session_ = nullptr;
    // The member is null before the old window is destroyed, so calls during its destruction find
    // no window. If there was none, the early return keeps texts and progress that were set for
    // the coming Show.
    if (!std::exchange(window_, nullptr)) return;
    for (std::string& line : lines_) line.clear();
    progress_ = 0;
    isIndeterminate_ = false;
}

void LModalWaitDialog::Cancel() {
    stopped_ = true;
    if (window_) window_->EnableControl(kCommandCancel, false);
}

void LModalWaitDialog::RequestCancel() {
    LMessageBox question{.message = "Подтвердить отмену",
                         .detail = options_.cancelQuestion,
                         .buttons = {"Все равно отменить", "Продолжить"},
                         .style = LMessageBox::Warning};
    // Without a question, the job is cancelled at once. With one, only the answer 1 cancels; after
    // any other, the job goes on.
    if (options_.cancelQuestion.empty() || Ask(question) == 1) Cancel();
}

// Shows a message box. The time until the user answers doesn't count for the estimate.
int LModalWaitDialog::Ask(LMessageBox& box) {
    const double before = SecondsNow();
    const int answer = box.DoModal(window_.get());
    // Moves the start of the estimate forward by the waiting time. If the box opens 20 seconds
    // into the job and is answered 30 seconds later, the elapsed time is still 20 seconds.
    timeLeft_.Pause(SecondsNow() - before);
    return answer;
}

// Handles pending events, but not too often, since jobs may call this in their innermost loops.
void LModalWaitDialog::Turn() {
    constexpr auto kPause = std::chrono::milliseconds(10);
    // The test of stopped_ must come first, since a closed dialog has no session. The pause counts
    // from the end of the last pass, so slow event handlers don't use up the job's time.
    if (stopped_ || Clock::now() - turned_ < kPause) return;
    session_->modal.pass();
    turned_ = Clock::now();
}

bool LModalWaitDialog::ShouldStop() {
    Turn();
    return stopped_;
}

bool LModalWaitDialog::Sleep(uint32_t milliseconds) {
    // Larger values would turn negative as an int, and WaitAny takes a negative timeout as
    // endless. The set is empty, so the result is either Stopped or TimedOut.
    return WaitAny({}, static_cast<int>(std::min<uint32_t>(milliseconds, INT_MAX))) == LWait::Stopped;
}

LWait LModalWaitDialog::WaitAny(const LWaitSet& set, int timeoutMs) {
    constexpr double kForever = 1e9;  // seconds
    std::optional<platform::FdWait> wakes;
    const auto begin = Clock::now();
    while (!stopped_) {
        Turn();
        // Polled after the events and before stopped_ is tested again: a descriptor that is ready
        // is reported even if the user has just cancelled. With a timeout of 0 the set is still
        // polled once.
        if (!set.IsEmpty() && set.Poll(0)) return LWait::Ready;
        if (stopped_) break;
        // Computed anew in each round, because events end the wait early. With a timeout of 250
        // ms, 0.15 seconds are left after 100 ms.
        const double left = timeoutMs < 0 ? kForever : timeoutMs / 1000.0 - Seconds(Clock::now() - begin);
        if (left <= 0) return LWait::TimedOut;
        if (!wakes) wakes.emplace(WhatWakes(set));
        platform::runOnce(left);
    }
    return LWait::Stopped;
}

// Status and progress

void LModalWaitDialog::SetStatus(const std::string& text) {
    LMessageBox box{.message = options_.title, .detail = text, .buttons = {"Продолжить"}, .style = LMessageBox::Error};
    Ask(box);
}

// Paints the text at once, since the job may work for a long time before its next call. Texts that change too fast to
// be read are painted less often.
void LModalWaitDialog::SetStatusLine(const std::string& text, unsigned line) {
    constexpr auto kPause = std::chrono::milliseconds(50);
    if (line >= std::size(lines_)) return;
    // Stored even without a window, for Build to show later.
    lines_[line] = text;
    if (!window_) return;
    const int id = kLine0 + static_cast<int>(line);
    window_->SetStaticText(id, text);
    if (Clock::now() - painted_[line] < kPause) return;
    window_->FindControl(id)->displayNow();
    painted_[line] = Clock::now();
}

void LModalWaitDialog::SetProgress(double fraction) {
    fraction = fraction > 0 ? std::min(fraction, 1.0) : 0;  // 0 / 0 is NaN
    // Rounds down to whole steps: 0.4567 becomes 0.456. The estimate below uses the exact
    // fraction.
    progress_ = std::floor(fraction / kProgressStep) * kProgressStep;
    if (!window_) return;
    window_->SetProgressPos(kBar, progress_);
    if (!options_.showsTimeLeft) return;
    const std::string text = timeLeft_.Update(fraction, SecondsNow());
    const bool isNewStep = fraction == 0;  // the estimate of the last one has ended
    // An empty text normally means that the old one stays. At a fraction of 0 it is shown
    // nevertheless, and clears the line.
    if (!text.empty() || isNewStep) window_->SetStaticText(kTimeLeft, text);
}

void LModalWaitDialog::BeginIndeterminateProgress() { SetIndeterminate(true); }
void LModalWaitDialog::EndIndeterminateProgress() { SetIndeterminate(false); }

void LModalWaitDialog::SetIndeterminate(bool on) {
    isIndeterminate_ = on;
    if (!window_) return;
    window_->ShowControl(kTimeLeft, !on);
    window_->SetProgressIndeterminate(kBar, on);
}

namespace {

// Opens the dialog only if the job takes longer than the delay.
class LateDialog : public LTaskContext {
public:
    LateDialog(LWindow* owner, const LWaitOptions& options)
        : dialog_(options), owner_(owner), due_(std::chrono::steady_clock::now() + options.delay) {}

    bool ShouldStop() override {
        if (!shown_ && std::chrono::steady_clock::now() >= due_) Show();
        // Before the dialog is shown the user has no way to cancel, so the answer is false.
        return shown_ && dialog_.ShouldStop();
    }
    bool Sleep(uint32_t milliseconds) override { return Show().Sleep(milliseconds); }
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
        if (!shown_) {
            // Rounded up, so that the delay is really over when the poll ends. Rounding down could
            // open the dialog a little early.
            const auto delay = std::chrono::ceil<std::chrono::milliseconds>(due_ - std::chrono::steady_clock::now());
            const int untilDue = std::max(static_cast<int>(delay.count()), 0);
            // Waits that end before the dialog is due never open it. If it is due in 300 ms, a
            // timeout of 200 is polled here in full. A timeout of 1000 is polled for 300 ms, and
            // the dialog waits for the other 700. A negative timeout is passed on unchanged.
            const bool isShort = timeoutMs >= 0 && timeoutMs <= untilDue;
            if (set.Poll(isShort ? timeoutMs : untilDue)) return LWait::Ready;
            if (isShort) return LWait::TimedOut;
            if (timeoutMs > 0) timeoutMs -= untilDue;
        }
        return Show().WaitAny(set, timeoutMs);
    }
    void SetStatus(const std::string& text) override { Show().SetStatus(text); }
    // This and the progress calls don't open the dialog. It stores the values and shows them if it
    // opens later.
    void SetStatusLine(const std::string& text, unsigned line) override { dialog_.SetStatusLine(text, line); }
    void SetProgress(double fraction) override { dialog_.SetProgress(fraction); }
    void BeginIndeterminateProgress() override { dialog_.BeginIndeterminateProgress(); }
    void EndIndeterminateProgress() override { dialog_.EndIndeterminateProgress(); }

private:
    LModalWaitDialog& Show() {
        // The flag is set first, since opening handles events and must happen only once. If
        // opening fails, the dialog stays stopped, and the job learns of it from the next
        // ShouldStop.
        if (!std::exchange(shown_, true)) dialog_.Show(owner_);
        return dialog_;
    }

    LModalWaitDialog dialog_;
    LWindow* const owner_;
    const std::chrono::steady_clock::time_point due_;
    bool shown_ = false;
};

}  // namespace

LResult RunTask(LWindow* owner, const LWaitOptions& options, const std::function<LResult(LTaskContext& task)>& job) {
    if (options.delay.count() > 0) {
        platform::Window* const below = owner ? owner->GetNativeWindow() : nullptr;
        // Checked here because LateDialog would find a disabled owner only when the job is already
        // running.
        if (below && !below->enabled()) return LResult::Failed;
        LateDialog task(owner, options);
        return job(task);
    }
    LModalWaitDialog dialog(options);
    return dialog.Show(owner) ? job(dialog) : LResult::Failed;
}
