/*
 * Finds where songs get quieter for words, films or photos, and lowers music there again once
 * these have moved, been divided or been copied. The constructor does the analysis: it lists what
 * is heard, then takes the dips out of the volume of each song and keeps both apart. Follow places
 * the dips anew, resets the songs to the volume without dips and lowers them again; LowerForCopies
 * does the latter for pasted words. So an instance has to be made before the objects change, as it
 * compares with the times of then. Dips have times of the composition, volumes those of their
 * song, and `origin` leads from one to the other.
 */
#include "editor/slides/slide_lowered_music.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <span>

namespace {

using Keys = MVSongVolume::Keys;
using Lower = MVLowerKeys;

// Values that differ by less count as one level: -20 and -20.005 neither begin nor end a dip.
constexpr double kSameLoudness = 0.01;  // in decibels
// Compared strictly: a distance of exactly 2000 is too far already, on which FindUnder relies if
// it finds nothing.
constexpr double kBeside = 2000;        // in milliseconds, between the first or last word and a key

// Louder keys have higher values, and the tolerance keeps rounding from counting as a step.
bool IsLower(const MVAnimationKey<double>& key, const MVAnimationKey<double>& other) {
    return key.value < other.value - kSameLoudness;
}

// Where the music gets louder again, though it stays somewhat quieter than at the first key. The number of keys if it
// stays low.
size_t FindQuieterEnd(const Keys& keys, size_t first) {
    // Measured from the lowest key so far, not from the first one: in -10, -20, -20, -14, the last
    // key is 6 above -20 and ends the dip. With -18 there, it would go on to the end.
    constexpr double kLouder = 3;  // in decibels
    // There has to be a key behind `first`; the loop in FindLower sees to that.
    double lowest = keys[first + 1].value;
    for (size_t i = first + 2; i < keys.size(); ++i) {
        lowest = std::min(lowest, keys[i].value);
        if (keys[i].value > lowest + kLouder) return i;
    }
    return keys.size();
}

// The next keys between which the music is lower
std::optional<Lower> FindLower(const Keys& keys, size_t from) {
    const size_t count = keys.size();
    size_t start = 0;  // behind the fade with which the music begins
    while (start + 1 < count && keys[start].value <= kSilentMusic) ++start;
    // Only a search from the first key can find a dip with which the song begins. TakeDips goes on
    // from later keys, so each pass tries this once.
    if (from == 0 && start + 1 < count) {
        size_t last = start + 1;
        while (last < count && std::abs(keys[last].value - keys[start].value) < kSameLoudness) ++last;
        // Two keys at one level and then a rise are needed. For -20, -20, -10, -10, `last` stops
        // at the first -10, and the range is {0, 3}, as its end lies one behind the last key.
        if (last > start + 1 && last < count && IsLower(keys[start], keys[last])) {
            while (last + 1 < count && IsLower(keys[last], keys[last + 1])) ++last;
            return Lower{start, last + 1, true};
        }
    }
    for (size_t first = from; first + 1 < count; ++first) {
        if (!IsLower(keys[first + 1], keys[first])) continue;
        // The dip lasts until a key is about as loud as the first: -10, -20, -20, -10 gives {0,
        // 4}, with both loud keys.
        size_t last = first + 2;
        while (last < count && IsLower(keys[last], keys[first])) ++last;
        // A partial rise only counts if the old loudness never comes back.
        if (last == count) last = FindQuieterEnd(keys, first);
        return last < count ? Lower{first, last + 1} : Lower{first, count, false, true};
    }
    return {};
}

// Removes keys that change nothing.
void RemoveIdle(MVKeyedValue<double>& volume, const std::set<MVKeyId>& ids) {
    // One at a time, since each key taken out changes the curve by which its neighbours are
    // judged.
    for (const MVKeyId id : ids) {
        if (!volume.FindKey(id)) continue;  // taken out since then
        const MVAnimationKey<double> key = *volume.FindKey(id);
        MVKeyedValue<double> without = volume;
        without.RemoveKey(*without.FindKey(id));
        if (std::abs(without.GetValueAtTime(key.time) - key.value) < kSameLoudness) volume = std::move(without);
    }
}

// Where the music isn't louder before or after, it gets so as fast as on the other side. If it only stays low as it
// will fade out soon, it is low until the last word. All times are those of the composition.
void CloseDip(Keys& dip, const Lower& lower, double firstWord, double lastWord) {
    // The rise at the end is mirrored to the front. With the low key at 0, the first word at 500
    // and a rise from 8000 to 9000, the loud key comes at -1000. Behind a fade-in, the low key
    // moves to 500 and the loud one to -500.
    if (lower.fromStart) {
        MVAnimationKey<double> loud = dip.back();
        if (lower.first > 0) dip[0].time = firstWord;  // it fades in
        dip[0].time = std::min(dip[0].time, firstWord);
        loud.time = dip[0].time - (dip.back().time - dip.rbegin()[1].time);
        dip.insert(dip.begin(), loud);
    } else if (lower.untilEnd && (IsLower(dip.back(), dip[0]) || dip.back().time > lastWord + kBeside)) {
        // The fall is mirrored to the end: loud at 1000, low at 2000 and the last word until 9000
        // give a low key at 9000 and a loud one at 10000. Both are copies, as the keys from the
        // new low one on are erased first to keep the times in order.
        MVAnimationKey<double> loud = dip[0], low = dip[1];
        low.time = std::max(lastWord, low.time);
        loud.time = low.time + (dip[1].time - dip[0].time);
        std::erase_if(dip, [&](const MVKey& key) { return key.time >= low.time; });
        dip.insert(dip.end(), {low, loud});
    }
    dip.back().value = std::max(dip.back().value, dip[0].value);  // what is quieter behind it isn't so elsewhere
    // Lowerings that have met may leave a step on the way, where the music is nearly as loud as beside them.
    const double lowest = std::ranges::min(dip, {}, &MVAnimationKey<double>::value).value,
                 middle = (lowest + dip[0].value) / 2;
    // The outer key moves to the step before that is erased. With -10 at 0, -12 at 1000 and -30 at
    // 2000, the middle is -20, so -12 goes and -10 comes at 1000. At least three keys stay, enough
    // for a way down and one up.
    for (; dip.size() > 3 && dip[1].value > middle; dip.erase(dip.begin() + 1)) dip[0].time = dip[1].time;
    for (; dip.size() > 3 && dip.rbegin()[1].value > middle; dip.erase(dip.end() - 2))
        dip.back().time = dip.rbegin()[1].time;
    constexpr double kLongestWay = 10'000;  // in milliseconds; what takes longer has other reasons, too
    // Only the outer keys move, so the music is low as long as before: a fall of 15000 now begins
    // 10000 before its low key.
    dip[0].time = std::max(dip[0].time, dip[1].time - kLongestWay);
    dip.back().time = std::min(dip.back().time, dip.rbegin()[1].time + kLongestWay);
}

// Lets the volume be as loud between the lower keys as beside them. Keys that may no longer be needed are added to
// `ends`. The one with which the music fades out stays.
void TakeOut(const Lower& lower, std::span<const MVAnimationKey<double>> own, const MVKey* fade,
             MVKeyedValue<double>& volume, std::set<MVKeyId>& ends) {
    // A dip from the start has its loud side behind it, any other one in front.
    const double loud = (lower.fromStart ? own.back() : own.front()).value, behind = own.back().value;
    const bool staysQuieter = !lower.untilEnd && behind < loud - kSameLoudness;  // behind them, and now from the start
    // The first, the last and the fading key are told by their addresses. So `own` has to be a
    // view of the same array into which `fade` points, not a copy.
    for (const MVAnimationKey<double>& each : own) {
        // It is still there, even if the dip before shares it: the last key of a dip is only
        // removed where that lasts until the end.
        MVAnimationKey<double>& key = *volume.FindKey(each.id);
        const bool endsFadeIn = lower.fromStart && lower.first > 0 && &each == &own.front();
        if (staysQuieter && &each == &own[1]) {
            // From -10, -20, -20, -14, this leaves -10, -14, -14: the step down stays where it
            // was, and only what was lower still is gone.
            key.value = behind;
        } else if ((&each == fade && !staysQuieter) || endsFadeIn) {
            // Raised, not removed: without the key that ends the fade-in, the fade would last
            // until a later key.
            key.value = std::max(key.value, loud);
        } else if (key.value < loud - kSameLoudness && (&each != &own.back() || lower.untilEnd)) {
            volume.RemoveKey(key);
        } else {
            // Whether it is idle shows only when all dips are out, as the next one may begin with
            // it. RemoveIdle decides then.
            ends.insert(key.id);
        }
    }
}

// `dip` has times of the composition, and is from a song that is quieter by `louder`.
void LowerMusic(MVObject& song, Keys dip, double louder) {
    const MVTimeSpan span{dip.front().time, dip.back().time};
    const auto origin = static_cast<double>(song.origin);
    MVSongVolume volume(song.GetVolume());
    MVKeyedValue<double> before(song.GetVolume().constant), lower;
    before.ReplaceKeys(volume.loudness);
    // Follow drops the last loud key of a dip that is to last until the end, so there is no way
    // up.
    const bool staysLow = IsLower(dip.back(), dip[0]);
    // At its edges, the dip gets the value the music has there, less what getValue adds again. So
    // the way begins at the present volume, without a jump.
    dip[0].value = before.GetValueAtTime(span.start - origin) - louder;
    if (!staysLow) dip.back().value = before.GetValueAtTime(span.end - origin) - louder;
    lower.ReplaceKeys(dip);
    // It reads `before`, which stays unchanged while keys are set below. With the minimum, dips
    // that overlap don't add up: music at -25 stays there if another dip asks for -20.
    const auto getValue = [&](double time) {
        const double value = before.GetValueAtTime(time);
        const bool isLower = time + origin > span.start && (time + origin < span.end || staysLow);
        return isLower ? std::min(value, lower.GetValueAtTime(time + origin) + louder) : value;
    };
    for (MVAnimationKey<double>& key : volume.loudness) key.value = getValue(key.time);
    for (MVAnimationKey<double> key : dip) {
        key.time -= origin;
        key.value = getValue(key.time);
        // The keys are in order of time, and inserting at `next` keeps them so. One less than half
        // a millisecond away already has the lowered value and serves as this key.
        const auto next = std::ranges::lower_bound(volume.loudness, key.time - 0.5, {}, &MVKey::time);
        const bool isThere = next != volume.loudness.end() && next->time < key.time + 0.5;
        if (!isThere) volume.loudness.insert(next, key);
    }
    volume.Set(song.GetVolume());
}

}  // namespace

