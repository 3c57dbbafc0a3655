// A media file from which one stream is decoded. The readers of video and sound use it.
//
//   LStreamDecoder decoder;
//   if (!decoder.Open(path, AVMEDIA_TYPE_VIDEO)) ...
//   while (decoder.ReadFrame(*frame)) ...  // decoder.GetTime(*frame)
//
// All times are in microseconds, as stored in the file.
#pragma once

#include <cstdint>
#include <optional>

#include "media/ffmpeg/gif_palettes.h"
#include "media/ffmpeg/library.h"

struct LCloseInput {
    void operator()(AVFormatContext* file) const { ffmpeg.avformat_close_input(&file); }
};
using LInputFile = std::unique_ptr<AVFormatContext, LCloseInput>;

// Returns null if the file isn't a media file. Files to which it refers aren't opened.
LInputFile OpenInputFile(const std::string& path);

// -1 chooses the best stream; null if there is none.
AVStream* FindStream(AVFormatContext& file, AVMediaType type, int index = -1);

int64_t ToMicroseconds(int64_t time, AVRational base);

bool IsOgg(const AVFormatContext& file);

constexpr int64_t kFewBytesPerSecond = 1000;  // a file that is smaller for its length is damaged

// Returns the start and the end of the file, or nothing if this would require reading all packets.
struct LTimeSpan {
    int64_t start = 0, end = 0;
    bool restarts = false;  // true if the times begin again within the file, as in joined files
};
std::optional<LTimeSpan> GetTimeSpan(const std::string& path, const AVFormatContext& file);
LTimeSpan MeasureTimeSpan(const std::string& path, int stream);

class LJoinedParts;

class LStreamDecoder {
public:
    bool Open(const std::string& path, AVMediaType type, int index = -1);
    bool Reopen();  // continues at the start of the file

    bool ReadFrame(AVFrame& frame);  // skips damaged frames; returns false at the end
    std::optional<int64_t> GetTime(const AVFrame& frame) const;

    // Moves to a position before `time`; in some files, it may lie after `time`. Returns false if the file doesn't
    // support seeking.
    bool SeekBefore(int64_t time);
    // Frames before `time` may be skipped if no later frame depends on them.
    void SetFirstWanted(int64_t time) { firstWanted_ = time; }

    // True if the graphics card has failed, so that ReadFrame returned nothing. After SeekBefore or Reopen, the
    // processor decodes the frames.
    bool HasLostCard() const { return isOnCard_ && hasCardFailed_; }

    AVFormatContext& GetFile() const { return *file_; }
    AVStream& GetStream() const { return *stream_; }
    const AVCodecContext& GetCodec() const { return *codec_; }

private:
    bool OpenCodec();
    bool DecodeFrame(AVFrame& frame);
    bool IsWanted(const AVPacket& packet) const;
    int SendPacket();  // returns FFmpeg's result
    void CorrectTimes();

    std::string path_;
    AVMediaType type_ = AVMEDIA_TYPE_UNKNOWN;
    int index_ = -1;  // of the stream
    LInputFile file_;
    AVStream* stream_ = nullptr;  // owned by `file_`
    LFFmpegPtr<AVCodecContext> codec_;
    LFFmpegPtr<AVPacket> packet_;
    LGifPalettes palettes_;
    std::shared_ptr<const LJoinedParts> parts_;  // null for most files
    int64_t place_ = 0;      // the position of the last packet in the file, in bytes; some packets have no position
    bool atEnd_ = false;     // true if there are no more packets
    bool needsKey_ = false;  // true if packets are skipped until a key frame
    int64_t firstWanted_ = INT64_MIN;

    bool isOnCard_ = false;  // true if the graphics card decodes the frames
    bool hasCardFailed_ = false;
    LFFmpegPtr<AVFrame> first_;  // read when the card was tried; null if ReadFrame has returned it
};
