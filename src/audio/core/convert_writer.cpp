/*
 * Adapts a writer to another sample rate or channel count by wrapping it in writers that convert
 * each block and pass it on. The channel wrapper works frame by frame and holds nothing back. The
 * resampling wrapper appends to a queue, which a resampling source reads, and pulls out what that
 * source can deliver so far. Finish, Truncate and the destructor end the queue to get the rest.
 * Both wrappers count frames at the caller's rate and take over failures of the inner writer.
 */
#include "audio/core/convert_writer.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "audio/core/convert.h"

namespace {

class LSoundCountingWriter : public LSoundWriter {
public:
    using LSoundWriter::LSoundWriter;

    void Write(const int32_t*, int64_t frames) override { framesWritten_ += frames; }
};

using SpreadFrame = void (*)(const int32_t* from, int32_t* to);

// `in` is the count that the caller supplies, `out` that of the wrapped writer. The mono row adds
// in 64 bits and then halves: 2000000000 twice gives 4000000000, too much for 32 bits, but the
// half fits again.
constexpr struct {
    int in, out;
    SpreadFrame spread;
} kSpreads[] = {
    {2, 1, [](const int32_t* x, int32_t* to) { to[0] = int32_t((int64_t{x[0]} + x[1]) / 2); }},
    {1, 2, [](const int32_t* x, int32_t* to) { to[0] = to[1] = x[0]; }},
    {2, 4, [](const int32_t* x, int32_t* to) { to[0] = to[2] = x[0], to[1] = to[3] = x[1]; }},
    {2, 6, [](const int32_t* x, int32_t* to) { std::fill_n(to, 6, x[0]), to[1] = x[1]; }},
};

class LSoundChannelWriter : public LSoundWriter {
public:
    LSoundChannelWriter(LSoundWriterRef writer, int channels, SpreadFrame spread)
        : LSoundWriter(writer->GetSampleRate(), channels),
          writer_(std::move(writer)),
          spread_(spread),
          buffer_(kSoundBlock * writer_->GetChannels()) {
        NoteResult();
    }

    void Write(const int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const int64_t count = std::min(frames, kSoundBlock);
            int32_t* to = buffer_.data();
            for (int64_t i = 0; i < count; i++, samples += GetChannels(), to += writer_->GetChannels())
                spread_(samples, to);
            writer_->Write(buffer_.data(), count);
            frames -= count;
        }
        NoteResult();
    }
    void Truncate(int64_t frames) override {
        writer_->Truncate(frames);
        NoteResult();
    }
    bool Finish() override {
        if (!writer_->Finish()) SetFailed();
        return !IsFailed();
    }

private:
    // Takes the count from the inner writer instead of adding up its own, so it is also right if
    // that writer already had frames, and after Truncate.
    void NoteResult() {
        framesWritten_ = writer_->GetFramesWritten();
        if (writer_->IsFailed()) SetFailed();
    }

    const LSoundWriterRef writer_;
    const SpreadFrame spread_;
    std::vector<int32_t> buffer_;
};

// A growing sound that contains the samples that were written but not yet read.
class LSoundQueue : public LSoundSourceBase {
public:
    LSoundQueue(int32_t sampleRate, int channels) : LSoundSourceBase(sampleRate, channels, kUnknownPeak) {}

    void Append(const int32_t* samples, int64_t frames) {
        samples_.insert(samples_.end(), samples, samples + frames * GetChannels());
        length_ += frames;
    }
    void End() { isGrowing_ = false; }

    // Removes what it returns, so samples_ holds only unread samples. If too few are left, the
    // rest is silence, but the position still moves by the whole request and can pass the length.
    void Read(int32_t* samples, int64_t frames) override {
        const int64_t wanted = frames * GetChannels(), count = std::min(wanted, int64_t(samples_.size()));
        std::copy_n(samples_.begin(), count, samples);
        std::fill(samples + count, samples + wanted, 0);
        samples_.erase(samples_.begin(), samples_.begin() + count);
        position_ += frames;
    }
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return length_; }
    bool IsGrowing() const override { return isGrowing_; }

