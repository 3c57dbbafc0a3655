// Recordings of dictation devices (".ds2"). The codec models speech as a filter for the mouth; its input is an echo of
// earlier input and a few pulses. The codec tables belong to its makers, so they are read from a separate file.
#include "audio/files/dss.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <sstream>

#include "audio/core/process.h"
#include "audio/files/readers.h"
#include "corelib/files/bit_reader.h"
#include "corelib/files/path.h"
#include "corelib/os/components.h"
#include "corelib/text/numbers.h"

namespace {

// Each block has 506 bytes for frames after its header.
constexpr size_t kBlockBytes = 512, kBlockHeaderBytes = 6;
constexpr uint64_t kMostBytes = 1 << 30;
// The array sizes cover both modes: mode 0 has the most positions (72), mode 6 the most pulses,
// the longest lag and the most reflections.
constexpr size_t kSubframes = 4, kMostPulses = 11, kMostPositions = 72, kMostLag = 300, kMostReflections = 16;
constexpr int kPulseGainBits = 6, kAmplitudeBits = 3;

// The layout of a frame and the limits of its values. The bit counts must add up to the frame
// size. In mode 0 the reflections take 52 bits, each subframe 5 + 31 + 6 + 7 * 3 = 63, and the
// common lag code 24: 52 + 4 * 63 + 24 = 328 bits, or 41 bytes. In mode 6 it is 76 + 4 * 93 = 448
// bits, or 56 bytes.
struct Mode {
    uint8_t number;  // identifies the mode in the headers of blocks
    int32_t sampleRate;
    size_t frameBytes, subframe;  // `subframe` is a number of samples
    int shortestLag, longestLag, lagWindow;
    // If lagBits is 0, the lags of all four subframes are stored together at the end of the frame.
    int lagBits, gainBits, positionBits;
    size_t pulses;
    std::array<uint8_t, kMostReflections> reflectionBits;
    std::array<double, 8> amplitudes;

    // This is 288 samples in mode 0 and 256 in mode 6, or 24 and 16 milliseconds.
    size_t FrameSamples() const { return kSubframes * subframe; }
};
constexpr Mode kModes[] = {
    {.number = 0,
     .sampleRate = 12000,
     .frameBytes = 41,
     .subframe = 72,
     .shortestLag = 36,
     .longestLag = 186,
     .lagWindow = 48,
     .lagBits = 0,
     .gainBits = 5,
     .positionBits = 31,
     .pulses = 7,
     .reflectionBits = {5, 5, 4, 4, 4, 4, 4, 4, 3, 3, 3, 3, 3, 3},
     .amplitudes = {-0.9516, -0.67972, -0.40784, -0.13596, 0.13596, 0.40784, 0.67972, 0.9516}},
    {.number = 6,
     .sampleRate = 16000,
     .frameBytes = 56,
     .subframe = 64,
     .shortestLag = 45,
     .longestLag = 300,
     .lagWindow = 256,
     .lagBits = 8,
     .gainBits = 6,
     .positionBits = 40,
     .pulses = 11,
     .reflectionBits = {7, 7, 6, 6, 5, 5, 5, 5, 5, 4, 4, 4, 4, 3, 3, 3},
     .amplitudes = {-0.92171, -0.629, -0.39732, -0.14089, 0.20696, 0.43368, 0.65293, 0.93125}},
};

const Mode* FindMode(uint8_t number) {
    const auto* const mode = std::ranges::find(kModes, number, &Mode::number);
    return mode == std::end(kModes) ? nullptr : mode;
}

// The file stores the two bytes of each word in reverse order.
uint8_t ByteAt(const std::string& file, size_t offset) { return static_cast<uint8_t>(file[offset ^ 1]); }

struct Block {
    const Mode* mode;  // null if the mode is unknown
    uint8_t frames;    // the number of frames that begin in this block

