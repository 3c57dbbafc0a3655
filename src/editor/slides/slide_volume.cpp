#include "editor/slides/slide_volume.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "editor/slides/slide_flags.h"
#include "model/time_math.h"

namespace {

using Keys = MVSongVolume::Keys;

constexpr double kAtEnd = 1000;  // in milliseconds; the longest silence after a fade

// The closing fade of a shorter show passes keys of the volume. They lie on it then, and note how loud the sound is
// there without it, in thousandths of a decibel above this.
constexpr double kLeastLoudness = -1000;

void NoteLoudness(MVKey& key, double loudness) {
    SetNote(key.flags, RoundToInteger((loudness - kLeastLoudness) * 1000));
}

// Takes the keys that a fade has passed out of `keys`, unless the user has moved them off it since.
Keys TakePassedKeys(Keys& keys) {
    const auto isPassed = [](const MVKey& key) { return GetNote(key.flags) != 0 && !(key.flags & kBeginsClosingFade); };
    Keys passed, others;
    std::ranges::copy_if(keys, std::back_inserter(passed), isPassed);
    std::ranges::remove_copy_if(keys, std::back_inserter(others), isPassed);
    MVKeyedValue<double> fade;
    fade.ReplaceKeys(others);
    const auto isOffFade = [&](const auto& key) { return std::abs(fade.GetValueAtTime(key.time) - key.value) > 0.01; };
    if (others.empty() || std::ranges::any_of(passed, isOffFade)) return {};
    for (auto& key : passed) {
        key.value = GetNote(key.flags) / 1000.0 + kLeastLoudness;
        SetNote(key.flags, 0);
    }
    keys = std::move(others);
    return passed;
}

// Where the music begins to fade out, or the end
Keys::iterator FindFade(Keys& keys) {
    if (keys.empty() || keys.back().value > kSilentMusic) return keys.end();  // it may only be lower under words
    auto fade = keys.end() - 1;
    while (fade != keys.begin() && !(fade->flags & kBeginsClosingFade) &&
           (fade[-1].value > fade->value || fade[-1].flags & kBeginsClosingFade))
        --fade;
    return fade == keys.end() - 1 ? keys.end() : fade;
}

// Keeps the fade with which the sound is heard last, at `end`, a time of its keys.
void DropOldFade(MVKeyedValue<double>& volume, double end) {
    const MVSongVolume whole(volume);
    const auto silent = std::ranges::find_if(whole.loudness, [=](const auto& key) {  // the end of that fade
        return key.time > end - kAtEnd && key.value <= kSilentMusic;
    });
    if (silent == whole.loudness.end() || silent->time > end + kAtEnd) return;
    const auto behind = silent + 1;
    MVKeyedValue<double> heard;
    heard.ReplaceKeys({whole.loudness.begin(), behind});
    MVSongVolume kept(heard);
    if (kept.fade.empty()) return;
    const auto loud =
        std::find_if(behind, whole.loudness.end(), [](const auto& key) { return key.value > kSilentMusic; });
    if (loud != behind && loud != whole.loudness.end()) return;  // it is silent for a film that is hidden there
    kept.loudness.insert(kept.loudness.end(), loud, whole.loudness.end());
    kept.Set(volume);
}

}  // namespace

MVSongVolume::MVSongVolume(const MVKeyedValue<double>& volume) {
    Keys keys(volume.Keys().begin(), volume.Keys().end()), passed = TakePassedKeys(keys);
    const auto start = FindFade(keys);
    if (start == keys.end()) {
        loudness.assign(volume.Keys().begin(), volume.Keys().end());
        return;
    }
    fade.assign(start, keys.end());
    const uint32_t lost = GetNote(fade[0].flags);  // of its length, where the music had just faded in
    SetNote(fade[0].flags, 0);
    loudness.assign(keys.begin(), start);
    if (passed.empty()) passed.push_back(fade[0]);
    passed.back().flags &= ~uint64_t{kBeginsClosingFade};
    loudness.insert(loudness.end(), passed.begin(), passed.end());
    fade[0].time -= lost;
}

