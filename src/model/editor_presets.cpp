/*
 * Keeps a short list of ratios, each in lowest terms and in a numbered setting of its own. Load
 * rebuilds the list from the settings, and Add puts a ratio first and writes the whole list back
 * at once. Ratios count as equal by proportion, so 1920:1080 replaces a stored 16:9.
 */
#include "model/editor_presets.h"

#include <algorithm>
#include <numeric>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

namespace {

constexpr char kSection[] = "RecentAspectRatiosList";
constexpr size_t kMostRatios = 5;

std::string SettingName(size_t index) { return FormatString("AspectRatio%d", index); }

bool IsValid(LAspectRatio ratio) { return ratio.width > 0 && ratio.height > 0; }

}  // namespace

bool IsSameRatio(LAspectRatio a, LAspectRatio b) {
    // Cross products avoid the rounding of a division, and 64 bits hold them for large sides.
    return IsValid(a) && IsValid(b) && int64_t{a.width} * b.height == int64_t{b.width} * a.height;
}

void RecentAspectRatioList::Load() {
    ratios_.clear();
    while (ratios_.size() < kMostRatios) {
        const std::string text = ReadSetting(kSection, SettingName(ratios_.size()));
        std::string_view rest = text;
        const auto width = static_cast<int>(ParseInt64(TakeUntil(rest, ":")));
        // Skips the colon. The limit is needed as substr throws if the start lies behind the end
        // of an empty rest.
        const auto height = static_cast<int>(ParseInt64(rest.substr(std::min<size_t>(1, rest.size()))));
        // The first entry without two positive numbers ends the list, so entries behind a gap
        // aren't read.
        if (!IsValid({width, height})) return;
        ratios_.push_back({width, height});
    }
}

void RecentAspectRatioList::Add(LAspectRatio ratio) {
    if (!IsValid(ratio)) return;
    const auto same = std::ranges::find_if(ratios_, [&](LAspectRatio other) { return IsSameRatio(ratio, other); });
    // In an empty list begin() is also end(), which would look like a match in first place.
    if (same == ratios_.begin() && !ratios_.empty()) return;
    if (same != ratios_.end()) ratios_.erase(same);
    const int divisor = std::gcd(ratio.width, ratio.height);
    ratios_.insert(ratios_.begin(), {ratio.width / divisor, ratio.height / divisor});
    ratios_.resize(std::min(ratios_.size(), kMostRatios));
    Save();
}

void RecentAspectRatioList::Save() const {
    for (size_t i = 0; i < ratios_.size(); ++i) {
        WriteSetting(kSection, SettingName(i), FormatString("%i:%i", ratios_[i].width, ratios_[i].height));
    }
}
