// What a video disc is made of: titles and menu pages. Each becomes one encoded video, made of one or more clips.
#pragma once

#include <string>
#include <vector>

#include "audio/core/source.h"
#include "media/chapters.h"
#include "media/source.h"
#include "media/subtitle_tracks.h"

struct LDiscClip {
    std::string path;       // opened when the clip's turn comes, if there is no video
    LMediaSourceRef video;  // may be null
    LSoundSource sound;
    LChapterList chapters = LChapterList();  // times here count from the clip's start
    std::vector<LSubtitleTrack> subtitles;

    int64_t start = 0, duration = 0;  // milliseconds; known once it is encoded
};

class MVDiscVideoObject {
public:
    virtual ~MVDiscVideoObject() = default;

    bool IsInUse() const { return !clips.empty(); }

    // Encoding has come to this clip: takes over its chapters and subtitles.
    void NextSegment(size_t clip, int64_t start);

    std::string name;
    std::vector<LDiscClip> clips;

    // Results of encoding
    LMediaVideoFormat format;
    int64_t encodedLength = 0;  // milliseconds
    LChapterList chapters;
    std::vector<LSubtitleTrack> subtitles;

protected:
    MVDiscVideoObject() = default;
    MVDiscVideoObject(const MVDiscVideoObject&) = default;
    MVDiscVideoObject& operator=(const MVDiscVideoObject&) = default;
};
