/*
 * Shows the times of the current composition and applies what the user types in their fields.
 * OnCommand passes each change of a field to Type, which saves the old values in before_ on the
 * first one and then applies usable text at once. EndTyping checks the final text and keeps the
 * result or brings the old value back. Both directions share typed_: while it holds a field's id,
 * Update leaves that field alone, so the text under the user's cursor isn't overwritten.
 */
#include "canvas/bars/time_fields.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "editor/commands/edit_commands.h"
#include "editor/messages.h"
#include "editor_dialogs/inline_value_edit.h"
#include "gui/units.h"
#include "media/output/video_plan.h"
#include "model/timecode.h"
#include "platform/look.h"
#include "project/project_items.h"

namespace {

enum ControlId {
    kPosition = 1004,
    kPositionLabel = 1012,
    kDuration,
    kDurationLabel,
    kFrameRate,
    kFrameRateLabel = 1017,
    kAskForTime = 2000,
    kTyped = 2004,
    kTypingEnded,
};

struct Group {
    int label, field;
    const char* title;
};
constexpr Group kGroups[] = {{kPositionLabel, kPosition, "Курсор:"},
                             {kDurationLabel, kDuration, "Длительность:"},
                             {kFrameRateLabel, kFrameRate, "Частота кадров:"}};

constexpr double kTimeWidth = UnitX(12.5), kRateWidth = UnitX(9), kGap = UnitX(0.75), kGroupGap = UnitX(2);
constexpr double kHeight = platform::look::kHeight;
constexpr char kPositionTip[] = "Нажмите, чтобы изменить позицию шкалы времени";
constexpr double kLeastRate = 1, kHighestRate = 60;

double GetFieldWidth(int field) { return field == kFrameRate ? kRateWidth : kTimeWidth; }

// The commands that end typing don't say which key caused them, so EndTyping asks for the key
// event being handled. If there is none, the answer is false and the typed value counts.
bool IsEscapePressed() {
    const platform::KeyEvent* const key = platform::currentKey();
    return key && MakeKeyFromEvent(*key) == LKey(LKey::Escape);
}

}  // namespace

MVTimeFields::MVTimeFields(LWindow& bar, MVEditorSession& session)
    : bar_(bar),
      session_(session),
      areTyped_(AreTimesTyped()),
      projectReplaced_(session.GetProject().willBeReplaced.Connect([this] {
          // Drops the pending edits before the project goes, so that they don't outlive the
          // project they were made for.
          duration_ = nullptr;
          frameRate_.reset();
      })) {}

void MVTimeFields::Create() {
    if (!areTyped_) {
        bar_.CreateButton(kPosition, "", {.flat = true});
        // The button keeps the id kPosition, so Layout, Enable and ShowTime treat it like the
        // input field of the other variant. Only its command differs, and that opens the dialog.
        bar_.SetControlCommandId(kPosition, kAskForTime);
        bar_.SetToolTip(kPosition, kPositionTip);
        return;
    }
    for (const Group& group : kGroups) {
        bar_.CreateStaticText(group.label, group.title,
                              {.align = LStaticTextFormat::Right, .valign = LStaticTextFormat::Middle});
        if (group.field == kFrameRate) {
            bar_.CreateUpDownInput(kFrameRate);
            bar_.SetSpinRange(kFrameRate, 0, 100, 1, 2);
        } else {
            bar_.CreateEdit(group.field, {.align = LStaticTextFormat::Centre});
            if (group.field == kPosition) bar_.SetToolTip(kPosition, kPositionTip);
        }
        bar_.SetControlCommandId(group.field, kTyped, LControlEvent::Commit);
        bar_.SetControlCommandId(group.field, kTypingEnded, LControlEvent::FocusLost);
    }
}

void MVTimeFields::Update() {
    const MVSourceComposition* const composition = session_.GetComposition();
    // What is typed belongs to the composition in which it was begun.
    if (typed_ && (composition ? composition->Serial() : 0) != before_.composition) return EndTyping();
    ShowTime(kPosition, composition ? composition->currentTime : 0);
    if (!areTyped_) return;
    ShowTime(kDuration, composition ? composition->duration : 0);
    // Without a composition, the fields show time 0 and 25 frames per second, the same rate that
    // ShowTime uses for its text.
    const double rate = composition ? composition->format.frameRate : 25;
    if (typed_ != kFrameRate && rate != bar_.GetDecimalValue(kFrameRate)) bar_.SetSpinValue(kFrameRate, rate);
}

