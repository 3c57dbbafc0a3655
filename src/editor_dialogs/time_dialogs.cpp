/*
 * Shows the modal dialogs in which a time can be dragged, typed or, for a composition, fitted to
 * the end of its objects. Both public functions build a TimecodeDialog and hand it to Run(), which
 * returns the dialog's `time` only if the dialog was accepted. The link reports drags and digits
 * through callbacks, while the typing field reports its end with kCommit or kCancel, which arrive
 * in OnCommand(). The callbacks must be set before the link gets input, since it calls them
 * without a check.
 */
#include "editor_dialogs/time_dialogs.h"

#include <algorithm>

#include "controls/text/label.h"
#include "controls/text/text_input.h"
#include "corelib/os/help.h"
#include "editor_dialogs/inline_value_edit.h"
#include "gui/keys.h"
#include "gui/windows/dialog.h"
#include "model/composition.h"
#include "model/timecode.h"
#include "platform/look.h"

using platform::MouseEvent;

namespace {

enum Control { kLabel = 100, kTime, kEdit, kFit };
// These aren't controls: the typing field gets both numbers in Build(), and they come back through
// OnCommand() when the typing ends.
enum Command { kCommit = 1000, kCancel };

constexpr double kWidth = 350, kRowHeight = platform::look::kHeight, kTimeWidth = 100;
constexpr double kBesideLink = 8;  // for the focus ring at both ends of the link
constexpr double kStep = 4;        // how many points a drag moves for each second
constexpr int64_t kSecond = 1000;

// A link whose value can also be dragged to the left and right, or changed with the arrow keys. Typing digits replaces
// the value. Return is left to the dialog.
class LDragLink : public LHyperLink {
public:
    using LHyperLink::LHyperLink;

    std::function<void(int steps)> onDrag;  // `steps` counts from the last call
    std::function<void(const std::string& digit)> onDigit;

protected:
    ~LDragLink() override = default;

    bool mouse(const MouseEvent& event) override {
        if (event.kind == MouseEvent::Down) {
            from_ = event.window.x;
            hasMoved_ = false;
        }
        if (event.kind == MouseEvent::Drag && enabled()) {
            // The cast drops the part of a step that is left over, and `from_` moves on by whole
            // steps only, so slow drags add up. From 100 to 110 gives 2 steps and sets `from_` to
            // 108; the 2 points left count towards the next step.
            const int steps = static_cast<int>((event.window.x - from_) / kStep);
            from_ += steps * kStep;
            hasMoved_ |= steps != 0;
            if (steps) onDrag(steps);
            return true;
        }
        // The release after a real drag is swallowed here. Otherwise the base class would take it
        // for a click, and the typing field would open after each drag.
        const bool isClick = event.kind != MouseEvent::Up || !hasMoved_;
        return isClick ? LHyperLink::mouse(event) : true;
    }

    bool key(const platform::KeyEvent& event) override {
        const LKey pressed = MakeKeyFromEvent(event);
        if (pressed == LKey::Return) return false;
        const bool isDigit = event.text.size() == 1 && event.text[0] >= '0' && event.text[0] <= '9';
        if (event.kind == platform::KeyEvent::Down && isDigit) {
            onDigit(event.text);
            return true;
        }
        if (event.kind != platform::KeyEvent::Down || (pressed != LKey::Up && pressed != LKey::Down)) {
            return LHyperLink::key(event);
        }
        onDrag(pressed == LKey::Up ? 1 : -1);
        return true;
    }

private:
    double from_ = 0;
    bool hasMoved_ = false;
};

class TimecodeDialog : public LDialog {
public:
    TimecodeDialog(const LTimecodeDialog& request, int64_t milliseconds, std::optional<int64_t> contentEnd, bool canFit)
        : time(milliseconds), request_(request), contentEnd_(contentEnd), canFit_(canFit) {}

    // Changes at once with each drag, typed value or fit, even if the dialog is cancelled later.
    // Run() then ignores it.
    int64_t time;

protected:
    void Build() override;
    void TearDown() override { edit_.Reset(); }
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic(request_.helpTopic); }

private:
    int FindPressedButton() const;
    void ShowTime() { SetStaticText(kTime, FormatTimecode(time, request_.frameRate)); }
    void BeginEdit() {
        // Only the maximum limits the typing. The minimum is checked in OnOK(), so a time that is
        // too short can be entered for a while.
        edit_.Begin(kTime, GetLabelText(kTime), kTimeWidth, {0, static_cast<double>(request_.maximum)});
    }

    // Only a reference, so the request must outlive the dialog. The callers keep it until Run()
    // returns.
    const LTimecodeDialog& request_;
    const std::optional<int64_t> contentEnd_;  // the end of the last object; nothing if there are no objects
    const bool canFit_;
    MVInlineValueEdit edit_;
};