// Keeps the times of this moment, with which later ones are compared. The address of the transform
// is there to look up the object in MVDividedObjects.
MVLoweredMusic::Heard::Heard(const MVObject& object)
    : serial(object.Serial()),
      transform(&object.GetTransform()),
      origin(static_cast<double>(object.origin)),
      span(GetTimeSpan(object)) {}

// A divided object is found by its transform and yields all its parts, any other one by its
// serial. The list is empty if it is gone, so check before taking the first.
std::vector<MVObject*> MVLoweredMusic::Heard::FindIn(const MVSourceComposition& composition,
                                                     const MVDividedObjects& divided) const {
    const auto moved = divided.find(transform);
    if (moved != divided.end()) return moved->second;
    MVObject* const object = composition.FindObject(serial);
    return object ? std::vector{object} : std::vector<MVObject*>();
}

std::vector<MVTimeSpan> MVLoweredMusic::Heard::FindTimesIn(const MVSourceComposition& composition,
                                                           const MVDividedObjects& divided,
                                                           const MVSlideArrangement& show) const {
    std::vector<MVTimeSpan> times;
    for (const MVObject* const part : FindIn(composition, divided)) times.push_back(GetTimeSpan(*part));
    // A drawn page may come several times in the row, and each place gives a span of its own. It
    // ends where the next page starts.
    for (size_t i = 0; i < show.row.size(); ++i) {
        if (show.row[i].source == drawnPage && !show.row[i].isSilent)
            times.push_back({show.GetStart(i), show.GetStart(i + 1)});
    }
    // Not in order of time, as parts come before pages; PlaceUnder sorts them itself.
    return times;
}

