// MOH files of old games and answering machines. Each sample is predicted from the previous two, and only the error is
// stored. Groups of eight samples share the number of bits for their errors.
#include <algorithm>
#include <numeric>
#include <utility>

#include "audio/core/process.h"
#include "audio/files/readers.h"
#include "corelib/files/bit_reader.h"
#include "corelib/files/bytes.h"

namespace {

constexpr int32_t kSampleRate = 11025;
constexpr size_t kHeaderBytes = 22, kSegmentHeaderBytes = 12;
constexpr uint64_t kMostBytes = 256 << 20;
constexpr int kGroup = 8;

struct MohSegment {
    size_t start = 0, end = 0;  // of the data in the file
    int64_t samples = 0;
    bool hasWords = false;  // 16-bit samples if true, otherwise 8-bit
};

// Finds the end of a segment by adding up the bits of its groups. Returns false if the file ends earlier; the segment
// then has only the samples that exist.
bool MeasureSegment(std::string_view file, MohSegment& segment) {
    LBitReader bits(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    size_t at = segment.start * 8;
    for (int64_t done = 0; done < segment.samples; done += kGroup) {
        bits.SeekBit(at);
        at += 4 + bits.Read(4) * size_t(std::min<int64_t>(kGroup, segment.samples - done));
        if (at > file.size() * 8) {
            segment.samples = done;
            segment.end = file.size();
            return false;
        }
    }
    segment.end = (at + 7) / 8;
    return true;
}

class LMohDecoderState {
public:
    explicit LMohDecoderState(bool hasWords) : hasWords_(hasWords) {}

    int32_t Decode(int error) {
        // The product must overflow at 32 bits, as it does in the encoder.
        const auto adapt = [&](int16_t weight, int16_t before) {
            const auto product = int32_t(uint32_t(24 * error) * uint32_t(before));
            return int16_t(weight + product / (error * error + before * before + 1));
        };
        const auto expected =
            int32_t(uint32_t(last_ * weight1_) + uint32_t(beforeLast_) * uint32_t(weight2_ - weight1_) + 128) >> 8;
        weight1_ = adapt(weight1_, last_);
        weight2_ = adapt(weight2_, beforeLast_);
        beforeLast_ = last_;
        last_ = hasWords_ ? int16_t(expected + error) : int8_t(expected + error);
        return int16_t(last_ * (hasWords_ ? 16 : 128)) * 16;
    }

private:
    bool hasWords_;
    int16_t last_ = 0, beforeLast_ = 0, weight1_ = 0, weight2_ = 0;
};

class LMohReader : public LSoundDecoder {
public:
    LMohReader(std::string file, std::vector<MohSegment> segments)
        : file_(std::move(file)), segments_(std::move(segments)) {}

    bool DecodeBlock(std::vector<int32_t>& block) override {
        if (next_ == segments_.size()) return false;
        const MohSegment& segment = segments_[next_];
        LBitReader bits(reinterpret_cast<const uint8_t*>(file_.data()), segment.end);
        if (done_ == 0) {
            at_ = segment.start * 8;
            state_ = LMohDecoderState(segment.hasWords);
        }
        bits.SeekBit(at_);
        // A whole number of groups, except at the end of the segment.
        const int64_t end = std::min(done_ + kSoundBlock, segment.samples);
        unsigned width = 0;
        for (; done_ < end; done_++) {
            if (done_ % kGroup == 0) width = bits.Read(4);
            block.push_back(state_.Decode(int(bits.Read(width)) - (1 << width) / 2));
        }
        at_ = bits.BitPosition();
        if (done_ == segment.samples) {
            next_++;
            done_ = 0;
        }
        return true;
    }

    int64_t Seek(int64_t frame) override {
        int64_t start = 0;
        done_ = 0;
        for (next_ = 0; next_ < segments_.size() && frame >= start + segments_[next_].samples; next_++)
            start += segments_[next_].samples;
        return start;
    }

private:
    const std::string file_;
    const std::vector<MohSegment> segments_;
    size_t next_ = 0;   // index of the current segment
    int64_t done_ = 0;  // the number of its samples that were decoded
    size_t at_ = 0;     // the position in the file, in bits
    LMohDecoderState state_{false};
};

}  // namespace

LSoundSource OpenMohFile(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    if (file.Size() > kMostBytes) return MakeFailedSoundSource(LSoundStatus::Malformed);
    std::string bytes(size_t(file.Size()), 0);
    bytes.resize(file.ReadBytes(bytes.data(), bytes.size()));

    LByteReader reader(bytes);
    reader.Skip(4);
    const uint64_t extraBytes = reader.Little(4);
    std::vector<MohSegment> segments;
    for (uint64_t at = kHeaderBytes + extraBytes; at + kSegmentHeaderBytes <= bytes.size();) {
        const int64_t count = int32_t(LByteReader(std::string_view(bytes).substr(size_t(at) + 4, 4)).Little(4));
        MohSegment segment{
            .start = size_t(at) + kSegmentHeaderBytes, .samples = std::abs(count), .hasWords = count < 0};
        const bool isWhole = MeasureSegment(bytes, segment);
        if (segment.samples > 0) segments.push_back(segment);
        if (!isWhole || segment.end >= bytes.size()) break;
        const auto sum =
            std::accumulate(bytes.begin() + ptrdiff_t(segment.start), bytes.begin() + ptrdiff_t(segment.end),
                            uint8_t{125}, [](uint8_t all, char byte) { return uint8_t(all + uint8_t(byte)); });
        if (sum != uint8_t(bytes[segment.end])) break;  // the data isn't a valid segment
        at = segment.end + 1;
    }
    int64_t length = 0;
    for (const MohSegment& segment : segments) length += segment.samples;
    if (length == 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return MakeDecoderSource({kSampleRate, 1, length},
                             std::make_unique<LMohReader>(std::move(bytes), std::move(segments)));
}