void TimecodeDialog::Build() {
    CreateStaticText(kLabel, "Таймкод:");
    const auto link = platform::makeRef<LDragLink>(std::string(), std::string());
    link->onDrag = [this](int steps) {
        // Whole seconds are added to the exact time, so its fraction stays: 1500 becomes 2500. The
        // limits cut it off: 500 and one step down give 0.
        time = std::clamp<int64_t>(time + steps * kSecond, 0, request_.maximum);
        ShowTime();
    };
    link->onDigit = [this](const std::string& digit) {
        BeginEdit();
        // The link got this key press, not the field, so the digit has to be put in by hand once
        // the field is open.
        FindTextField(*this, kEdit)->replaceSelection(digit);
    };
    AddControl(kTime, link);
    SetToolTip(kTime, "Щелкните, чтобы ввести время, или перетащите, чтобы изменить его");
    // The link was created without text. It needs its text before the layout below, which measures
    // it.
    ShowTime();
    edit_.Create(*this, kEdit, kCommit, kCancel);
    if (canFit_) {
        CreateCheckBox(kFit, "Подогнать длительность");
        // The box starts checked if the time already is the end of the last object. Without
        // objects the comparison with the empty optional is false.
        SetCheck(kFit, time == contentEnd_);
    }
    CreateOkCancelButtons();

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    LGUILayoutTable& row = rows.AddTable();
    row.AddLayoutItemsWithGaps({{kLabel, {GetControlTextWidth(kLabel), kRowHeight, 0, 0}},
                                {kTime, {GetControlTextWidth(kTime) + kBesideLink, kRowHeight, 0, 0}}});
    row.AddSpacer({.verticalWeight = 0});
    if (canFit_) {
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        rows.AddControl(kFit, {.height = kRowHeight, .verticalWeight = 0});
    }
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

void TimecodeDialog::UpdateControls() {
    const bool isFitted = canFit_ && IsChecked(kFit);
    EnableControl(kLabel, !isFitted);
    EnableControl(kTime, !isFitted);
    EnableControl(kFit, contentEnd_.has_value());
}

void TimecodeDialog::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kTime: BeginEdit(); break;
        case kCommit: {
            // Must be found while the key or click that ended the typing is still the current
            // event.
            const int button = FindPressedButton();
            if (button == kCommandCancel) {
                edit_.Cancel();  // it mustn't matter whether the text is a time
            } else if (!edit_.CommitTime(request_.frameRate, time)) {
                // Nothing is queued if the text was refused, so Return or a click on OK can't
                // accept the dialog with the old time.
                break;
            }
            ShowTime();
            // Comes after `time` has its new value, since OnOK() checks that value.
            if (button) QueueCommand(button);
            break;
        }
        case kCancel: edit_.Cancel(); break;
        case kFit:
            // Runs for both states of the box. When it is unchecked, the time already is the end
            // of the objects, because the link was disabled meanwhile; it keeps that value and can
            // be changed again.
            time = contentEnd_.value_or(time);
            ShowTime();
            break;
        default: return LDialog::OnCommand(id, notifyCode);
    }
    UpdateControls();
}

// The key or click that has ended the typing is also meant for the dialog. Returns 0 if it isn't.
int TimecodeDialog::FindPressedButton() const {
    // A key is looked at first, and decides alone: Return and Enter mean OK, while other keys only
    // end the typing. The position of the pointer counts only if there is no current key but a
    // mouse event.
    if (const platform::KeyEvent* key = platform::currentKey()) {
        const LKey pressed = MakeKeyFromEvent(*key);
        return pressed == LKey::Return || pressed == LKey::Enter ? kCommandOK : 0;
    }
    if (!platform::currentMouse()) return 0;
    const int clicked = HitTestControl(GetView()->fromScreen(platform::pointer()));
    return clicked == kCommandOK || clicked == kCommandCancel ? clicked : 0;
}

// With a minimum of 1, a time of 0 is refused with a hint at the link.
bool TimecodeDialog::OnOK() {
    const bool isLongEnough = time >= request_.minimum;
    if (!isLongEnough) ShowBubbleTip(kTime, kNoDuration);
    return isLongEnough;
}

// The latest end isn't always that of the last object in the list, so all are compared. An object
// with origin 1000, inPoint 500 and duration 2000 ends at 3500. Ends before 0 count as 0.
std::optional<int64_t> FindLatestEnd(const MVSourceComposition& composition) {
    std::optional<int64_t> latest;
    for (const MVObject& object : composition.Objects()) {
        latest = std::max(latest.value_or(0), object.origin + object.inPoint + object.duration);
    }
    return latest;
}

// `request` must be the one that `dialog` was made with. The dialog is a temporary of the caller,
// which lives until this call ends, so its time can still be read after RunModal().
std::optional<int64_t> Run(LWindow* owner, const LTimecodeDialog& request, TimecodeDialog&& dialog) {
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = request.title});
    return accepted ? std::optional(dialog.time) : std::nullopt;
}

}  // namespace

std::optional<int64_t> RunTimecodeDialog(LWindow* owner, const LTimecodeDialog& dialog, int64_t milliseconds) {
    return Run(owner, dialog, {dialog, milliseconds, {}, false});
}

std::optional<int64_t> EditCompositionDuration(LWindow* owner, const MVSourceComposition& composition) {
    const LTimecodeDialog dialog{.title = "Длительность композиции",
                                 .helpTopic = "composition_duration",
                                 .minimum = 1,
                                 .frameRate = composition.format.frameRate};
    return Run(owner, dialog, {dialog, composition.duration, FindLatestEnd(composition), true});
}