void MVTimeFields::ShowTime(int field, int64_t time) {
    // While nothing is typed, typed_ is 0, which is no field's id, so every field is refreshed.
    if (field == typed_) return;
    const MVSourceComposition* const composition = session_.GetComposition();
    const std::string text = FormatTimecode(time, composition ? composition->format.frameRate : 25);
    if (areTyped_ && text != bar_.GetEditText(field)) bar_.SetControlText(field, text);
    if (!areTyped_ && text != bar_.GetLabelText(field)) bar_.SetButtonText(field, text);
}

void MVTimeFields::Enable(bool enable) {
    for (const Group& group : kGroups) {
        bar_.EnableControl(group.label, enable);
        bar_.EnableControl(group.field, enable);
    }
}

// Shows as many groups as fit. If necessary, the first one is shown without its title.
void MVTimeFields::Layout(platform::Rect bar, double left, double right) {
    const auto getWidth = [&](const Group& group) {
        return std::ceil(bar_.GetControlTextWidth(group.label)) + kGap + GetFieldWidth(group.field);
    };
    // The variant with the button has no titles to measure, so it starts at 0 and takes the same
    // path as a bar too narrow for even one group with its title.
    size_t count = areTyped_ ? std::size(kGroups) : 0;
    double width = 0;
    for (; count > 0; --count) {
        // The sum starts with the gaps between the groups: two for three groups, none for a single
        // one.
        width = std::accumulate(kGroups, kGroups + count, (static_cast<double>(count) - 1) * kGroupGap,
                                [&](double sum, const Group& group) { return sum + getWidth(group); });
        if (width <= right - left) break;
    }
    const bool hasTitles = count > 0;
    if (!hasTitles) width = kTimeWidth;
    // Centres in the whole bar first and then moves the groups between the limits. In a bar from 0
    // to 800, a width of 300 gives x = 250, but left = 300 and right = 700 move it to 300. The
    // inner max keeps the upper limit from falling below left, which std::clamp requires.
    double x = std::floor(std::clamp(bar.x + (bar.w - width) / 2, left, std::max(left, right - width)));
    const double y = bar.y + std::floor((bar.h - kHeight) / 2);
    for (size_t i = 0; i < std::size(kGroups); ++i) {
        const auto& [label, field, title] = kGroups[i];
        // At least the first field is tried, even if count is 0, but it is hidden too if it would
        // reach beyond right.
        const bool shows = i < std::max<size_t>(count, 1) && x + GetFieldWidth(field) <= right;
        bar_.ShowControl(label, shows && hasTitles);
        bar_.ShowControl(field, shows);
        if (!shows) continue;
        if (hasTitles) {
            const double titleWidth = std::ceil(bar_.GetControlTextWidth(label));
            bar_.SetControlRect(label, {x, y, titleWidth, kHeight});
            x += titleWidth + kGap;
        }
        bar_.SetControlRect(field, {x, y, GetFieldWidth(field), kHeight});
        x += GetFieldWidth(field) + kGroupGap;
    }
}

bool MVTimeFields::OnCommand(int id) {
    switch (id) {
        case kAskForTime: session_.requests.Send(editor::AskForTime{}); return true;
        case kPosition:
        case kDuration:
        case kFrameRate:
            if (areTyped_) Type(id);  // the button sends its id when the mouse presses it
            return true;
        case kTyped:
            EndTyping();
            if (onTyped) onTyped();
            return true;
        case kTypingEnded: EndTyping(); return true;
        default: return false;
    }
}

// Editing

void MVTimeFields::Type(int field) {
    MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    // True only for the first change in a field, so before_ keeps the original values however many
    // letters follow. They come from the composition because the field already contains the first
    // change.
    if (std::exchange(typed_, field) != field) {
        composition->KeepObjects();  // after Return, Backspace is still meant for what was typed
        const double frameRate = composition->format.frameRate;
        const int64_t time = field == kDuration ? composition->duration : composition->currentTime;
        before_ = {composition->Serial(), FormatTimecode(time, frameRate), time, frameRate};
    }
    if (field == kFrameRate) {
        TypeFrameRate();
    } else {
        TypeTime(field);
    }
}