void MVSongVolume::Set(MVKeyedValue<double>& volume) {
    if (fade.empty()) return volume.ReplaceKeys(loudness);
    const auto last = loudness.end() - 1;
    auto loud = loudness.begin();  // when it has faded in, as it still does in a short show
    while (loud + 1 < last && loud[1].value > loud->value) ++loud;
    const bool fadesIn = loud != loudness.begin() && loud->time < fade.back().time;
    if (fadesIn && fade[0].time < loud->time) {
        SetNote(fade[0].flags, RoundToInteger(loud->time - fade[0].time));
        fade[0].time = loud->time;
    }
    MVKeyedValue<double> whole;
    whole.ReplaceKeys(loudness);
    const double start = fade[0].time;
    fade[0].value = whole.GetValueAtTime(start);
    fade[0].flags |= kBeginsClosingFade;
    // Music that gets louder until then, as somebody has spoken, doesn't take longer for that in a longer show.
    const bool isLoudThen = last != loudness.begin() && last[-1].value != last->value;
    const auto passed = std::find_if(fadesIn ? loud + 1 : loudness.begin(), isLoudThen ? loudness.end() : last,
                                     [=](const MVKey& key) { return key.time > start - 0.5; });
    Keys keys(loudness.begin(), passed);
    keys.insert(keys.end(), fade.begin(), fade.end());
    volume.ReplaceKeys(std::move(keys));
    if (passed == loudness.end()) return;
    if (passed == last && (start >= passed->time || fade[0].value == passed->value)) return;
    for (auto key = passed; key != loudness.end(); ++key) {
        const bool isOfFade = volume.FindKeyAtTime(key->time);  // which keeps its own key
        NoteLoudness(
            isOfFade ? volume.InsertKey(volume.GetValueAtTime(key->time), key->time) : volume.AddKeyOnCurve(key->time),
            key->value);
    }
}

void KeepFadeOut(const MVSourceComposition& composition, MVObject& sound, const MVTimeSpan& before, double showBefore) {
    const MVTimeSpan now = GetTimeSpan(sound);
    const auto rest = static_cast<double>(sound.GetFullDuration() - sound.inPoint);  // then a clip shows its last frame
    if (before.start >= showBefore)
        showBefore = before.end;  // it waited there, and still ends as when it was heard last
    const double heard = std::min({before.end - before.start, showBefore - before.start, rest}),
                 heardNow =
                     std::min({now.end - now.start, static_cast<double>(composition.duration) - now.start, rest});
    if (heard == heardNow || heardNow <= 0) return;
    MVSongVolume volume(sound.GetVolume());
    if (volume.fade.empty()) return;
    const double last = volume.fade.back().time - static_cast<double>(sound.inPoint);
    if (last < heard - kAtEnd) return;  // somebody speaks then
    // Where the show got shorter in the timeline, a fade may lie behind the end. No silence may follow that.
    const bool wasCutOff = last > heard + kAtEnd;
    if (wasCutOff && last >= heardNow) return;
    for (MVKey& key : volume.fade) key.time += heardNow - (wasCutOff ? last : heard);
    volume.Set(sound.GetVolume());
}

void DropOldFades(const MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        const double end = std::min(GetTimeSpan(object).end, static_cast<double>(composition.duration));
        if (IsSound(object)) DropOldFade(object.GetVolume(), end - static_cast<double>(object.origin));
    }
}

void PassFadeOut(MVObject& song, MVObject& next, double end) {
    MVSongVolume volume(song.GetVolume()), nextVolume(next.GetVolume());
    if (volume.fade.empty() || !nextVolume.fade.empty()) return;
    nextVolume.fade = volume.fade;
    // If the next one only begins while the music fades out, both do.
    if (GetTimeSpan(next).start < end - (volume.fade.back().time - volume.fade[0].time)) volume.fade.clear();
    volume.Set(song.GetVolume());
    const double way = end - static_cast<double>(next.origin) - nextVolume.fade.back().time;
    for (MVKey& key : nextVolume.fade) key.time += way;
    if (nextVolume.loudness.empty()) {
        nextVolume.loudness = {nextVolume.fade[0]};
        nextVolume.loudness[0].value = next.GetVolume().constant;
    }
    nextVolume.Set(next.GetVolume());
}