private:
    std::vector<int32_t> samples_;
    int64_t position_ = 0;  // lies after the length once the end has been read
    int64_t length_ = 0;
    bool isGrowing_ = true;
};

class LSoundResamplingWriter : public LSoundWriter {
public:
    LSoundResamplingWriter(int32_t sampleRate, LSoundWriterRef writer)
        : LSoundWriter(sampleRate, writer->GetChannels()),
          writer_(std::move(writer)),
          buffer_(kSoundBlock * GetChannels()) {
        framesWritten_ = Scale(writer_->GetFramesWritten(), writer_->GetSampleRate(), sampleRate);
        if (writer_->IsFailed()) SetFailed();
        Restart();
    }
    ~LSoundResamplingWriter() override { Flush(); }

    void Write(const int32_t* samples, int64_t frames) override {
        queue_->Append(samples, frames);
        // Counts the frames accepted at this writer's rate, including those that haven't reached
        // the inner writer yet.
        framesWritten_ += frames;
        PassOn();
    }
    void Truncate(int64_t frames) override {
        if (frames >= framesWritten_) return;
        // Samples still in the queue must reach the writer before it is cut, or they would be
        // missing from the part that is kept. Ending a queue is final, so Restart makes a new one.
        Flush();
        framesWritten_ = std::max<int64_t>(frames, 0);
        writer_->Truncate(Scale(framesWritten_, GetSampleRate(), writer_->GetSampleRate()));
        Restart();
    }
    bool Finish() override {
        Flush();
        if (!writer_->Finish()) SetFailed();
        return !IsFailed();
    }

private:
    // Converts whole seconds and the remainder separately, which keeps the products small. For
    // 100000 frames from 44100 to 48000: 2 * 48000 + 11800 * 48000 / 44100 = 96000 + 12843 =
    // 108843.
    static int64_t Scale(int64_t frames, int64_t from, int64_t to) {
        return from > 0 ? frames / from * to + frames % from * to / from : 0;
    }

    void Restart() {
        queue_ = MakeCounted<LSoundQueue>(GetSampleRate(), GetChannels());
        resampled_ = LSoundResampleEffect(writer_->GetSampleRate()).Apply(queue_);
    }

    void Flush() {
        queue_->End();
        PassOn();
    }

    // Converts and writes all samples that have arrived so far.
    void PassOn() {
        // Reads only what the resampled sound already has, one block at a time. A remainder of 0
        // ends the loop by itself; a negative one would count as true, so it needs the break.
        while (const int64_t count = std::min(resampled_->GetLength() - resampled_->GetPosition(), kSoundBlock)) {
            if (count < 0) break;
            resampled_->Read(buffer_.data(), count);
            writer_->Write(buffer_.data(), count);
        }
        if (writer_->IsFailed()) SetFailed();
    }

    const LSoundWriterRef writer_;
    std::vector<int32_t> buffer_;
    LCountedPtr<LSoundQueue> queue_;
    LSoundSource resampled_;
};

LSoundWriterRef MakeChannelWriter(const LSoundWriterRef& writer, int channels) {
    if (channels == writer->GetChannels()) return writer;
    for (const auto& [in, out, spread] : kSpreads)
        if (in == channels && out == writer->GetChannels())
            return MakeCounted<LSoundChannelWriter>(writer, channels, spread);
    return MakeNullSoundWriter();
}

}  // namespace

void ConvertSoundWriter(int32_t sampleRate, int channels, LSoundWriterRef& writer) {
    // The sample rate is changed before channels are added and after channels are removed, which is faster.
    if (channels < writer->GetChannels()) writer = MakeChannelWriter(writer, channels);
    // The writer that is wrapped last gets the samples first. Mono sound for a stereo writer is
    // resampled as mono and then doubled; stereo sound for a mono writer is mixed down by the
    // wrapper added below, then resampled.
    if (sampleRate != writer->GetSampleRate()) writer = MakeCounted<LSoundResamplingWriter>(sampleRate, writer);
    writer = MakeChannelWriter(writer, channels);
}

LSoundWriterRef MakeCountingSoundWriter(int32_t sampleRate, int channels) {
    return MakeCounted<LSoundCountingWriter>(sampleRate, channels);
}