// Ignores incomplete times, which become valid with further letters.
void MVTimeFields::TypeTime(int field) {
    const MVSourceComposition& composition = *session_.GetComposition();
    const std::string text = bar_.GetEditText(field);
    int64_t time = before_.time;  // the original time, which may be between two frames
    // The original text skips the parser, so typing it again gives back the exact original time.
    // Errors stay silent here, and CheckTime reports them when typing ends.
    if (text != before_.text && ParseTimeText(text, composition.format.frameRate, time) != MVTimeError::None) return;
    if (field == kPosition) {
        session_.GetPlayback().Stop();
        // A position outside the composition goes to the nearer end: 12 seconds typed in a
        // composition of 10 seconds shows its end.
        return session_.SetCurrentTime(std::clamp<int64_t>(time, 0, composition.duration));
    }
    // Compares with the duration as it is now, not with before_, so going back to the original
    // text after other letters is still applied. With the storyboard, EndTyping makes the change
    // instead.
    if (time <= 0 || time == composition.duration || session_.showsStoryboard) return;
    if (!duration_) duration_ = std::make_unique<MVTypedDuration>(session_);
    duration_->Set(time);
}

void MVTimeFields::TypeFrameRate() {
    constexpr double kRounding = 0.005;  // the field shows two decimals
    const double rate = bar_.GetDecimalValue(kFrameRate);
    const double current = session_.GetComposition()->format.frameRate;
    // A rate such as 30000/1001 appears as 29.97. The difference of about 0.00003 is below
    // kRounding, so the shown text doesn't replace the finer value.
    if (rate < kLeastRate || rate > kHighestRate || std::abs(rate - current) < kRounding) return;
    // One edit serves all letters until EndTyping releases it. Meanwhile only the number in the
    // format changes, and the objects stay where they are.
    if (!frameRate_) frameRate_.emplace(session_, "Изменить параметры композиции");
    frameRate_->ChangeComposition().format.frameRate = GetExactFrameRate(rate).ToDouble();
    frameRate_->Step();
}

void MVTimeFields::EndTyping() {
    // Clearing typed_ first makes a second call harmless, for example when the field loses the
    // focus after Return. It also lets Update at the end refresh this field, and keeps Update from
    // calling back into here.
    const int field = std::exchange(typed_, 0);
    if (!field) return;
    // Looks for the composition by its serial, since another one may be current by now or this one
    // may be gone.
    MVSourceComposition* const edited = session_.GetProject().FindComposition(before_.composition);
    const bool isValid = edited && !IsEscapePressed() &&
                         (field == kFrameRate ? CheckFrameRate() : CheckTime(field, edited->format.frameRate));
    if (edited && frameRate_) {  // moves the objects once, and not for each letter
        const double rate = isValid ? edited->format.frameRate : before_.frameRate;
        // The old rate must be back before the conversion, which starts from it. Typing 30 over 25
        // first applies 3 and then 30, but the objects move once, from 25 to 30. After Escape or a
        // refused rate, the target is the old rate itself.
        edited->format.frameRate = before_.frameRate;
        SetCompositionFrameRate(frameRate_->ChangeProject(), *edited, rate);
    }
    if (edited && !isValid) {
        if (duration_) duration_->Restore();
        // SetCurrentTime acts on the current composition, so the old position is restored only if
        // that is still the edited one.
        if (field == kPosition && edited == session_.GetComposition()) session_.SetCurrentTime(before_.time);
    }
    if (isValid && field == kDuration && session_.showsStoryboard && bar_.GetEditText(field) != before_.text) {
        // Titles, music and the last picture change with the duration of a slide show, so not with each letter.
        int64_t time = 0;
        (void)ParseTimeText(bar_.GetEditText(field), edited->format.frameRate, time);
        ChangeCompositionDuration(session_, before_.composition, time);
    }
    // The edits are released only now, because the steps above still work through them.
    duration_ = nullptr;
    frameRate_.reset();
    Update();
}

bool MVTimeFields::CheckTime(int field, double frameRate) {
    int64_t time = 0;
    const bool isTime = ParseTimeWithMessage(bar_, field, bar_.GetEditText(field), frameRate, time);
    // Position 0 is the start and therefore valid, but a duration must be longer than 0.
    return isTime && (field == kPosition || time > 0);
}

// TypeFrameRate passes over rates outside 1 to 60 without a word, since more digits may follow.
// The user is told here, once typing has ended.
bool MVTimeFields::CheckFrameRate() {
    const double rate = bar_.GetDecimalValue(kFrameRate);
    if (rate < kLeastRate) bar_.ShowBubbleTip(kFrameRate, "Минимальная частота кадров 1");
    if (rate > kHighestRate) bar_.ShowBubbleTip(kFrameRate, "Максимальная частота кадров 60");
    return rate >= kLeastRate && rate <= kHighestRate;
}
