// Reads MP3 files. All frames are counted when a file is opened, because the stored length and bit rate are often
// wrong, and seeking needs the positions of the frames.
#include <algorithm>
#include <string_view>
#include <utility>

#include "audio/core/process.h"
#include "audio/files/file_window.h"
#include "audio/files/readers.h"
#include "audio/mp3/frame_decoder.h"

namespace {

constexpr int kDecoderDelay = 529;          // the number of samples that the decoder returns before the first real one
constexpr int64_t kRunUp = 25;              // the number of earlier frames that the shortest frames need to be complete
constexpr size_t kLongestFreeFrame = 4608;  // in bytes
constexpr int kFramesToTrust = 3;           // the number of successive frames that must follow the first one
constexpr size_t kTagBytes = 128;           // a tag at the end of the file with title and artist
constexpr int64_t kMostUnusableFrames = 1000;  // the most frames to skip at the start

// Finds frames in a file, starting at any position.
class FrameFinder {
public:
    struct Frame {
        LMp3FrameHeader header;
        uint64_t start = 0;
        size_t bytes = 0;

        uint64_t End() const { return start + bytes; }
    };

    FrameFinder(LFile file, uint64_t start, uint64_t end)
        : window_(std::move(file)), end_(std::min(end, window_.Size())) {
        if (end_ > start + kTagBytes && AsText(window_.Bytes(end_ - kTagBytes, 3)) == "TAG") end_ -= kTagBytes;
        for (start = SkipTags(window_, start); start < end_; start++) {
            const auto header = ReadMp3FrameHeader(window_.Bytes(start, kMp3HeaderBytes));
            if (!header) continue;
            first_ = {*header, start};
            if (header->bitrate ? StartsStream() : FindFreeBytes()) return;
        }
        first_ = {};
    }

    const Frame& First() const { return first_; }  // has 0 bytes if there is no frame
    std::span<const uint8_t> Bytes(const Frame& frame) { return window_.Bytes(frame.start, frame.bytes); }

    // Skips anything between frames. Returns false at the end.
    bool FindNext(Frame& frame) {
        const uint64_t expected = frame.End();
        for (uint64_t start = expected; start + kMp3HeaderBytes <= end_; start++) {
            const auto header = ReadMp3FrameHeader(window_.Bytes(start, kMp3HeaderBytes));
            if (!header || !header->Matches(first_.header)) continue;
            const Frame next{*header, start, header->FrameBytes(freeBytes_)};
            if (next.End() > end_ || (start != expected && !IsFollowed(next))) continue;
            frame = next;
            return true;
        }
        return false;
    }

private:
    // True if `count` frames follow this one, or as many as fit into the file. Any four bytes can look like a header by
    // chance, but not several times at the right distance.
    bool IsFollowed(Frame frame, int count = 1) {
        if (frame.End() > end_) return false;
        for (; count > 0 && frame.End() + kMp3HeaderBytes <= end_; count--) {
            const auto next = ReadMp3FrameHeader(window_.Bytes(frame.End(), kMp3HeaderBytes));
            if (!next || !next->Matches(frame.header)) return false;
            frame = {*next, frame.End(), next->FrameBytes(freeBytes_)};
        }
        return true;
    }

    // Requires several frames, since images in tags and files of other formats often contain something that looks like
    // one or two.
    bool StartsStream() {
        first_.bytes = first_.header.FrameBytes(freeBytes_);
        return IsFollowed(first_, kFramesToTrust);
    }

    // In free format, the length of a frame is the distance to the next header.
    bool FindFreeBytes() {
        const uint64_t last = std::min(end_, first_.start + kLongestFreeFrame);
        for (uint64_t next = first_.start + kMp3HeaderBytes; next < last; next++) {
            const auto header = ReadMp3FrameHeader(window_.Bytes(next, kMp3HeaderBytes));
            if (!header || !header->Matches(first_.header)) continue;
            freeBytes_ = size_t(next - first_.start) - first_.header.isPadded;
            if (StartsStream()) return true;
        }
        return false;
    }

    LFileWindow window_;
    uint64_t end_;
    Frame first_;
    size_t freeBytes_ = 0;
};

// The positions of frames at regular distances, from which any other frame is found quickly.
class LMp3SeekTable {
public:
    using Frame = FrameFinder::Frame;

    void Add(const Frame& frame) {
        if (frames_++ % kStep == 0) entries_.push_back(frame);
    }
    int64_t Frames() const { return frames_; }

    Frame Find(FrameFinder& finder, int64_t number) const {
        Frame frame = entries_[size_t(number / kStep)];
        for (int64_t i = number % kStep; i > 0; i--) finder.FindNext(frame);
        return frame;
    }

private:
    static constexpr int64_t kStep = 32;

