/*
 * Runs one input field that is moved over whichever value is being edited. Create prepares the
 * field once; each Begin fills and opens it, and a commit or Cancel closes it through End.
 * `valueId_` tells whether editing is going on, and `text_` keeps the initial text, so that an
 * untouched text never overwrites the exact value with a rounded one.
 */
#include "editor_dialogs/inline_value_edit.h"

#include <algorithm>
#include <utility>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "model/time_math.h"
#include "model/timecode.h"

void MVInlineValueEdit::Create(LWindow& window, int fieldId, int commitCommand, int cancelCommand) {
    window_ = &window;
    fieldId_ = fieldId;
    window.CreateEdit(fieldId);
    // Of the events set here, only Commit and Cancel lead to a command of the window.
    window.SetControlCommandId(fieldId, kNoCommand);
    window.SetControlCommandId(fieldId, kNoCommand, LControlEvent::FocusLost);
    window.SetControlCommandId(fieldId, commitCommand, LControlEvent::Commit);
    window.SetControlCommandId(fieldId, cancelCommand, LControlEvent::Cancel);
    window.PrepareInPlaceEdit(fieldId);
}

void MVInlineValueEdit::Reset() {
    // After this, `window_` is null, so a later Begin does nothing and the commits find no editing
    // to finish.
    if (window_) window_->DisableInPlaceEdit(fieldId_);
    *this = {};
}

void MVInlineValueEdit::Begin(int textId, const std::string& text, double width, const MVValueLimits& limits) {
    if (!window_) return;
    // The field takes the place and height of the text, but its own width. The text stays hidden
    // until End shows it again.
    platform::Rect at = window_->GetControlRect(textId);
    at.w = width;
    Begin(textId, text, at, limits);
    window_->ShowControl(textId, false);
}

void MVInlineValueEdit::Begin(int valueId, const std::string& text, platform::Rect at, const MVValueLimits& limits) {
    if (!window_) return;
    valueId_ = valueId;
    text_ = text;
    limits_ = limits;
    window_->SetControlText(fieldId_, text);
    window_->SetControlRect(fieldId_, at);
    // Taken before the field opens, so that End can give the focus back to this view.
    before_ = window_->GetNativeWindow()->focus();
    window_->BeginInPlaceEdit(fieldId_);
    window_->SelectAllText(fieldId_);
}

void MVInlineValueEdit::End() {
    window_->EndInPlaceEdit(fieldId_);
    // The exchange clears `valueId_` before the control is shown and the focus moves, so a commit
    // or cancel that this sets off finds IsEditing false and doesn't end the edit twice.
    window_->ShowControl(std::exchange(valueId_, kNone), true);
    // The view is held weakly, as it may be destroyed during the edit.
    if (before_) window_->GetNativeWindow()->setFocus(before_.get());
}

bool MVInlineValueEdit::CommitTime(double frameRate, int64_t& milliseconds) {
    if (!IsEditing()) return false;
    const std::string text = window_->GetEditText(fieldId_);
    // An unchanged text also counts as success, but leaves `milliseconds` alone.
    if (text != text_) {
        int64_t typed = 0;
        if (!ParseTimeWithMessage(*window_, fieldId_, text, frameRate, typed)) return false;
        // Out of range is corrected, not refused: 12'000 with the limits {0, 10'000} gives 10'000.
        const double limited = std::clamp(static_cast<double>(typed), limits_.minimum, limits_.maximum);
        milliseconds = RoundToInteger(limited);
    }
    End();
    return true;
}

void MVInlineValueEdit::CommitNumber(double& value) {
    const std::string text = CommitText();
    // Cuts off whatever follows the last digit: in "50%" that digit is at 1, so two characters
    // remain. Without a digit, npos + 1 wraps to 0 and the text is empty.
    const size_t unit = text.find_last_of("0123456789") + 1;
    // If nothing was being edited, CommitText returns `text_` itself, so the value isn't touched.
    const std::optional<double> typed = text == text_ ? std::nullopt : ParseNumber(text.substr(0, unit));
    if (typed) value = std::clamp(*typed, limits_.minimum, limits_.maximum);
}

std::string MVInlineValueEdit::CommitText() {
    if (!IsEditing()) return text_;
    std::string text = window_->GetEditText(fieldId_);
    End();
    return text;
}

void MVInlineValueEdit::Cancel() {
    if (IsEditing()) End();
}

bool ParseTimeWithMessage(LWindowControls& window, int id, const std::string& text, double frameRate,
                          int64_t& milliseconds) {
    const MVTimeError error = ParseTimeText(text, frameRate, milliseconds);
    if (error != MVTimeError::None) window.ShowBubbleTip(id, TimeErrorText(error));
    return error == MVTimeError::None;
}

std::string FormatMillisecondsText(int64_t milliseconds) {
    // Negated as an unsigned number, because the lowest int64_t has no positive counterpart.
    const uint64_t time =
        milliseconds < 0 ? 0 - static_cast<uint64_t>(milliseconds) : static_cast<uint64_t>(milliseconds);
    // Hours aren't limited to a day. 3'725'040 gives "1:02:05.040", and -1'500 gives
    // "-0:00:01.500".
    return FormatString("%s%lld:%.2d:%.2d.%.3d", milliseconds < 0 ? "-" : "", time / 3'600'000, time / 60'000 % 60,
                        time / 1000 % 60, time % 1000);
}
