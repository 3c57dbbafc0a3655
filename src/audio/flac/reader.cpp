// Reads FLAC files.
#include <algorithm>
#include <string_view>
#include <utility>

#include "audio/core/process.h"
#include "audio/files/file_window.h"
#include "audio/files/readers.h"
#include "audio/flac/frame_decoder.h"
#include "corelib/files/bytes.h"

namespace {

constexpr int64_t kNearBytes = 128 << 10;      // below this distance, decoding is faster than searching
constexpr int64_t kUnknownLength = INT64_MAX;  // used until MeasureLength has counted the frames
enum BlockType : uint8_t { kStreamInfo = 0 };

struct Stream {
    LFlacStreamInfo info;
    uint64_t start = 0;      // the position of the first frame in the file
    int64_t firstFrame = 0;  // above 0 if the file is a part of a longer stream
};

std::optional<Stream> ReadStreamInfo(LFileWindow& file) {
    uint64_t at = SkipTags(file, 0);
    Stream stream;
    const bool hasHead = AsText(file.Bytes(at, 4)) == "fLaC";
    if (hasHead) at += 4;
    for (bool isFirst = true, isLast = !hasHead; !isLast; isFirst = false) {
        LByteReader block(AsText(file.Bytes(at, 4 + 34)));
        const uint8_t type = block.Byte();
        const uint32_t bytes = block.Big(3);
        if (block.HasFailed() || isFirst != ((type & 0x7F) == kStreamInfo)) return {};
        if (isFirst) {
            block.Skip(10);
            const uint32_t format = block.Big(4);
            LFlacStreamInfo& info = stream.info;
            info.sampleRate = int(format >> 12);
            info.channels = int(format >> 9 & 7) + 1;
            info.bits = int(format >> 4 & 31) + 1;
            info.length = int64_t{format & 15} << 32 | block.Big(4);
            if (block.HasFailed()) return {};
        }
        isLast = type & 0x80;
        at += 4 + bytes;
    }
    if (at > file.Size()) return {};
    stream.start = at;
    const auto frame = ReadFlacFrameHeader(stream.info, file.Bytes(at, kMostFlacHeaderBytes));
    if (!hasHead && !frame) return {};
    if (!hasHead) stream.info = {frame->sampleRate, frame->channels, frame->bits, kUnknownLength};
    if (frame) {
        stream.info.blockSize = frame->blockSize;
        stream.firstFrame = frame->start;
    }
    return stream;
}

class LFlacReader : public LSoundDecoder {
public:
    LFlacReader(LFileWindow file, const Stream& stream) : file_(std::move(file)), stream_(stream), at_(stream.start) {}

    // Frames that can't be decoded are replaced by silence, so that later frames keep their positions.
    bool DecodeBlock(std::vector<int32_t>& block) override {
        if (!hasFrame_ && !DecodeFrame()) return false;
        const int64_t gap = frameStart_ - position_;
        if (gap > 0) {
            const int64_t frames = std::min(gap, kSoundBlock);
            block.assign(size_t(frames * stream_.info.channels), 0);
            position_ += frames;
            return true;
        }
        hasFrame_ = false;
        std::swap(block, frame_);
        position_ += int64_t(block.size()) / stream_.info.channels;
        return true;
    }

    int64_t Seek(int64_t frame) override {
        // Binary search: each step halves the part of the file in which the frame must start.
        uint64_t first = stream_.start, last = file_.Size();
        position_ = 0;
        while (last - first > kNearBytes) {
            at_ = first + (last - first) / 2;
            const uint64_t middle = at_;
            if (DecodeFrame(last) && frameStart_ <= frame) {
                first = frameAt_;
                position_ = frameStart_;
            } else {
                last = middle;
            }
        }
        at_ = first;
        hasFrame_ = false;
        return position_;
    }

    // Returns the number of frames that actually exist, which may be less than the header says.
    int64_t MeasureLength() {
        int64_t end = Seek(stream_.info.length - 1);
        for (; DecodeFrame(); position_ = end) end = frameStart_ + int64_t(frame_.size()) / stream_.info.channels;
        Seek(0);
        return std::min(end, stream_.info.length);
    }

private:
    // Finds and decodes the next undamaged frame that doesn't start before the current position. Its header must begin
    // before `end` in the file.
    bool DecodeFrame(uint64_t end = UINT64_MAX) {
        for (end = std::min(end, file_.Size()); at_ < end; at_++) {
            const auto header = ReadFlacFrameHeader(stream_.info, file_.Bytes(at_, kMostFlacHeaderBytes));
            if (!header) continue;
            frameStart_ = header->start - stream_.firstFrame;
            if (frameStart_ < position_ || frameStart_ >= stream_.info.length) continue;
            std::span<const uint8_t> data = file_.Bytes(at_, header->MostBytes());
            const size_t present = data.size();
            if (!decoder_.DecodeFrame(*header, data, frame_)) continue;
            frameAt_ = at_;
            at_ += present - data.size();
            return hasFrame_ = true;
        }
        return false;
    }

    LFileWindow file_;
    const Stream stream_;
    LFlacDecoder decoder_;
    uint64_t at_;  // the position in the file at which the search for the next frame begins

    std::vector<int32_t> frame_;  // the samples of a decoded frame that weren't returned yet
    bool hasFrame_ = false;
    uint64_t frameAt_ = 0;  // the position of the decoded frame in the file
    int64_t frameStart_ = 0;
    int64_t position_ = 0;  // the position of the next sample to return
};

}  // namespace

LSoundSource OpenFlacReader(const std::string& path) {
    LFile opened;
    if (!opened.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    LFileWindow file(std::move(opened));
    const auto stream = ReadStreamInfo(file);
    if (!stream || stream->info.sampleRate == 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    const LFlacStreamInfo& info = stream->info;
    // Some recorders don't store the length.
    if (info.length == 0) return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);
    auto reader = std::make_unique<LFlacReader>(std::move(file), *stream);
    const LDecodedSound sound{info.sampleRate, info.channels, reader->MeasureLength()};
    if (sound.length == 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return MakeDecoderSource(sound, std::move(reader));
}
