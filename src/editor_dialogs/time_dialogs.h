// Dialogs that ask for a time as a timecode. A time that the user doesn't change is returned exactly, even if it isn't
// on a frame.
//
//   const auto length = RunTimecodeDialog(this, {.title = "Редактировать длительность объекта",
//                                                .helpTopic = "object_duration",
//                                                .frameRate = composition.format.frameRate}, object.duration);
//   if (length && *length != object.duration) ...
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class LWindow;
class MVSourceComposition;

inline constexpr int64_t kLongestDuration = 3 * 3'600'000;  // the longest time that can be typed, in milliseconds
inline constexpr char kNoDuration[] = "Длительность должна быть больше нуля";

struct LTimecodeDialog {
    std::string title, helpTopic;
    int64_t minimum = 0;  // OK refuses shorter times; 1 for durations, which can't be 0
    int64_t maximum = kLongestDuration;
    double frameRate = 30;
};
std::optional<int64_t> RunTimecodeDialog(LWindow* owner, const LTimecodeDialog& dialog, int64_t milliseconds);

// The composition's new duration, which can be fitted to its objects. It is read before the dialog opens.
std::optional<int64_t> EditCompositionDuration(LWindow* owner, const MVSourceComposition& composition);