    // Reads the header without a check, so the caller must make sure that the block lies within
    // the file.
    Block(const std::string& file, size_t at) : mode(FindMode(ByteAt(file, at + 5))), frames(ByteAt(file, at + 3)) {}
};

// Each table has 2 to the power of its bit count entries, so any code read from a frame is a valid
// index.
struct ModeTables {
    std::array<std::vector<double>, kMostReflections> reflections;
    std::vector<double> pitchGains, pulseGains;
};
using Tables = std::array<ModeTables, std::size(kModes)>;

// The text holds bare numbers separated by white space, so their order gives them their meaning:
// for each mode in kModes, first the tables of the reflections, then the pitch gains, then the
// pulse gains. A table for 5 bits takes the next 32 numbers. Too few numbers, or a word that isn't
// one, make the whole load fail.
bool ReadTables(Tables& tables) {
    const std::optional<std::string> text = ReadWholeFile(GetDssTablesPath());
    if (!text) return false;
    std::istringstream words(*text);
    const auto read = [&](std::vector<double>& table, int bits) {
        std::string word;
        // The size is tested before a word is taken; otherwise the first number of the next table
        // would be lost.
        while (table.size() < size_t{1} << bits && words >> word) {
            const std::optional<double> number = ParseNumber(word);
            if (!number) return false;
            table.push_back(*number);
        }
        return table.size() == size_t{1} << bits;
    };
    for (size_t i = 0; i < std::size(kModes); ++i) {
        for (size_t k = 0; k < kMostReflections && kModes[i].reflectionBits[k] > 0; ++k)
            if (!read(tables[i].reflections[k], kModes[i].reflectionBits[k])) return false;
        if (!read(tables[i].pitchGains, kModes[i].gainBits) || !read(tables[i].pulseGains, kPulseGainBits))
            return false;
    }
    return true;
}

// [n][k] is the number of ways to place k pulses on the first n positions.
using Binomials = std::array<std::array<int64_t, kMostPulses + 1>, kMostPositions + 1>;
// Built by Pascal's rule: the last position either holds a pulse or doesn't. Without positions
// there is one way to place no pulses and none to place more, which also ends the search in
// Excite.
constexpr Binomials kWays = [] {
    Binomials ways{};
    for (size_t n = 0; n < ways.size(); ++n) {
        ways[n][0] = 1;
        for (size_t k = 1; k <= kMostPulses && n > 0; ++k) ways[n][k] = ways[n - 1][k - 1] + ways[n - 1][k];
    }
    return ways;
}();

class LDssDecoder : public LSoundDecoder {
public:
    // Seek sets the filter and the history, which have no initial values of their own. It reads
    // the first byte, so the file must not be empty.
    LDssDecoder(std::string file, Tables tables) : file_(std::move(file)), tables_(std::move(tables)) { Seek(0); }

    bool DecodeBlock(std::vector<int32_t>& block) override {
        // A block may complete no frame at all, so blocks are read until there are samples. An
        // incomplete block or an unknown mode ends the sound.
        while (block.empty()) {
            if (next_ + kBlockBytes > file_.size()) return false;
            const Block header(file_, next_);
            if (!header.mode) return false;
            if (header.mode != mode_) pending_.clear();  // the rest of a frame in the previous mode
            mode_ = header.mode;
            DecodeFrames(header.frames, block);
            // Only moved on after decoding, because DecodeFrames finds its bytes relative to the
            // current block.
            next_ += kBlockBytes;
        }
        return true;
    }

    // The output depends on all earlier frames, so decoding always restarts at the beginning.
    int64_t Seek(int64_t) override {
        // The first byte of the file is the number of blocks that its header takes: 2 means that
        // the sound begins at byte 1024.
        next_ = static_cast<uint8_t>(file_[0]) * kBlockBytes;
        mode_ = nullptr;
        pending_.clear();
        history_.fill(0);
        filter_.fill(0);
        last_ = 0;
        return 0;
    }

private:
    // The last frame of a block may end in the next block, whose header doesn't count it again.
    void DecodeFrames(int frames, std::vector<int32_t>& block) {
        size_t at = kBlockHeaderBytes;
        // Adds bytes of this block to the pending frame and decodes it once complete. If the block
        // ends first, it returns false and keeps the bytes for the next block.
        const auto fill = [&] {
            while (pending_.size() < mode_->frameBytes && at < kBlockBytes)
                pending_.push_back(ByteAt(file_, next_ + at++));
            if (pending_.size() < mode_->frameBytes) return false;
            DecodeFrame(block);
            pending_.clear();
            return true;
        };
        // The frame carried over comes first, and isn't counted in `frames`.
        if (!pending_.empty()) fill();
        for (int i = 0; i < frames && at < kBlockBytes && fill();) ++i;
    }

