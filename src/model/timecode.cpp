/*
 * Converts between times in milliseconds, frame numbers and timecodes, for display and for typed
 * input. Formatting goes from time to frame to fields to text, and parsing takes the same path
 * backwards. Both directions build the same Numbering from the frame rate, so they agree on which
 * numbers are left out.
 */
#include "model/timecode.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "corelib/text/format.h"
#include "model/time_math.h"

namespace {

// How frames are numbered at a frame rate.
struct Numbering {
    int64_t perSecond;
    int64_t dropped = 0;  // numbers left out in each minute, except in every tenth one

    // At least 1 per second, so that a rate of 0 can't divide by zero. 29.97 gives 30 numbers per
    // second with 2 dropped, 59.94 gives 60 with 4.
    explicit Numbering(double frameRate) : perSecond(std::clamp<int64_t>(RoundToInteger(frameRate), 1, 1'000'000)) {
        const auto isRate = [=](double rate) { return std::abs(frameRate - rate) < 0.001; };  // or 30000/1001 exactly
        if (isRate(29.97) || isRate(59.94)) dropped = RoundToInteger(0.066666 * frameRate);
    }
};

// Reads numbers with the given separators between them. False if a number is missing. Ignores text after the last one.
bool ReadFields(std::string_view text, std::string_view separators, int32_t* fields) {
    for (size_t i = 0; i <= separators.size(); ++i) {
        if (i > 0) {
            if (!text.starts_with(separators[i - 1])) return false;
            text.remove_prefix(1);
        }
        const auto result = std::from_chars(text.data(), text.data() + text.size(), fields[i]);
        if (result.ec == std::errc::invalid_argument) return false;
        // The parser has still passed over the digits, so reading goes on behind them with the
        // largest value.
        if (result.ec == std::errc::result_out_of_range) fields[i] = std::numeric_limits<int32_t>::max();
        text.remove_prefix(static_cast<size_t>(result.ptr - text.data()));
    }
    return true;
}

}  // namespace

std::string MVTimecode::ToText() const { return FormatString("%02d:%02d:%02d.%02d", hours, minutes, seconds, frames); }

MVTimecode FramesToTimecode(int64_t frame, double frameRate) {
    const Numbering numbering(frameRate);
    if (numbering.dropped) {
        const int64_t perDay = RoundToInteger(frameRate * 3600) * 24;
        const int64_t perTenMinutes = RoundToInteger(frameRate * 600);
        // At 29.97 a day has 2589408 frames, so frame -1 wraps to 2589407, shown as 23:59:59.29.
        if (frame < 0) frame += perDay;
        frame %= perDay;
        const int64_t tens = frame / perTenMinutes, rest = frame % perTenMinutes;
        frame += 9 * numbering.dropped * tens;
        // The first minute of each ten keeps its numbers. At 29.97, frame 1799 is still
        // 00:00:59.29, while 1800 becomes 1802, shown as 00:01:00.02.
        if (rest > numbering.dropped) {
            const int64_t perMinute = numbering.perSecond * 60 - numbering.dropped;
            frame += numbering.dropped * ((rest - numbering.dropped) / perMinute);
        }
    }
    const int64_t seconds = frame / numbering.perSecond;
    return {static_cast<int32_t>(seconds / 3600), static_cast<int32_t>(seconds / 60 % 60),
            static_cast<int32_t>(seconds % 60), static_cast<int32_t>(frame % numbering.perSecond)};
}

int64_t TimecodeToFrames(const MVTimecode& timecode, double frameRate) {
    const Numbering numbering(frameRate);
    const int64_t minutes = int64_t{timecode.hours} * 60 + timecode.minutes;
    // Fields may exceed their usual range: 90 seconds at a rate of 25 are simply 2250 frames.
    return (minutes * 60 + timecode.seconds) * numbering.perSecond + timecode.frames -
           numbering.dropped * (minutes - minutes / 10);
}

std::string FormatTimecode(int64_t milliseconds, double frameRate) {
    // Negative times show as zero.
    const double time = static_cast<double>(std::max<int64_t>(milliseconds, 0));
    return FramesToTimecode(FrameAt(time, frameRate), frameRate).ToText();
}

MVTimeError ParseTimeText(std::string_view text, double frameRate, int64_t& milliseconds) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.empty()) return MVTimeError::BadFormat;
    text = text.substr(0, text.find_last_not_of(' ') + 1);
    if (text.find_first_not_of("0123456789:.") != std::string_view::npos) return MVTimeError::BadCharacters;

    constexpr struct {
        std::string_view separators;
        size_t firstField;
    } kForms[] = {{"::.", 0}, {"::", 0}, {":.", 1}, {":", 1}, {".", 2}, {"", 2}};
    // Longer forms must come first: as trailing text is ignored, "::" would accept "1:02:03.04"
    // and lose its frames. "1:30" fits ":" and starts at field 1, so it means minutes and seconds.
    for (const auto& form : kForms) {
        // Fresh zeros for each form, because a failed attempt may have filled some fields.
        int32_t fields[4] = {};
        if (!ReadFields(text, form.separators, fields + form.firstField)) continue;
        const int64_t frame = TimecodeToFrames({fields[0], fields[1], fields[2], fields[3]}, frameRate);
        milliseconds = TimeOfFrame(frame, frameRate);
        return MVTimeError::None;
    }
    return MVTimeError::BadFormat;
}

std::string TimeErrorText(MVTimeError error) {
    switch (error) {
        case MVTimeError::BadFormat: return "Недопустимый формат времени";
        case MVTimeError::BadCharacters: return "Найдены недопустимые символы";
        case MVTimeError::None: break;
    }
    return {};
}
