// Creative Voice files. They consist of blocks with sound or silence, which can be repeated.
#include <algorithm>
#include <utility>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/files/pcm.h"
#include "audio/files/readers.h"
#include "corelib/files/bytes.h"

namespace {

constexpr size_t kHeaderBytes = 26, kMaxBlocks = 50;
constexpr int kEndless = 0xFFFF;  // blocks with an endless repetition are played once
// These are the numbers in the file. Types 4 and 5 have no name here, as they add no sound and are
// skipped.
enum BlockType : uint8_t { kEnd, kSound, kContinued, kSilence, kRepeat = 6, kRepeatEnd, kExtended, kNewSound };
enum Codec : int {
    kNoCodec = 255,
    kUInt8 = 0,
    kAdpcm4,
    kAdpcm26,
    kAdpcm2,
    kInt16,
    kALaw = 6,
    kMuLaw,
    kAdpcm16 = 0x2000
};

// One run of sound or silence. `frames` is the length of a single pass, and `repeats` counts the
// additional passes: 100 frames with 2 repeats last 300 frames.
struct VocBlock {
    uint64_t start = 0;  // the position of the data in the file
    uint32_t bytes = 0;
    int64_t frames = 0;
    int repeats = 0;
    bool isSilent = false;

    int64_t AllFrames() const { return frames * (repeats + 1); }
};

// A sample rate of 0 and kNoCodec mean "not yet known"; SetOnce replaces them. The whole sound has
// one rate and one codec.
struct VocSound {
    int32_t sampleRate = 0;
    int channels = 1, codec = kNoCodec;
    std::vector<VocBlock> blocks;
};

// In the 8-bit codecs, the first byte of a block is a sample, and each further byte contains two to four codes. In the
// 16-bit codec, all bytes contain two codes, and the sound starts at 0.
class VocAdpcm {
public:
    explicit VocAdpcm(int codec) : codec_(codec) {}

    // Has to agree with the number of samples that Decode appends, since block lengths and seeking
    // are based on it. Five bytes of kAdpcm4 give one sample and 4 * 2 codes, thus 9.
    static int64_t SamplesIn(int codec, int64_t bytes) {
        if (codec == kAdpcm16) return bytes * 2;
        const int codes = codec == kAdpcm4 ? 2 : codec == kAdpcm26 ? 3 : 4;
        return bytes > 0 ? (bytes - 1) * codes + 1 : 0;
    }

    // Value and step carry over from byte to byte, so a block must be decoded in order from its
    // first byte, which resets them.
    void Decode(uint8_t byte, bool isFirst, std::vector<int32_t>& samples) {
        if (codec_ == kAdpcm16) {
            if (isFirst) {
                value_ = 0;
                step_ = kLeastStep16;
            }
            for (const int code : {byte >> 4, byte & 15}) samples.push_back(DecodeWord(code) * 16);
            return;
        }
        if (isFirst) {
            value_ = byte;
            step_ = 0;
            samples.push_back(value_ * 4096 - kFullScale);
            return;
        }
        // The bit above the magnitude is the sign. With kAdpcm4, value 128 and step 1, code 13
        // (binary 1101) means minus 5 << 1, so the value becomes 118. Magnitudes from 5 on then
        // raise the step, here to 2, and 0 lowers it. For two magnitude bits the limit is 3, and
        // for one bit it is 1.
        const auto add = [&](int code, int magnitudeBits, int extraStep) {
            const int magnitude = code & ((1 << magnitudeBits) - 1), change = magnitude << (step_ + extraStep);
            value_ = std::clamp(code >> magnitudeBits & 1 ? value_ - change : value_ + change, 0, 255);
            const bool grows = magnitude >= 2 * magnitudeBits - 1;
            step_ = std::clamp(step_ + (grows ? 1 : magnitude == 0 ? -1 : 0), 0, 3);
            samples.push_back(value_ * 4096 - kFullScale);
        };
        switch (codec_) {
            case kAdpcm4:
                add(byte >> 4, 3, 0);
                add(byte & 15, 3, 0);
                break;
            case kAdpcm26:
                // Two codes of three bits and one of two bits, from the highest bit down.
                add(byte >> 5, 2, 0);
                add(byte >> 2 & 7, 2, 0);
                add(byte & 3, 1, 0);
                break;
            default:
                for (int shift = 6; shift >= 0; shift -= 2) add(byte >> shift & 3, 1, 2);
        }
    }

private:
    static constexpr int kLeastStep16 = 511, kGreatestStep16 = 32767;

