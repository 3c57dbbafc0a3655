#include "editor/slides/slide_squeezed_keys.h"

#include <algorithm>
#include <cmath>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_ways.h"

namespace {

// Each of their keys notes its time from the start of the object, with a mark of the time that it has now: the user may
// move it in the timeline.
std::vector<MVAnimationBase*> ListOthers(MVObject& object) {
    if (IsPlayed(object)) return {};  // they stay with the pictures of their clip
    std::vector<MVAnimationBase*> others = CollectParameters(object);
    std::erase_if(others, [&](MVAnimationBase* each) {
        const bool isLook = std::ranges::count(kSlideLooks, each->Id(), &MVSlideLook::id) > 0;
        return isLook || each == &object.GetVolume() || each->KeyList().size() < 2;
    });
    return others;
}

double GetTime(const MVObject& object, const MVKey& key) { return key.time - static_cast<double>(object.inPoint); }

bool WasMoved(const MVKey& key) { return (GetNote(key.flags) & kPhotoMark) != 0; }

double GetNotedTime(const MVObject& object, const MVKey& key) {
    const uint32_t note = GetNote(key.flags);
    return note ? note & ~kPhotoMark : GetTime(object, key);
}

void NoteTime(MVKey& key, double time, uint32_t mark) {
    SetNote(key.flags, time >= 0 && time < ~kPhotoMark ? static_cast<uint32_t>(std::llround(time)) | mark : 0);
}

}  // namespace

void KeepKeyTimes(MVObject& object) {
    for (MVAnimationBase* const parameter : ListOthers(object)) {
        for (MVKey& key : parameter->KeyList()) {
            const double time = GetTime(object, key);
            if ((GetNote(key.flags) & kPhotoMark) != GetMarkOfTime(time)) NoteTime(key, time, 0);
        }
    }
}

void ReturnKeyTimes(MVObject& object, double lengthBefore) {
    constexpr double kBesideEnd = 100;  // in milliseconds
    const auto length = static_cast<double>(object.duration);
    for (MVAnimationBase* const parameter : ListOthers(object)) {
        const MVKeyList keys = parameter->KeyList();
        const std::vector<double> now = parameter->CopyKeyTimes();
        std::vector<double> own;
        for (const MVKey& key : keys) own.push_back(GetNotedTime(object, key));
        // If there was time for them, one of several slides on which they lie was made shorter.
        const bool returns = std::ranges::any_of(keys, WasMoved) && std::ranges::is_sorted(own) &&
                             own.back() > lengthBefore - kBesideEnd && own.back() <= length;
        const bool areCloser = own.back() > length && now.back() - now[0] < own.back() - own[0] - 1;
        // What changes until the end does so on a longer slide, too, unless it has only got there now.
        const bool reachesEnd = length < lengthBefore && own.back() < lengthBefore - kBesideEnd &&
                                GetTime(object, keys[keys.size() - 1]) > length - kBesideEnd;
        for (size_t i = 0; i < keys.size(); ++i) {
            if (returns) keys[i].time = own[i] + static_cast<double>(object.inPoint);
            const uint32_t mark = GetMarkOfTime(GetTime(object, keys[i]));
            !returns && (areCloser || reachesEnd) ? NoteTime(keys[i], own[i], mark) : SetNote(keys[i].flags, 0);
        }
        if (returns) StretchHandles(*parameter, now);
    }
}
