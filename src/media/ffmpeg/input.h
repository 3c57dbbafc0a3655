// A media file with one decoded stream, for the readers of video and of sound.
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

// Null if it isn't a media file. References to other files aren't followed.
LInputFile OpenInputFile(const std::string& path);

AVStream* FindStream(AVFormatContext& file, AVMediaType type, int index = -1);  // -1: the best one; null: none

int64_t ToMicroseconds(int64_t time, AVRational base);

bool IsOgg(const AVFormatContext& file);

// The start and the end of the file. Nothing if only reading all packets would tell.
struct LTimeSpan {
    int64_t start = 0, end = 0;
    bool restarts = false;  // times start again within it, as in joined files
};
std::optional<LTimeSpan> GetTimeSpan(const std::string& path, const AVFormatContext& file);
LTimeSpan MeasureTimeSpan(const std::string& path, int stream);

class LJoinedParts;

class LStreamDecoder {
public:
    bool Open(const std::string& path, AVMediaType type, int index = -1);
    bool Reopen();  // at the start

    bool ReadFrame(AVFrame& frame);  // skips damaged frames; false at the end
    std::optional<int64_t> GetTime(const AVFrame& frame) const;

    // Seeks to a place before that time; in some files it ends up later. False if the file can't seek.
    bool SeekBefore(int64_t time);
    // Earlier frames may be skipped if no later one needs them.
    void SetFirstWanted(int64_t time) { firstWanted_ = time; }

    AVFormatContext& GetFile() const { return *file_; }
    AVStream& GetStream() const { return *stream_; }
    const AVCodecContext& GetCodec() const { return *codec_; }

private:
    bool OpenCodec();
    void SendPacket();
    void CorrectTimes();

    std::string path_;
    LInputFile file_;
    AVStream* stream_ = nullptr;  // the file's
    LFFmpegPtr<AVCodecContext> codec_;
    LFFmpegPtr<AVPacket> packet_;
    std::shared_ptr<const LJoinedParts> parts_;  // of most files null
    int64_t place_ = 0;                          // of the last packet that tells it, in bytes
    bool atEnd_ = false;                         // of the packets
    int64_t firstWanted_ = INT64_MIN;
};