    int DecodeWord(int code) {
        constexpr int growth[8] = {230, 230, 230, 230, 307, 409, 512, 614};  // in 256ths
        // The change uses the step from before this code, so the step is updated last. At the
        // start, code 7 gives 15 * 511 / 8 = 958, and then the step grows to 511 * 614 >> 8 =
        // 1225. The old value is weakened by 254/256 each time.
        const int magnitude = code & 7, change = (2 * magnitude + 1) * step_ / 8;
        value_ = std::clamp((value_ * 254 >> 8) + (code & 8 ? -change : change), -32768, 32767);
        step_ = std::clamp(step_ * growth[magnitude] >> 8, kLeastStep16, kGreatestStep16);
        return value_;
    }

    const int codec_;
    int value_ = 0, step_ = 0;
};

bool IsAdpcm(int codec) { return codec == kAdpcm4 || codec == kAdpcm26 || codec == kAdpcm2 || codec == kAdpcm16; }

// For codecs that aren't compressed by ADPCM; callers test IsAdpcm first. Data without a stated
// codec counts as 8-bit unsigned.
LPcmFormat FormatOf(int codec) {
    switch (codec) {
        case kInt16: return LPcmFormat::Int16;
        case kALaw: return LPcmFormat::ALaw;
        case kMuLaw: return LPcmFormat::MuLaw;
        default: return LPcmFormat::UInt8;
    }
}

class VocScanner {
public:
    LSoundStatus Scan(LFile& file, VocSound& sound) {
        char header[kHeaderBytes];
        if (file.ReadBytes(header, sizeof header) < sizeof header) return LSoundStatus::Malformed;
        const std::string_view text(header, sizeof header);
        // A different format, used by voice recorders.
        if (text.substr(6).starts_with("_VOC_File")) return LSoundStatus::UnknownEncoding;
        if (!text.starts_with("Creative Voice File")) return LSoundStatus::Malformed;
        for (uint64_t at = kHeaderBytes;;) {
            // The type, three bytes of length, and up to 12 bytes of contents, which is the
            // longest fixed part of a block (kNewSound).
            char start[4 + 12] = {};
            if (!file.Seek(at)) break;
            const size_t present = file.ReadBytes(start, sizeof start);
            LByteReader reader({start, present});
            const uint8_t type = reader.Byte();
            const uint32_t bytes = reader.Little(3);
            // The end block may consist of its type alone, so a missing length isn't an error
            // here.
            if (reader.HasFailed() || type == kEnd || bytes == 0) break;
            // If the file is cut off, the last block keeps the part that is present. As its four
            // leading bytes have been read, `end` is beyond `at`, and the loop moves on.
            const uint64_t end = std::min(at + 4 + bytes, file.Size());
            if (!AddBlock(sound, type, bytes, {start + 4, present - 4}, at + 4, end)) return LSoundStatus::Malformed;
            if (sound.blocks.size() >= kMaxBlocks) return LSoundStatus::TooManyBlocks;
            at = end;
        }
        return sound.blocks.empty() ? LSoundStatus::Malformed : LSoundStatus::Working;
    }

private:
    // The first values win. This lets a kExtended block set the rate and codec for a kSound block
    // after it, whose own values are then ignored.
    static void SetOnce(VocSound& sound, int64_t sampleRate, int codec) {
        if (sound.sampleRate == 0) sound.sampleRate = int32_t(std::min<int64_t>(sampleRate, INT32_MAX));
        if (sound.codec == kNoCodec && codec != kNoCodec) sound.codec = codec;
    }