    void DecodeFrame(std::vector<int32_t>& block) {
        // The tables are stored in the order of kModes, so the place of the mode there is also
        // their index.
        const ModeTables& tables = tables_[static_cast<size_t>(mode_ - kModes)];
        LBitReader bits(pending_.data(), pending_.size());
        std::array<double, kMostReflections> reflections{};
        size_t order = 0;
        // The first bit count of 0 ends the list, which gives a filter of order 14 in mode 0 and
        // 16 in mode 6.
        for (; order < kMostReflections && mode_->reflectionBits[order] > 0; ++order)
            reflections[order] = tables.reflections[order][bits.Read(mode_->reflectionBits[order])];

        std::array<Subframe, kSubframes> subframes;
        for (Subframe& subframe : subframes) {
            if (mode_->lagBits > 0) subframe.lag = static_cast<int>(bits.Read(mode_->lagBits));
            subframe.gain = tables.pitchGains[bits.Read(mode_->gainBits)];
            // The position code has 31 or 40 bits and is read in two parts, the upper 15 or 24
            // bits first.
            const int64_t high = bits.Read(mode_->positionBits - 16);
            subframe.positions = high << 16 | bits.Read(16);
            subframe.pulseGain = tables.pulseGains[bits.Read(kPulseGainBits)];
            for (size_t i = 0; i < mode_->pulses; ++i)
                subframe.amplitudes[i] = mode_->amplitudes[bits.Read(kAmplitudeBits)];
        }
        // The common lag code follows the last subframe. That is why all subframes are parsed
        // before any is turned into sound.
        if (mode_->lagBits == 0) SplitLags(bits.Read(24), subframes);

        // No real lag is 0, so this tells GetLag that there is no earlier subframe. Each frame
        // starts anew in this way.
        int lag = 0;
        for (const Subframe& subframe : subframes) {
            lag = GetLag(subframe.lag, lag);
            std::array<double, kMostPositions> excitation = Excite(subframe, lag);
            for (size_t i = 0; i < mode_->subframe; ++i) {
                // A tenth of the previous output is added to each sample, which softens the high
                // tones. last_ carries over between frames so that no step is heard where they
                // meet.
                last_ = 0.1 * last_ + Filter(excitation[i], reflections, order);
                // Rounds to a whole number within 16 bits; the factor 16 is the same scale as in
                // the ADPCM codecs.
                block.push_back(static_cast<int32_t>(std::clamp(std::floor(last_ + 0.5), -32767.0, 32767.0)) * 16);
            }
        }
    }

    struct Subframe {
        int lag = 0;
        double gain = 0, pulseGain = 0;
        int64_t positions = 0;
        std::array<double, kMostPulses> amplitudes{};
    };

    // The code is a number with mixed bases: the first lag has 186 - 36 + 1 = 151 possible values,
    // each later one 48. Code 765 = 10 + 151 * 5 gives 10, 5, 0 and 0. All combinations, 151 * 48
    // * 48 * 48 = 16699392, fit in 24 bits.
    void SplitLags(uint32_t code, std::array<Subframe, kSubframes>& subframes) const {
        uint32_t range = static_cast<uint32_t>(mode_->longestLag - mode_->shortestLag + 1);
        for (Subframe& subframe : subframes) {
            subframe.lag = static_cast<int>(code % range);
            code /= range;
            range = static_cast<uint32_t>(mode_->lagWindow);
        }
    }

    // The lags of successive subframes are close to each other.
    int GetLag(int code, int before) const {
        // The first code counts from the shortest lag; later ones count from a window around the
        // lag before, moved to stay within the limits. In mode 0, after a lag of 100 the window is
        // 77 to 124, and after 186 it is 139 to 186. In mode 6 the window is as wide as the whole
        // range, so the codes always count from 45.
        if (before == 0) return mode_->shortestLag + code;
        const int half = mode_->lagWindow / 2;
        const int start = std::min(before - half, mode_->longestLag - mode_->lagWindow) + 1;
        return std::max(start, mode_->shortestLag) + code;
    }

