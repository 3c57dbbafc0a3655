// Subtitles into the packets of a film.
#pragma once

#include "media/ffmpeg/encoder.h"
#include "media/film_plan.h"
#include "media/source.h"
#include "media/subtitle_tracks.h"

class LSubtitleEncoder {
public:
    // Fails when the container can't hold subtitles of that kind.
    LSubtitleEncoder(const LSubtitleEncoding& encoding, const AVOutputFormat& container);

    LMediaStatus GetStatus() const { return status_; }
    const AVCodecContext& Context() const { return *encoder_; }

    // Entries without what this track shows, a picture or a text, are left out.
    bool Encode(const LSubtitleEntry& entry, const LTakePacket& take);

private:
    std::string EncodePicture(const LSubtitleEntry& entry) const;
    std::string EncodeText(const LSubtitleEntry& entry);

    const LSubtitleEncoding encoding_;
    LMediaStatus status_ = LMediaStatus::Failed;
    LFFmpegPtr<AVCodecContext> encoder_;
    int order_ = 0;  // of the next text
};