    // Returns false if the block is too short for its type.
    bool AddBlock(VocSound& sound, uint8_t type, uint32_t bytes, std::string_view contents, uint64_t start,
                  uint64_t end) {
        constexpr uint32_t least[] = {0, 2, 0, 3, 0, 0, 2, 0, 4, 12};
        // Has to come before the lookup in `least`, which ends at kNewSound.
        if (type > kNewSound) return true;
        // Tests both the stated length and the bytes really read, since the file may end inside
        // the block.
        if (bytes < least[type] || contents.size() < least[type]) return false;
        LByteReader reader(contents);
        // The divisor is between 1 and 256, as the constant is a single byte. Constant 131 gives
        // 1000000 / 125 = 8000 Hz.
        const auto rateOf = [](uint32_t constant) { return int64_t{1'000'000} / (256 - constant); };
        switch (type) {
            case kSound: {
                // The rate is read in a statement of its own, because the order in which function
                // arguments are evaluated isn't fixed.
                const int64_t rate = rateOf(reader.Byte());
                SetOnce(sound, rate, reader.Byte());
                AddData(sound, start + 2, end);
                return true;
            }
            case kContinued: AddData(sound, start, end); return true;
            case kSilence: {
                // The length is stored minus one: 7999 means 8000 frames.
                const int64_t frames = reader.Little(2) + 1;
                SetOnce(sound, rateOf(reader.Byte()), kNoCodec);
                sound.blocks.push_back({.frames = frames, .repeats = repeats_, .isSilent = true});
                return true;
            }
            // The remainder turns only 0xFFFF into 0 and leaves all smaller counts as they are.
            case kRepeat: repeats_ = int(reader.Little(2)) % kEndless; return true;
            case kRepeatEnd: repeats_ = 0; return true;
            case kExtended: {
                const uint32_t constant = reader.Little(2), codec = reader.Byte();
                sound.channels = reader.Byte() + 1;
                // The stored constant covers all channels together. For stereo, 49536 gives
                // 256000000 / (2 * 16000) = 8000 Hz.
                SetOnce(sound, int64_t{256'000'000} / (sound.channels * (65536 - int64_t{constant})), int(codec));
                return sound.channels <= 255;
            }
            case kNewSound: {
                const uint32_t rate = reader.Little(4);
                // This byte isn't used, but has to be read to get to the channels.
                reader.Byte();
                sound.channels = reader.Byte();
                SetOnce(sound, rate, int(reader.Little(2)));
                // AddData divides by the number of channels, so 0 must not get there.
                if (sound.channels > 0) AddData(sound, start + 12, end);
                return sound.channels > 0;
            }
            default: return true;
        }
    }

    void AddData(VocSound& sound, uint64_t start, uint64_t end) {
        if (start >= end) return;
        const auto bytes = uint32_t(end - start);
        const int64_t samples = IsAdpcm(sound.codec) ? VocAdpcm::SamplesIn(sound.codec, bytes)
                                                     : bytes / GetPcmSampleSize(FormatOf(sound.codec));
        sound.blocks.push_back(
            {.start = start, .bytes = bytes, .frames = samples / sound.channels, .repeats = repeats_});
    }

    int repeats_ = 0;  // applies to the following blocks
};

// Plays the blocks found by VocScanner. `current_`, `repeated_` and `frame_` together are the
// position: the block, the pass through it, and the frame in this pass. DecodeBlock advances them
// and Seek sets them.
class LVocSoundReader : public LSoundDecoder {
public:
    // The codec is taken from the member, so `sound_` must remain declared before `adpcm_`.
    LVocSoundReader(LFile file, VocSound sound)
        : file_(std::move(file)), sound_(std::move(sound)), adpcm_(sound_.codec) {}

