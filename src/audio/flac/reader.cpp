// FLAC files.
#include <algorithm>
#include <string_view>
#include <utility>

#include "audio/core/process.h"
#include "audio/files/file_window.h"
#include "audio/files/readers.h"
#include "audio/flac/frame_decoder.h"
#include "corelib/files/bytes.h"

namespace {

constexpr size_t kUsualFrameBytes = 64 << 10, kMostFrameBytes = 16 << 20;
constexpr int64_t kNearBytes = 128 << 10;  // from here on it's faster to decode than to search
enum BlockType : uint8_t { kStreamInfo = 0 };

struct Stream {
    LFlacStreamInfo info;
    uint64_t start = 0;  // of its frames
};

std::optional<Stream> ReadStreamInfo(LFileWindow& file) {
    uint64_t at = SkipTags(file, 0);
    if (AsText(file.Bytes(at, 4)) != "fLaC") return {};
    at += 4;

    Stream stream;
    for (bool isFirst = true, isLast = false; !isLast; isFirst = false) {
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
    if (const auto frame = ReadFlacFrameHeader(stream.info, file.Bytes(at, kMostFlacHeaderBytes)))
        stream.info.blockSize = frame->blockSize;
    return stream;
}

class LFlacReader : public LSoundDecoder {
public:
    LFlacReader(LFileWindow file, const Stream& stream)
        : file_(std::move(file)), info_(stream.info), start_(stream.start), decoder_(info_), at_(start_) {}

    // A frame that can't be decoded becomes silence, so that what follows stays in its place.
    bool DecodeBlock(std::vector<int32_t>& block) override {
        if (!hasFrame_ && !DecodeFrame()) return false;
        const int64_t gap = frameStart_ - position_;
        if (gap > 0) {
            const int64_t frames = std::min(gap, kSoundBlock);
            block.assign(size_t(frames * info_.channels), 0);
            position_ += frames;
            return true;
        }
        hasFrame_ = false;
        std::swap(block, frame_);
        position_ += int64_t(block.size()) / info_.channels;
        return true;
    }

    int64_t Seek(int64_t frame) override {
        // Halves the part of the file in which the frame must start.
        uint64_t first = start_, last = file_.Size();
        int64_t firstStart = 0;
        while (last - first > kNearBytes) {
            const uint64_t middle = first + (last - first) / 2;
            const auto found = FindFrame(middle, last);
            if (found && found->header.start <= frame && found->header.start >= firstStart) {
                first = found->at;
                firstStart = found->header.start;
            } else {
                last = middle;
            }
        }
        at_ = first;
        hasFrame_ = false;
        return position_ = firstStart;
    }

    // What is there of the length that the file claims to have.
    int64_t MeasureLength() {
        int64_t end = Seek(info_.length - 1);
        for (; DecodeFrame(); position_ = end) end = frameStart_ + int64_t(frame_.size()) / info_.channels;
        Seek(0);
        return std::min(end, info_.length);
    }

private:
    struct Found {
        uint64_t at;
        LFlacFrameHeader header;
    };
    std::optional<Found> FindFrame(uint64_t from, uint64_t end) {
        for (uint64_t at = from; at < end; at++) {
            const auto header = ReadFlacFrameHeader(info_, file_.Bytes(at, kMostFlacHeaderBytes));
            if (header) return Found{at, *header};
        }
        return {};
    }

    // The next one that is undamaged and doesn't lie before the current position.
    bool DecodeFrame() {
        while (const auto found = FindFrame(at_, file_.Size())) {
            at_ = found->at + 1;
            if (found->header.start < position_ || found->header.start >= info_.length) continue;
            for (size_t bytes = frameBytes_; bytes <= kMostFrameBytes; bytes *= 2) {
                std::span<const uint8_t> data = file_.Bytes(found->at, bytes);
                const size_t present = data.size();
                const auto outcome = decoder_.DecodeFrame(found->header, data, frame_);
                if (outcome == LFlacDecoder::Outcome::Done) {
                    at_ = found->at + present - data.size();
                    frameStart_ = found->header.start;
                    return hasFrame_ = true;
                }
                if (outcome == LFlacDecoder::Outcome::Damaged || present < bytes) break;
                frameBytes_ = bytes * 2;
            }
        }
        return false;
    }

    LFileWindow file_;
    const LFlacStreamInfo info_;
    const uint64_t start_;
    LFlacDecoder decoder_;
    uint64_t at_;  // in the file
    size_t frameBytes_ = kUsualFrameBytes;

    std::vector<int32_t> frame_;  // decoded, and not given yet
    bool hasFrame_ = false;
    int64_t frameStart_ = 0;
    int64_t position_ = 0;  // of what is given next
};

}  // namespace

LSoundSource OpenFlacReader(const std::string& path) {
    LFile opened;
    if (!opened.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    LFileWindow file(std::move(opened));
    const auto stream = ReadStreamInfo(file);
    if (!stream || stream->info.sampleRate == 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    const LFlacStreamInfo& info = stream->info;
    if (info.length == 0) return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);
    auto reader = std::make_unique<LFlacReader>(std::move(file), *stream);
    const LDecodedSound sound{info.sampleRate, info.channels, reader->MeasureLength()};
    if (sound.length == 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return MakeDecoderSource(sound, std::move(reader));
}