// What goes on over several words does so while they follow each other as closely as before.
std::vector<MVLoweredMusic::Keys> MVLoweredMusic::Dip::PlaceUnder(std::vector<Placed> all) const {
    // `all` mustn't be empty unless the dip is on a photo, as its first span is used below.
    // Callers skip dips without spans.
    const auto getStart = [](const Placed& placed) { return placed.span.start; };
    const auto getEnd = [](const Placed& placed) { return placed.span.end; };
    std::ranges::sort(all, {}, getStart);
    const auto shift = [](Keys some, double way) {
        for (MVKey& key : some) key.time += way;
        return some;
    };
    // The anchor of all shifts: the keys keep their distance to the start of what was heard first.
    const MVTimeSpan first = under.front().span;
    const auto isSame = [&](const Heard& heard, const Placed& placed) {
        const MVTimeSpan& span = placed.span;
        return std::abs(span.start - heard.span.start - (getStart(all[0]) - first.start)) < 1 &&
               std::abs(span.GetLength() - heard.span.GetLength()) < 1;
    };
    // Each place of a photo gets a whole dip, even if two of them follow each other.
    if (isOnPhoto) {
        std::vector<Keys> each;
        for (const Placed& placed : all) each.push_back(shift(keys, placed.span.start - first.start));
        return each;
    }
    // If all have moved together, the dip keeps its keys in the middle, too. Otherwise, only the
    // first two and the last two are used.
    if (std::ranges::equal(under, all, isSame)) return {shift(keys, getStart(all[0]) - first.start)};
    const size_t count = keys.size();
    // Words stay under one dip if the pause is no longer than the longest before, or than the fall
    // and the rise take together. With 1000 for each of these and pauses of up to 3000 before,
    // words 3000 apart are joined.
    double end = first.end, longestPause = keys[1].time - keys[0].time + keys[count - 1].time - keys[count - 2].time;
    for (const Heard& heard : under) {
        longestPause = std::max(longestPause, heard.span.start - end);
        end = std::max(end, heard.span.end);
    }
    const double early = std::max(end - keys[count - 2].time, 0.0);  // the music rises before the last word ends
    std::vector<Keys> placed;
    for (auto from = all.begin(); from != all.end();) {
        double groupEnd = from->span.end;
        auto to = from + 1;
        for (; to != all.end() && to->span.start < groupEnd + longestPause + 1; ++to)
            groupEnd = std::max(groupEnd, to->span.end);
        Keys dip = shift({keys.begin(), keys.begin() + 2}, from->span.start - first.start);
        const bool endsAsBefore = std::ranges::max_element(from, to, {}, getEnd)->heard->span.end == end;
        // Say the last word ended at 9000 and the rise began at 8800, so `early` is 200. If a
        // group now ends at 5000 with that word, the shift is -4000 and the rise begins at 4800.
        // With another word, it is -3800, and the rise waits until 5000.
        const double rises = groupEnd - end + (endsAsBefore ? 0 : early);
        // In a short group, the rise can't begin before the fall has ended; both low keys then
        // have the same time.
        const Keys rise = shift({keys.end() - 2, keys.end()}, std::max(rises, dip[1].time - keys[count - 2].time));
        dip.insert(dip.end(), rise.begin(), rise.end());
        placed.push_back(std::move(dip));
        from = to;
    }
    return placed;
}

