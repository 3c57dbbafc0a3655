/*
 * Translates the stored numbers of video and sound codecs into FFmpeg's ids with one switch;
 * whether FFmpeg can encode or decode the result isn't checked.
 */
#include "media/ffmpeg/codecs.h"

#include "corelib/settings/output_settings.h"

AVCodecID CodecFromStored(int storedCodec) {
    switch (storedCodec) {
        case LCodec::Mpeg1: return AV_CODEC_ID_MPEG1VIDEO;
        case LCodec::Mpeg2: return AV_CODEC_ID_MPEG2VIDEO;
        case LCodec::H263: return AV_CODEC_ID_H263;
        // FFmpeg has separate ids for the versions of RealVideo, and this one means version 2
        // only.
        case LCodec::RealVideo: return AV_CODEC_ID_RV20;
        case LCodec::Mpeg4: return AV_CODEC_ID_MPEG4;
        case LCodec::FlashVideo: return AV_CODEC_ID_FLV1;
        case LCodec::H264: return AV_CODEC_ID_H264;
        case LCodec::Theora: return AV_CODEC_ID_THEORA;
        case LCodec::Amv: return AV_CODEC_ID_AMV;
        case LCodec::Vp8: return AV_CODEC_ID_VP8;
        case LCodec::Vp9: return AV_CODEC_ID_VP9;
        case LCodec::H265: return AV_CODEC_ID_HEVC;
        case LCodec::BlurayPcm: return AV_CODEC_ID_PCM_BLURAY;
        case LCodec::AmrNarrow: return AV_CODEC_ID_AMR_NB;
        case LCodec::Mp2: return AV_CODEC_ID_MP2;
        case LCodec::Mp3: return AV_CODEC_ID_MP3;
        case LCodec::Aac: return AV_CODEC_ID_AAC;
        case LCodec::Ac3: return AV_CODEC_ID_AC3;
        case LCodec::Vorbis: return AV_CODEC_ID_VORBIS;
        // A codec added to LCodec ends up here until it gets a case above.
        default: return AV_CODEC_ID_NONE;
    }
}
