/*
 * Keeps a subtitle track sorted: a binary search finds each new entry's place.
 */
#include "media/subtitle_tracks.h"

#include <algorithm>

void LSubtitleTrack::Insert(LSubtitleEntry entry) {
    const auto place = std::ranges::upper_bound(entries, entry.start, {}, &LSubtitleEntry::start);
    entries.insert(place, std::move(entry));
}