// Songs come last, as FindDips looks up its reasons in the words, films and photos listed before.
MVLoweredMusic::MVLoweredMusic(const MVSourceComposition& composition, const MVSlideArrangement& show,
                               const std::vector<MVMusic>& all)
    : end_(show.end) {
    std::vector<Heard> words, films, both;
    for (const MVMusic& music : all) {
        if (!music.isWords) continue;
        for (const MVObject* const sound : music.sounds) words.emplace_back(*sound);
    }
    for (const MVObject& object : composition.Objects()) {
        const bool isScene = object.Type() == MVNodeType::CompositionObject;
        if (object.Type() == MVNodeType::VideoObject || (isScene && object.HasSound())) films.emplace_back(object);
    }
    std::ranges::copy(words, std::back_inserter(both));
    std::ranges::copy(films, std::back_inserter(both));
    const auto getStart = [](const Heard& heard) { return heard.span.start; };
    for (std::vector<Heard>* const each : {&words, &films, &both}) std::ranges::stable_sort(*each, {}, getStart);
    // The order matters: FindReasons prefers the earlier lists, and FindReasonsLeft uses the third
    // one.
    reasons_ = {words, films, both};
    for (size_t i = 0; i < show.pages.size(); ++i) {
        const MVObject* const photo = composition.FindObject(show.pages[i].photo);
        photo ? photos_.emplace_back(*photo) : photos_.emplace_back(show.pages[i], i);
    }
    for (const MVMusic& music : all) {
        if (music.isWords) continue;
        for (const MVObject* const sound : music.sounds) FindDips(*sound);
    }
    if (show.lowerForPasted.empty() || songs_.empty()) return;
    // These keys are relative to the level of a song, so that of the first song is added. They
    // come behind all calls of FindDips, which takes the last dip in the list for one of its own
    // song.
    Dip pasted{0, show.lowerForPasted, {}};
    for (auto& key : pasted.keys) key.value += songs_[0].level;
    const MVTimeSpan span{pasted.keys.front().time, pasted.keys.back().time};
    std::ranges::copy_if(both, std::back_inserter(pasted.under),
                         [&](const Heard& heard) { return IsMostlyWithin(heard.span, span); });
    if (!pasted.under.empty()) dips_.push_back(std::move(pasted));
}

