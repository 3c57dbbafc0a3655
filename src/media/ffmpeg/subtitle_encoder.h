// Encodes subtitles into packets.
#pragma once

#include "media/ffmpeg/encoder.h"
#include "media/output/video_plan.h"
#include "media/source.h"
#include "media/subtitle_tracks.h"

class LSubtitleEncoder {
public:
    // Fails if the container doesn't support this kind of subtitles.
    LSubtitleEncoder(const LSubtitleEncoding& encoding, const AVOutputFormat& container);

    LMediaStatus GetStatus() const { return status_; }
    const AVCodecContext& Context() const { return *encoder_; }

    // Skips entries without the content that this track needs, which is an image or a text.
    bool Encode(const LSubtitleEntry& entry, const LTakePacket& take);

private:
    std::string EncodePicture(const LSubtitleEntry& entry) const;
    std::string EncodeText(const LSubtitleEntry& entry);

    const LSubtitleEncoding encoding_;
    LMediaStatus status_ = LMediaStatus::Failed;
    LFFmpegPtr<AVCodecContext> encoder_;
    int order_ = 0;  // the number of the next text
};
