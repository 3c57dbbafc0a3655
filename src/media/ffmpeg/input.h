// What the readers of pictures and sound share: a media file, and one of its streams decoded.
//
//   LStreamDecoder decoder;
//   if (!decoder.Open(path, AVMEDIA_TYPE_VIDEO)) ...
//   while (decoder.ReadFrame(*frame)) ...  // decoder.GetTime(*frame)
//
// All times are the file's own, in microseconds.
#pragma once

#include <cstdint>
#include <optional>

#include "media/ffmpeg/library.h"

struct LCloseInput {
    void operator()(AVFormatContext* file) const { ffmpeg.avformat_close_input(&file); }
};
using LInputFile = std::unique_ptr<AVFormatContext, LCloseInput>;

// Null when it isn't a media file. One that refers to other files doesn't get them.
LInputFile OpenInputFile(const std::string& path);

AVStream* FindStream(AVFormatContext& file, AVMediaType type, int index = -1);  // -1: the best one; null: none

int64_t ToMicroseconds(int64_t time, AVRational base);

bool IsOgg(const AVFormatContext& file);

// When the file starts and ends; nothing when only a look at all of its packets can tell.
struct LTimeSpan {
    int64_t start = 0, end = 0;
    bool restarts = false;  // its time begins anew within it: several files, one behind the other
};
std::optional<LTimeSpan> GetTimeSpan(const AVFormatContext& file);
LTimeSpan MeasureTimeSpan(const std::string& path, int stream);

class LStreamDecoder {
public:
    bool Open(const std::string& path, AVMediaType type, int index = -1);
    bool Reopen();  // at the start

    bool ReadFrame(AVFrame& frame);  // what is damaged is left out; false at the end
    std::optional<int64_t> GetTime(const AVFrame& frame) const;

    // To a place that should lie before that time, but doesn't in every file. False when it can't.
    bool SeekBefore(int64_t time);
    // Frames before it may be left out where no later one needs them.
    void SetFirstWanted(int64_t time) { firstWanted_ = time; }

    AVFormatContext& GetFile() const { return *file_; }
    AVStream& GetStream() const { return *stream_; }
    const AVCodecContext& GetCodec() const { return *codec_; }

private:
    bool OpenCodec();
    void SendPacket();

    std::string path_;
    LInputFile file_;
    AVStream* stream_ = nullptr;  // the file's
    LFFmpegPtr<AVCodecContext> codec_;
    LFFmpegPtr<AVPacket> packet_;
    bool atEnd_ = false;  // of the packets
    int64_t firstWanted_ = INT64_MIN;
};
