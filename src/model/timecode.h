// Time codes for the user: hours, minutes, seconds and frames, "00:01:00.02".
//
// At 29.97 and 59.94 frames a second some numbers are left out at the start of most minutes, so that the text keeps
// up with the clock.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct MVTimecode {
    int32_t hours = 0, minutes = 0, seconds = 0, frames = 0;

    std::string ToText() const;
    bool operator==(const MVTimecode&) const = default;
};

MVTimecode FramesToTimecode(int64_t frame, double frameRate);
int64_t TimecodeToFrames(const MVTimecode& timecode, double frameRate);

std::string FormatTimecode(int64_t milliseconds, double frameRate);  // of the nearest frame; 0 for negative times

// Accepts shortened forms: "2:03" is 2 minutes and 3 seconds, "1.12" a second and 12 frames, "5" five seconds. The
// time is changed only when the text is valid.
enum class MVTimeError { None, BadFormat, BadCharacters };
MVTimeError ParseTimeText(std::string_view text, double frameRate, int64_t& milliseconds);
std::string TimeErrorText(MVTimeError error);  // for a bubble tip at the field
