// The parts of a video disc: titles and menu pages. Each is encoded as one video, which consists of one or more clips.
#pragma once

#include <string>
#include <vector>

#include "audio/core/source.h"
#include "media/chapters.h"
#include "media/source.h"
#include "media/subtitle_tracks.h"

struct LDiscClip {
    std::string path;       // if there is no video, this file is opened when the clip is encoded
    LMediaSourceRef video;  // may be null
    LSoundSource sound;
    LChapterList chapters = LChapterList();  // times count from the start of the clip
    std::vector<LSubtitleTrack> subtitles;

    int64_t start = 0, duration = 0;  // in milliseconds; set when the clip is encoded
};

class MVDiscVideoObject {
public:
    virtual ~MVDiscVideoObject() = default;

    bool IsInUse() const { return !clips.empty(); }

    // Called when the encoder begins a clip. Adds the clip's chapters and subtitles to those of the object.
    void NextSegment(size_t clip, int64_t start);

    std::string name;
    std::vector<LDiscClip> clips;

    // Results of encoding
    LMediaVideoFormat format;
    int64_t encodedLength = 0;  // in milliseconds
    LChapterList chapters;
    std::vector<LSubtitleTrack> subtitles;

protected:
    MVDiscVideoObject() = default;
    MVDiscVideoObject(const MVDiscVideoObject&) = default;
    MVDiscVideoObject& operator=(const MVDiscVideoObject&) = default;
};
