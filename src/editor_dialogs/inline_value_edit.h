// Values that are edited where they stand: a click on one puts a field over it. Return and a click elsewhere commit,
// Escape cancels.
//
//   edit_.Create(*this, kEdit, kCommit, kCancel);                         // in Build
//   edit_.Begin(kTime, GetLabelText(kTime), 100, {0, 10'000});            // the user has clicked kTime
//   if (edit_.CommitTime(frameRate, time_)) ShowTime();                   // command kCommit
//   edit_.Cancel();                                                       // command kCancel
//
// A value changes only with its text: what shows is often rounded.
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
    void Reset();  // before the window's controls go

    void Begin(int textId, const std::string& text, double width,
               const MVValueLimits& limits = {});  // over that control
    void Begin(int valueId, const std::string& text, platform::Rect at, const MVValueLimits& limits = {});
    bool IsEditing() const { return valueId_ != kNone; }

    bool CommitTime(double frameRate, int64_t& milliseconds);  // false: it is none, and the edit goes on with a hint
    void CommitNumber(double& value);                          // what is no number changes nothing
    std::string CommitText();
    void Cancel();

private:
    static constexpr int kNone = -1;
    void End();

    LWindow* window_ = nullptr;
    int fieldId_ = kNone, valueId_ = kNone;
    std::string text_;                       // at the beginning
    platform::Weak<platform::View> before_;  // had the keyboard
    MVValueLimits limits_;
};

// Shows at the control why a text is no time; false then.
bool ParseTimeWithMessage(LWindowControls& window, int id, const std::string& text, double frameRate,
                          int64_t& milliseconds);

std::string FormatMillisecondsText(int64_t milliseconds);  // "0:01:01.001"
