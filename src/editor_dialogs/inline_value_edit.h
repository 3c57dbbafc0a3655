// Edits values in place: a click on a text opens an input field above it. Return, or a click elsewhere, accepts the
// value; Escape cancels.
//
//   edit_.Create(*this, kEdit, kCommit, kCancel);                         // in Build
//   edit_.Begin(kTime, GetLabelText(kTime), 100, {0, 10'000});            // the user has clicked kTime
//   if (edit_.CommitTime(frameRate, time_)) ShowTime();                   // command kCommit
//   edit_.Cancel();                                                       // command kCancel
//
// If the text doesn't change, the value stays exactly as it was, since the text is often rounded.
#pragma once

#include <cstdint>
#include <limits>
#include <string>

#include "gui/windows/window.h"

struct MVValueLimits {
    double minimum = std::numeric_limits<double>::lowest(), maximum = std::numeric_limits<double>::max();
};

class MVInlineValueEdit {
public:
    void Create(LWindow& window, int fieldId, int commitCommand, int cancelCommand);
    void Reset();  // call it before the window's controls are destroyed

    void Begin(int textId, const std::string& text, double width,
               const MVValueLimits& limits = {});  // opens the field above that control
    void Begin(int valueId, const std::string& text, platform::Rect at, const MVValueLimits& limits = {});
    bool IsEditing() const { return valueId_ != kNone; }

    // False if the text is invalid; a hint is shown and editing continues.
    bool CommitTime(double frameRate, int64_t& milliseconds);
    void CommitNumber(double& value);  // ignores texts that aren't numbers; "50%" is 50
    std::string CommitText();
    void Cancel();

private:
    static constexpr int kNone = -1;
    void End();

    LWindow* window_ = nullptr;
    int fieldId_ = kNone, valueId_ = kNone;
    std::string text_;                       // the initial text
    platform::Weak<platform::View> before_;  // the view that had the keyboard focus
    MVValueLimits limits_;
};

// Parses a time. If it is invalid, shows the reason beside the control and returns false.
bool ParseTimeWithMessage(LWindowControls& window, int id, const std::string& text, double frameRate,
                          int64_t& milliseconds);

std::string FormatMillisecondsText(int64_t milliseconds);  // for example "0:01:01.001"
