/*
 * Moves a clip's chapters and subtitles from the clip's own time to that of the whole object by
 * adding the clip's start.
 */
#include "disc/authoring/video_object.h"

void MVDiscVideoObject::NextSegment(size_t index, int64_t start) {
    LDiscClip& clip = clips[index];
    clip.start = start;
    const std::vector<int64_t>& marks = clip.chapters.GetTimes();
    for (const int64_t mark : marks) {
        // A single mark at 0 is left out, since it divides nothing.
        const bool isOnlyTheStart = marks.size() == 1 && start + mark == 0;
        if (!isOnlyTheStart) chapters.Insert(start + mark);
    }
    for (size_t i = 0; i < clip.subtitles.size(); ++i) {
        const LSubtitleTrack& from = clip.subtitles[i];
        // Tracks are matched by position; the first clip with a track at this position gives it
        // its name and language.
        if (i == subtitles.size()) subtitles.push_back({from.kind, from.language, from.name, from.text, {}});
        for (LSubtitleEntry entry : from.entries) {
            entry.start += start;
            subtitles[i].Insert(std::move(entry));
        }
    }
}