// Returns what is mostly heard while the music is low, but only if it begins and ends close to the
// low keys. Otherwise the list is empty, and the dip has another reason.
std::vector<MVLoweredMusic::Heard> MVLoweredMusic::FindUnder(const std::vector<Heard>& all, const Lower& lower,
                                                             const MVTimeSpan& song, const Keys& keys) {
    const double start = lower.fromStart ? song.start : keys[1].time;
    const double end = lower.untilEnd ? keys.back().time : keys.rbegin()[1].time;
    constexpr double kSameEnd = 100;  // in milliseconds
    const auto endsThen = [=](const Heard& heard) { return std::abs(heard.span.end - end) < kSameEnd; };
    // The next sentence may already be heard then, and isn't the reason.
    const bool hasOwnEnd = !lower.untilEnd && std::ranges::any_of(all, endsThen);
    std::vector<Heard> under;
    double lastEnd = 0;
    for (const Heard& heard : all) {
        if (hasOwnEnd && heard.span.end > end + kSameEnd) continue;
        const bool isCutOff = lower.fromStart || lower.untilEnd;  // with the song
        // Where the song cuts off the dip, only what is heard along with the song counts. Of a
        // film from 0 to 20000 under a song that starts at 12000, that is 8000, and 4000 of these
        // in the dip are enough.
        const double time = isCutOff ? GetSharedTime(heard.span, song) : heard.span.GetLength();
        if (time <= 0 || 2 * GetSharedTime(heard.span, {start, lower.untilEnd ? song.end : end}) < time) continue;
        under.push_back(heard);
        lastEnd = std::max(lastEnd, heard.span.end);
    }
    // If nothing is found, kBeside fails the strict comparison below.
    const double before = under.empty() ? kBeside : under[0].span.start - start;
    const bool fits = before < kBeside && (lower.fromStart || before > -kBeside) &&
                      (lower.untilEnd || std::abs(lastEnd - end) < kBeside);
    return fits ? under : std::vector<Heard>();
}

// Fills `dip.under` and returns when the last of it ends, or 0 if there is no reason.
double MVLoweredMusic::FindReasons(const Lower& lower, const MVTimeSpan& song, Dip& dip) const {
    double lastWord = 0;
    for (const std::vector<Heard>& all : reasons_) {
        const std::vector<Heard> under = FindUnder(all, lower, song, dip.keys);
        double end = 0;
        for (const Heard& heard : under) end = std::max(end, heard.span.end);
        // Where it stays low until the end, it may be so for a film and for the words behind that.
        const bool lastsLonger = lower.untilEnd && end > lastWord + kBeside;
        // The first list that fits wins. A later one replaces it only for a dip until the end, and
        // only if it lasts over 2000 longer.
        if (under.empty() || !(dip.under.empty() || lastsLonger)) continue;
        dip.under = under;
        lastWord = end;
    }
    return lastWord;
}

// For dips whose edges fit no words or films: takes what is heard mostly within them, or else the
// photo on which the music is low.
void MVLoweredMusic::FindReasonsLeft(const Lower& lower, Dip& dip) const {
    const MVTimeSpan low{dip.keys[lower.fromStart ? 0 : 1].time, dip.keys.rbegin()[1].time};
    // If a key is lower than the first low one, the dip may hold another one with a reason of its
    // own, so no words are taken for it.
    const bool isFlat = std::ranges::none_of(dip.keys, [&](const auto& key) { return IsLower(key, dip.keys[1]); });
    std::ranges::copy_if(reasons_[2], std::back_inserter(dip.under),
                         [&](const Heard& each) { return isFlat && IsMostlyWithin(each.span, low); });
    // A song may also begin quietly, whatever is heard then.
    const bool isForThem = std::ranges::any_of(dip.under, [&](const Heard& each) {
        return each.span.start < low.start + kBeside || each.span.end > low.end - kBeside;
    });
    if (lower.fromStart && !isForThem) dip.under.clear();
    dip.isOnPhoto = dip.under.empty() && !lower.fromStart;
    // If no photo fits either, `under` stays empty, and TakeDips passes over the dip.
    const auto photo = std::ranges::find_if(photos_, [&](const Heard& each) { return IsMostlyWithin(low, each.span); });
    if (dip.isOnPhoto && photo != photos_.end()) dip.under = {*photo};
}