    // Makes the input of the filter for one subframe: an echo of the input `lag` samples ago, plus
    // the pulses. It also adds the result to the history, so it must be called exactly once for
    // each subframe, in order.
    std::array<double, kMostPositions> Excite(const Subframe& subframe, int lag) {
        std::array<double, kMostPositions> excitation{};
        const size_t length = mode_->subframe;
        auto back = static_cast<size_t>(lag);
        for (size_t i = 0; i < length; ++i) {
            // The history ends where this subframe begins, so a lag shorter than the subframe
            // would read past its end. Doubling the distance repeats the last period instead: with
            // a lag of 40, sample 40 uses the same entry, 260, as sample 0.
            if (i >= back) back *= 2;
            excitation[i] = subframe.gain * history_[kMostLag + i - back];
        }
        size_t position = length;
        // Not every code stands for a placement: 7 pulses on 72 positions have 1473109704, but 31
        // bits allow more. Without the limit, a damaged code would put a pulse just behind the
        // subframe.
        int64_t code = std::min(subframe.positions, kWays[length][mode_->pulses] - 1);
        // The code numbers all placements, and is taken apart from the highest pulse down. Each
        // pulse sits at the largest position whose count of ways still fits in the code. With two
        // pulses and code 7, position 4 fits (6 ways, where 5 has 10); the remaining 1 puts the
        // other pulse at position 1. No two pulses share a position.
        for (size_t left = mode_->pulses; left > 0; --left) {
            while (kWays[position][left] > code) --position;
            code -= kWays[position][left];
            excitation[position] += subframe.pulseGain * subframe.amplitudes[mode_->pulses - left];
        }
        // Drops the oldest samples and appends the new ones, pulses included, so that later echoes
        // repeat both. The history always ends with the latest sample.
        std::copy(history_.begin() + static_cast<ptrdiff_t>(length), history_.end(), history_.begin());
        std::copy_n(excitation.begin(), length, history_.end() - static_cast<ptrdiff_t>(length));
        return excitation;
    }

    // Runs one sample through a lattice filter, from the highest reflection to the lowest. Each
    // stage takes its part off the value and then passes its own state one place up. Going
    // downwards matters, because filter_[i + 1] must be used before it is overwritten. The order
    // must be at least 1.
    double Filter(double value, const std::array<double, kMostReflections>& reflections, size_t order) {
        value -= reflections[order - 1] * filter_[order - 1];
        for (size_t i = order - 1; i-- > 0;) {
            value -= reflections[i] * filter_[i];
            filter_[i + 1] = filter_[i] + reflections[i] * value;
        }
        if (!std::isfinite(value) || std::abs(value) > 1e12) value = 0;  // only happens with damaged tables or files
        return filter_[0] = value;
    }

    const std::string file_;
    const Tables tables_;
    size_t next_ = 0;  // the position of the next block
    const Mode* mode_ = nullptr;
    std::vector<uint8_t> pending_;  // the bytes of an incomplete frame
    std::array<double, kMostLag> history_;
    std::array<double, kMostReflections> filter_;
    double last_ = 0;
};

}  // namespace

std::string GetDssTablesPath() { return JoinPath(GetComponentsFolder(), "ds2_tables.txt"); }

LSoundSource OpenDssReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    // The whole file is kept in memory, which is why its size is limited.
    if (file.Size() > kMostBytes) return MakeFailedSoundSource(LSoundStatus::Malformed);
    std::string bytes(static_cast<size_t>(file.Size()), 0);
    bytes.resize(file.ReadBytes(bytes.data(), bytes.size()));
    // A first byte of 0 would make the file header itself the first block of sound.
    if (bytes.size() < kBlockBytes || bytes.compare(1, 3, "ds2") != 0 || bytes[0] == 0)
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    int64_t length = 0;
    const Mode* last = nullptr;
    // Adds up the length from the block headers alone. It stops where DecodeBlock would, at an
    // incomplete block or an unknown mode.
    for (size_t at = static_cast<uint8_t>(bytes[0]) * kBlockBytes; at + kBlockBytes <= bytes.size();
         at += kBlockBytes) {
        const Block block(bytes, at);
        if (!block.mode) break;
        // The most frames that can begin in a block: 506 / 41 + 1 = 13 in mode 0 and 10 in mode 6.
        // A damaged count thus can't inflate the length.
        const size_t most = (kBlockBytes - kBlockHeaderBytes) / block.mode->frameBytes + 1;
        length += static_cast<int64_t>(std::min<size_t>(block.frames, most) * block.mode->FrameSamples());
        last = block.mode;
    }
    if (!last) return MakeFailedSoundSource(LSoundStatus::Malformed);
    Tables tables;
    // Checked last, so a damaged recording is reported as such even if the tables aren't
    // installed.
    if (!ReadTables(tables)) return MakeFailedSoundSource(LSoundStatus::NoInput);
    return MakeDecoderSource({.sampleRate = last->sampleRate, .channels = 1, .length = length},
                             std::make_unique<LDssDecoder>(std::move(bytes), std::move(tables)));
}