    std::vector<Frame> entries_;
    int64_t frames_ = 0;
};

class LMp3Reader : public LSoundDecoder {
public:
    LMp3Reader(LFile file, uint64_t start, uint64_t end) : finder_(std::move(file), start, end) {
        Frame frame = finder_.First();
        if (!frame.bytes) return;
        header_ = frame.header;
        int64_t padding = 0;
        if (ReadInfoFrame(frame, padding) && !finder_.FindNext(frame)) return;
        unusableFrames_ = CountUnusableFrames(frame);
        do seekTable_.Add(frame);
        while (finder_.FindNext(frame));
        const int64_t frames = seekTable_.Frames() - unusableFrames_;
        length_ = std::max<int64_t>(frames * header_.Samples() - encoderDelay_ - padding, 0);
        Seek(0);
    }

    LDecodedSound GetSound() const { return {header_.SampleRate(), header_.Channels(), length_, kUnknownPeak}; }

    bool DecodeBlock(std::vector<int32_t>& block) override {
        while (next_ < seekTable_.Frames()) {
            const int64_t early = -StartOf(next_);
            DecodeNext(block);
            if (early >= header_.Samples()) continue;
            if (early > 0) block.erase(block.begin(), block.begin() + early * header_.Channels());
            return true;
        }
        return false;
    }

    int64_t Seek(int64_t frame) override {
        const int64_t target = (frame + Delay()) / header_.Samples() + unusableFrames_;
        if (target >= seekTable_.Frames()) return -1;
        next_ = std::max<int64_t>(target - kRunUp, 0);
        frame_ = seekTable_.Find(finder_, next_);
        decoder_.Reset();
        std::vector<int32_t> unheard;
        while (next_ < target) DecodeNext(unheard);
        return std::max<int64_t>(StartOf(next_), 0);
    }

private:
    using Frame = FrameFinder::Frame;

    int64_t Delay() const { return kDecoderDelay + encoderDelay_; }
    int64_t StartOf(int64_t frame) const { return (frame - unusableFrames_) * header_.Samples() - Delay(); }

    void DecodeNext(std::vector<int32_t>& block) {
        const int channels = frame_.header.Channels();
        block.resize(size_t(header_.Samples()) * channels);
        decoder_.DecodeFrame(frame_.header, finder_.Bytes(frame_), block.data());
        if (channels < header_.Channels()) {
            block.resize(block.size() * 2);
            for (size_t i = block.size(); i-- > 0;) block[i] = block[i / 2];
        } else if (channels > header_.Channels()) {
            for (size_t i = 0; i < block.size() / 2; i++) block[i] = (block[2 * i] + block[2 * i + 1]) / 2;
            block.resize(block.size() / 2);
        }
        if (++next_ < seekTable_.Frames()) finder_.FindNext(frame_);
    }

    // Encoders may begin with a silent frame that tells how much silence they have added at both ends.
    bool ReadInfoFrame(const Frame& frame, int64_t& padding) {
        const std::string_view bytes = AsText(finder_.Bytes(frame));
        const std::string_view info = bytes.substr(std::min(bytes.size(), 4 + header_.SideInfoBytes()));
        if (info.starts_with("VBRI") || bytes.substr(std::min<size_t>(bytes.size(), 36)).starts_with("VBRI"))
            return true;
        if (!info.starts_with("Xing") && !info.starts_with("Info")) return false;
        const std::string_view encoder = info.substr(std::min<size_t>(info.size(), 120));
        if (encoder.size() < 24 || !(encoder.starts_with("LAME") || encoder.starts_with("Lav"))) return true;
        const auto byte = [&](size_t i) { return int(uint8_t(encoder[i])); };
        encoderDelay_ = byte(21) << 4 | byte(22) >> 4;
        padding = (byte(22) & 15) << 8 | byte(23);
        return true;
    }

    // Counts the frames at the start that can't be decoded. If the file is a part of a longer stream, its first frames
    // need data that is missing.
    int64_t CountUnusableFrames(Frame frame) {
        std::vector<int32_t> unheard(size_t(header_.Samples()) * 2);
        for (int64_t count = 0; count < kMostUnusableFrames; count++) {
            if (decoder_.DecodeFrame(frame.header, finder_.Bytes(frame), unheard.data())) return count;
            if (!finder_.FindNext(frame)) break;
        }
        return 0;
    }

    FrameFinder finder_;
    LMp3FrameHeader header_;  // of the first frame
    int encoderDelay_ = 0;
    int64_t unusableFrames_ = 0;  // the number of frames at the start that can't be decoded
    LMp3SeekTable seekTable_;
    int64_t length_ = 0;

    LMp3FrameDecoder decoder_;
    Frame frame_;  // the next frame and its index
    int64_t next_ = 0;
};

}  // namespace

LSoundSource OpenMp3Data(LFile file, uint64_t bytes) {
    const uint64_t start = file.Tell();
    auto reader = std::make_unique<LMp3Reader>(std::move(file), start, start + std::min(bytes, UINT64_MAX - start));
    const LDecodedSound sound = reader->GetSound();
    if (sound.length <= 0) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return MakeDecoderSource(sound, std::move(reader));
}

LSoundSource OpenMp3Reader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    return OpenMp3Data(std::move(file));
}