// Tells music that is low for the last photo from a mere fade: it has to stay low for longer than
// it took to get there. Falling for 10000 and staying for 3000 gives 0, and `under` stays empty.
double MVLoweredMusic::FindLastPhoto(const MVTimeSpan& song, Dip& dip) const {
    const double lowest = std::ranges::min(dip.keys, {}, &MVAnimationKey<double>::value).time;
    const MVTimeSpan way{dip.keys[0].time, lowest}, low{lowest, std::min(song.end, end_)};
    if (photos_.empty() || !IsMostlyWithin(low, photos_.back().span) || low.GetLength() <= way.GetLength())
        return 0;  // it fades out with the show
    dip.under = {photos_.back()};
    dip.isOnPhoto = true;
    return photos_.back().span.end;
}

void MVLoweredMusic::FindDips(const MVObject& sound) {
    Song& song = songs_.emplace_back(sound);
    MVSongVolume volume(sound.GetVolume());
    MVKeyedValue<double> without(sound.GetVolume().constant);
    without.ReplaceKeys(volume.loudness);
    const auto keys = without.Keys();
    // The loudest key stands for the whole song, so that dips can be carried over to songs of
    // another level.
    song.level = keys.empty() ? without.constant : std::ranges::max(keys, {}, &MVAnimationKey<double>::value).value;
    std::set<MVKeyId> ends;
    // The second pass works on what the first one leaves in `without`, and only takes dips that
    // last until the end.
    TakeDips(song, volume, false, without, ends);
    TakeDips(song, volume, true, without, ends);  // where it was quieter behind them than before
    // A song without dips gets no saved volume, so Follow doesn't reset it.
    if (dips_.empty() || dips_.back().song + 1 != songs_.size()) return;
    RemoveIdle(without, ends);
    // The dips were searched without the fade at the end; `volume` still has that and joins it to
    // the keys again.
    volume.loudness.assign(without.Keys().begin(), without.Keys().end());
    volume.Set(without);
    song.volume = std::move(without);
}

void MVLoweredMusic::TakeDips(const Song& song, const MVSongVolume& volume, bool onlyForPhoto,
                              MVKeyedValue<double>& without, std::set<MVKeyId>& ends) {
    // A copy, as TakeOut changes `without` while the spans and `fade` still point to these keys.
    const Keys keys(without.Keys().begin(), without.Keys().end());
    const MVKey* const fade = volume.fade.empty() || keys.empty() ? nullptr : &keys.back();  // where it fades out
    std::optional<Lower> lower;
    // The last key of a dip may be the first of the next one, so the search goes on at that key,
    // not behind it.
    for (size_t next = 0; (lower = FindLower(keys, next)); next = lower->last - 1) {
        const auto own = std::span(keys).subspan(lower->first, lower->last - lower->first);
        Dip dip{songs_.size() - 1, {own.begin(), own.end()}, {}};
        for (MVKey& key : dip.keys) key.time += song.origin;
        double lastWord = onlyForPhoto ? 0 : FindReasons(*lower, song.span, dip);
        // A fall that leads into the fade at the end belongs to that, not to a photo.
        const bool reachesFade = fade && own.back().time > volume.fade[0].time - 1;
        const bool mayBeForPhoto = dip.under.empty() && !reachesFade;
        if (mayBeForPhoto && lower->untilEnd) lastWord = FindLastPhoto(song.span, dip);
        if (mayBeForPhoto && !lower->untilEnd && !onlyForPhoto) FindReasonsLeft(*lower, dip);
        if (dip.under.empty()) {
            // The loop goes on at `last` - 1, which is the very next key.
            lower->last = lower->first + 2;  // it may be lower still within that
            continue;
        }
        // True once a song is low for over 2000 before the first word or behind the last one;
        // CloseDip then cuts the dip down to the words.
        lastsLonger_ |= (lower->fromStart && dip.under[0].span.start > song.span.start + kBeside) ||
                        (lower->untilEnd && std::min(song.span.end, end_) > lastWord + kBeside);
        CloseDip(dip.keys, *lower, dip.under[0].span.start, lastWord);
        TakeOut(*lower, own, fade, without, ends);
        dip.untilEnd = lower->untilEnd;
        // TakeOut has left a step down at these keys. Their times are those of the song, as
        // MoveSteps looks them up in its volume.
        if (!dip.untilEnd && IsLower(own.back(), own.front())) dip.step = {own[0].time, own[1].time};
        dips_.push_back(std::move(dip));
    }
}