    bool DecodeBlock(std::vector<int32_t>& block) override {
        while (current_ < sound_.blocks.size()) {
            const VocBlock& from = sound_.blocks[current_];
            const int64_t frames = std::min(from.frames - frame_, kSoundBlock);
            if (frames <= 0) {
                frame_ = 0;
                // With 2 repeats, the condition holds after the first and second pass, and the
                // third is the last. An empty block is left at once.
                if (repeated_++ < from.repeats && from.frames > 0) continue;
                repeated_ = 0;
                current_++;
                continue;
            }
            // The zeros already are the result for silence, and they fill the rest if uncompressed
            // data ends early.
            block.assign(size_t(frames * sound_.channels), 0);
            if (!from.isSilent) ReadData(from, block);
            // Counts what the block really contains, because compressed data may yield a different
            // number of frames than requested.
            frame_ += int64_t(block.size()) / sound_.channels;
            return true;
        }
        return false;
    }

    // Returns the frame reached, which may be before the wanted one, or -1 after the end. ADPCM
    // can only start at the beginning of a pass: in a block of 1000 frames with 2 repeats, frame
    // 2500 leads to the third pass and returns 2000.
    int64_t Seek(int64_t frame) override {
        int64_t start = 0;
        for (current_ = 0; current_ < sound_.blocks.size(); current_++) {
            const VocBlock& block = sound_.blocks[current_];
            if (frame < start + block.AllFrames()) {
                repeated_ = int((frame - start) / block.frames);
                frame_ = IsAdpcm(sound_.codec) ? 0 : (frame - start) % block.frames;
                return start + repeated_ * block.frames + frame_;
            }
            start += block.AllFrames();
        }
        return -1;
    }

private:
    void ReadData(const VocBlock& from, std::vector<int32_t>& block) {
        if (!IsAdpcm(sound_.codec)) {
            const LPcmFormat format = FormatOf(sound_.codec);
            const int64_t size = GetPcmSampleSize(format);
            bytes_.assign(block.size() * size_t(size), 0);
            file_.Seek(from.start + uint64_t(frame_ * sound_.channels * size));
            const size_t got = file_.ReadBytes(bytes_.data(), bytes_.size());
            PcmToSamples(format, block.data(), bytes_.data(), int64_t(got) / size);
            return;
        }
        // Starts each pass anew, as DecodeBlock sets `frame_` to 0 before a repetition. Within a
        // pass, reading continues at the file's position, so nothing else may move it.
        if (frame_ == 0) {
            file_.Seek(from.start);
            left_ = from.bytes;
        }
        // A byte gives at most four samples, so a quarter of kSoundBlock can't yield more than one
        // block.
        bytes_.resize(std::min<size_t>(left_, size_t(kSoundBlock) / 4));
        bytes_.resize(file_.ReadBytes(bytes_.data(), bytes_.size()));
        block.clear();
        for (size_t i = 0; i < bytes_.size(); i++) adpcm_.Decode(bytes_[i], frame_ == 0 && i == 0, block);
        left_ -= uint32_t(bytes_.size());
    }

    LFile file_;
    const VocSound sound_;
    VocAdpcm adpcm_;
    uint32_t left_ = 0;  // the remaining bytes of a compressed block
    std::vector<uint8_t> bytes_;

    size_t current_ = 0;  // index of the current block
    int repeated_ = 0;
    int64_t frame_ = 0;  // the next frame in the current block
};

}  // namespace

LSoundSource OpenVocReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    VocSound sound;
    const LSoundStatus status = VocScanner().Scan(file, sound);
    if (status != LSoundStatus::Working) return MakeFailedSoundSource(status);
    // ADPCM is played only in mono, because the decoder keeps a single value and step. kNoCodec is
    // allowed, since a file may consist of silence alone.
    const bool isRead = sound.codec == kNoCodec || sound.codec == kUInt8 || sound.codec == kInt16 ||
                        sound.codec == kALaw || sound.codec == kMuLaw || (IsAdpcm(sound.codec) && sound.channels == 1);
    if (!isRead) return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);

    int64_t length = 0;
    for (const VocBlock& block : sound.blocks) length += block.AllFrames();
    // Has to be filled in before `sound` is moved into the reader.
    const LDecodedSound decoded{sound.sampleRate, sound.channels, length};
    return MakeDecoderSource(decoded, std::make_unique<LVocSoundReader>(std::move(file), std::move(sound)));
}
