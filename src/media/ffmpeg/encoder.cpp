/*
 * Finds, opens and feeds an FFmpeg encoder. The caller can set up the context from FindEncoder
 * before OpenEncoder opens it with the remaining options. Afterwards EncodeFrame is called for
 * each frame, and once with null to drain what the encoder still holds.
 */
#include "media/ffmpeg/encoder.h"

#include "corelib/log/log.h"

LFFmpegPtr<AVCodecContext> FindEncoder(const std::string& name) {
    const AVCodec* const codec = ffmpeg.avcodec_find_encoder_by_name(name.c_str());
    return LFFmpegPtr<AVCodecContext>(codec ? ffmpeg.avcodec_alloc_context3(codec) : nullptr);
}

bool OpenEncoder(AVCodecContext& encoder, const std::string& options, const AVOutputFormat& container) {
    if (container.flags & AVFMT_GLOBALHEADER) encoder.flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    const AVCodec& codec = *encoder.codec;  // stored here, since avcodec_open2 resets encoder.codec if it fails
    AVDictionary* dictionary = nullptr;
    ffmpeg.av_dict_parse_string(&dictionary, options.c_str(), "=", ":", 0);
    const int result = ffmpeg.avcodec_open2(&encoder, &codec, &dictionary);
    // avcodec_open2 removes the options it knows from the dictionary, so an entry that is left is
    // unknown: "crf=21:presett=fast" would leave "presett".
    const AVDictionaryEntry* const unknown = ffmpeg.av_dict_get(dictionary, "", nullptr, AV_DICT_IGNORE_SUFFIX);
    if (unknown) LogMessage("FFmpeg: %s doesn't know %s", codec.name, unknown->key);
    if (result < 0) LogMessage("FFmpeg: %s: %s", codec.name, DescribeFFmpegError(result));
    const bool isOpen = result >= 0 && !unknown;
    // Freed only now, because `unknown` points into the dictionary.
    ffmpeg.av_dict_free(&dictionary);
    return isOpen;
}

bool EncodeFrame(AVCodecContext& encoder, const AVFrame* frame, const LTakePacket& take) {
    if (ffmpeg.avcodec_send_frame(&encoder, frame) < 0) return false;
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    if (!packet) return false;
    int result;
    while ((result = ffmpeg.avcodec_receive_packet(&encoder, packet.get())) >= 0) {
        if (!take(*packet)) return false;
        ffmpeg.av_packet_unref(packet.get());
    }
    // EAGAIN means that the encoder wants another frame, AVERROR_EOF that it has been drained.
    return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
}