// True if the song was heard for more than half of the dip without being the one lowered. It then
// stayed as it was beside these words, and so it should now.
bool MVLoweredMusic::WasLoudDuring(const Dip& dip, MVSerial song) const {
    const MVTimeSpan span{dip.keys.front().time, dip.keys.back().time};
    return std::ranges::any_of(songs_, [&](const Song& before) {
        return before.serial == song && &before != &songs_[dip.song] &&
               2 * GetSharedTime(before.span, span) > span.GetLength();
    });
}

// Has to come right after the saved volume is set, as the keys are found by their old times.
void MVLoweredMusic::MoveSteps(const MVSourceComposition& composition, const MVDividedObjects& divided,
                               const MVSlideArrangement& show, const Song& song, MVObject& part) const {
    const auto findStart = [&](const Heard& heard) {
        const std::vector<MVTimeSpan> times = heard.FindTimesIn(composition, divided, show);
        return times.empty() ? HUGE_VAL : times[0].start;
    };
    for (const Dip& dip : dips_) {
        if (&songs_[dip.song] != &song || dip.step.empty()) continue;
        const double before = dip.under[0].span.start, now = findStart(dip.under[0]);
        // The step only moves if each photo still shown is on the same side of the words as
        // before. Otherwise, the quieter part would cover other photos.
        const bool isInOrder = now < HUGE_VAL && std::ranges::all_of(photos_, [&](const Heard& photo) {
                                   const double start = findStart(photo);
                                   return start == HUGE_VAL || (start < now + 1) == (photo.span.start < before + 1);
                               });
        if (!isInOrder) continue;
        // The way within the song: if the words go from 10000 to 15000 and the song itself from 0
        // to 2000, the step moves by 3000.
        const double way = now - before - (static_cast<double>(part.origin) - song.origin);
        for (const double time : dip.step) {
            const MVKey* const key = part.GetVolume().FindKeyAtTime(time);
            if (key) part.GetVolume().RetimeKey(*key, time + way);
        }
    }
}

// Places all dips first and changes volumes only then, as one that has moved makes it necessary to
// set all songs anew.
void MVLoweredMusic::Follow(const MVSourceComposition& composition, const MVDividedObjects& divided,
                            const MVSlideArrangement& show) const {
    const double lastPage = show.GetStart(show.row.size() - 1);
    std::vector<std::pair<Keys, const Dip*>> lowered;
    bool hasMoved = false;
    for (const Dip& dip : dips_) {
        std::vector<Placed> spans;
        for (const Heard& heard : dip.under) {
            for (const MVTimeSpan& time : heard.FindTimesIn(composition, divided, show))
                spans.push_back({time, &heard});
        }
        const std::vector<MVObject*> songs = songs_[dip.song].FindIn(composition, divided);
        std::vector<Keys> placed = spans.empty() ? std::vector<Keys>() : dip.PlaceUnder(std::move(spans));
        const auto end = static_cast<double>(composition.duration);
        const auto staysInSong = [&](const MVKey& now, const MVKey& then) {
            return std::abs(now.time - then.time - static_cast<double>(songs[0]->origin) + songs_[dip.song].origin) < 1;
        };
        // The counts are compared first, since the last test needs exactly one song and one dip.
        // It has to come before the keys are cut below, too.
        hasMoved |= songs.size() != 1 || placed.size() != 1 || !std::ranges::equal(placed[0], dip.keys, staysInSong);
        const bool staysLow = dip.untilEnd && !placed.empty() && placed.back()[1].time > lastPage - kBeside;
        // If the dip still comes with the last page, the music stays low until the end of the
        // composition instead of rising again.
        if (staysLow) {
            placed.back().pop_back();
            placed.back().back().time = std::max(placed.back().back().time, end);
        }
        for (Keys& keys : placed) lowered.emplace_back(std::move(keys), &dip);
    }
    if (!hasMoved) return;
    for (const Song& song : songs_) {
        for (MVObject* const part : song.FindIn(composition, divided)) {
            // The dips are taken out before they are set again; otherwise the old ones would stay
            // where nothing is heard now.
            if (song.volume) {
                static_cast<MVKeyedValue<double>&>(part->GetVolume()).constant = song.volume->constant;
                part->GetVolume().ReplaceKeys({song.volume->Keys().begin(), song.volume->Keys().end()});
                MoveSteps(composition, divided, show, song, *part);
                KeepFadeOut(composition, *part, song.span, end_);
            }
            for (const auto& [keys, dip] : lowered) {
                const MVTimeSpan span{keys.front().time, keys.back().time};
                const Song& own = songs_[dip->song];
                // Its own song keeps what isn't heard now: that may come back.
                const bool isHeardThen =
                    GetSharedTime(GetTimeSpan(*part), span) > 0 && !WasLoudDuring(*dip, song.serial);
                // The difference of levels keeps the dip as deep in another song: from one at -10
                // to one at -5, a low of -30 becomes -25.
                if (&own == &song || isHeardThen) LowerMusic(*part, keys, song.level - own.level);
            }
        }
    }
}

// This instance knows the music around the originals, while `here` knows the songs around the
// copies. Only the dips of the former are used.
void MVLoweredMusic::LowerForCopies(const MVSourceComposition& composition, const MVClipboard& clipboard,
                                    const std::vector<MVSerial>& pasted) const {
    if (dips_.empty()) return;
    // An original may have been pasted several times, and each copy is a span for PlaceUnder.
    std::multimap<MVSerial, MVTimeSpan> copies;  // by their originals
    for (const MVSerial serial : pasted) {
        const MVObject* const copy = composition.FindObject(serial);
        const MVObject* const copied = copy ? clipboard.FindCopied(*copy) : nullptr;
        if (copied) copies.emplace(copied->Serial(), GetTimeSpan(*copy));
    }
    const MVSlideArrangement show = KeepSlides(composition);
    const MVLoweredMusic here(composition, show, ListMusic(composition, show));
    for (const Dip& dip : dips_) {
        std::vector<Placed> spans;
        for (const Heard& heard : dip.under) {
            const auto [first, last] = copies.equal_range(heard.serial);
            for (auto copy = first; copy != last; ++copy) spans.push_back({copy->second, &heard});
        }
        if (spans.empty()) continue;
        for (const Keys& keys : dip.PlaceUnder(std::move(spans))) {
            for (const Song& song : here.songs_) {
                const MVTimeSpan span{keys.front().time, keys.back().time};
                MVObject& object = *composition.FindObject(song.serial);
                const MVObject* const copied = clipboard.FindCopied(object);  // it may come along with the words
                // If the song was copied as well, its original tells whether it was loud beside
                // these words.
                if (GetSharedTime(song.span, span) > 0 && !WasLoudDuring(dip, (copied ? copied : &object)->Serial()))
                    LowerMusic(object, keys, song.level - songs_[dip.song].level);
            }
        }
    }
}

// Lists the keys of the dips for what begins on this page, relative to the level of their song.
Keys MVLoweredMusic::ListFor(const MVTimeSpan& page) const {
    Keys all;
    for (const Dip& dip : dips_) {
        std::vector<Placed> spans;
        for (const Heard& heard : dip.under) {
            // With the same margin at both ends, what begins on the border of two pages belongs to
            // just one. On a page from 5000 to 9000, a word at 8999.5 is left to the next.
            if (heard.span.start > page.start - 1 && heard.span.start < page.end - 1)
                spans.push_back({heard.span, &heard});
        }
        if (spans.empty()) continue;
        for (Keys& keys : dip.PlaceUnder(std::move(spans))) {
            for (auto& key : keys) key.value -= songs_[dip.song].level;
            std::ranges::move(keys, std::back_inserter(all));
        }
    }
    return all;
}
