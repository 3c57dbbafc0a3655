// A sound that can be read: a file, a decoder, an effect, the mix of a composition. Sources form chains, in which each
// source reads from the previous one.
//
//   LSoundSource sound = OpenWaveReader(path);
//   if (!sound->IsUsable()) ...
//   ConvertSoundSource(48000, 2, sound);  // in convert.h
//   sound->SetPosition(frame);
//   sound->Read(samples, frames);
//
// Samples are 32-bit and interleaved: a frame holds one sample of each channel. Full scale is 2^19. Samples may exceed
// it: a mix can be louder for a while, and is limited at the end of the chain.
// Only one thread at a time may use a source.
#pragma once

#include <concepts>
#include <cstdint>

#include "corelib/base/counted.h"

constexpr int32_t kPeak16Bit = 0x7FFF0;     // the greatest sample that a 16-bit file can hold
constexpr int32_t kUnknownPeak = 0x200000;  // the peak of sources that may become louder than their input

// The usual number of frames to read at once. Read also accepts more, and divides them into blocks.
constexpr int64_t kSoundBlock = 8192;

enum class LSoundStatus : uint8_t {
    Working = 0,
    Silence = 1,          // the shared silent source
    NoInput = 2,          // the source from which this one reads isn't usable
    Malformed = 3,        // also for an impossible sample rate or number of channels
    CannotOpen = 4,       // the file can't be opened
    UnknownEncoding = 5,  // another decoder may support it
    Enciphered = 6,
    UnknownCompression = 7,  // no decoder supports it
    TooManyBlocks = 8,
    NoDescription = 19,  // the file needs a description beside it, which is missing
};

enum class LSoundQuery : int32_t {
    AddDelay = 1,   // adds the number of frames that the chain has read ahead, counted at the first source
    ReadAhead = 4,  // returns the number of frames that the last stage with a delay has read but not returned yet
    // Converts a number of frames read from this source to the difference that they make in GetPosition.
    MapToPosition = 6,
    AddMemory = 7,  // adds the number of frames for which earlier sound can still be heard, for example as an echo
};

class LSoundSourceBase : public LCounted {
public:
    int32_t GetSampleRate() const { return sampleRate_; }
    uint8_t GetChannels() const { return channels_; }
    int32_t GetPeak() const { return peak_; }  // no sample has a greater absolute value
    LSoundStatus GetStatus() const { return status_; }
    bool IsUsable() const { return status_ == LSoundStatus::Working; }  // an unusable source is silent

    // Some sources have to work before the first Read. Each call does this for some milliseconds, and returns true if
    // nothing is left. Read does it itself, but the caller may not want to wait that long.
    virtual bool Prepare() { return true; }
    // Always fills the whole block and advances the position by `frames`. Before the start and after the end, the sound
    // is silent.
    virtual void Read(int32_t* samples, int64_t frames) = 0;
    virtual int64_t GetPosition() const = 0;        // the next frame that Read returns
    virtual int64_t GetLength() const = 0;          // in frames; for a growing sound, the frames available now
    virtual void SetPosition(int64_t /*frame*/) {}  // `frame` may lie before the start

    // False if no source of the chain has an answer.
    virtual bool Control(LSoundQuery /*query*/, int64_t& /*value*/) const { return false; }
    virtual bool IsGrowing() const { return false; }  // true while the sound is being recorded
    virtual void WaitForData(uint32_t milliseconds);  // call it at the end of a growing sound, before reading again

protected:
    LSoundSourceBase(int32_t sampleRate, int channels, int32_t peak, LSoundStatus status = LSoundStatus::Working);

    // Impossible values are replaced by 44100 or 1, and make the source unusable.
    void SetSampleRate(int32_t sampleRate);
    void SetChannels(int channels);
    void SetPeak(int32_t peak) { peak_ = peak; }
    void SetStatus(LSoundStatus status) { status_ = status; }

private:
    int32_t sampleRate_ = 44100;
    int32_t peak_;
    uint8_t channels_ = 1;
    LSoundStatus status_;
};

// A reference to a source. It is never null: without a source, it refers to the silent one.
class LSoundSource {
public:
    LSoundSource() : LSoundSource(nullptr) {}
    explicit(false) LSoundSource(LSoundSourceBase* source);
    template <std::derived_from<LSoundSourceBase> Source>
    explicit(false) LSoundSource(const LCountedPtr<Source>& source) : LSoundSource(source.get()) {}
    LSoundSource(const LSoundSource&) = default;  // also used for moves, so that no reference becomes null
    LSoundSource& operator=(const LSoundSource&) = default;

    void Reset() { *this = LSoundSource(); }

    LSoundSourceBase* get() const { return source_.get(); }
    LSoundSourceBase* operator->() const { return source_.get(); }
    LSoundSourceBase& operator*() const { return *source_; }
    bool operator==(const LSoundSource& other) const { return source_ == other.source_; }

private:
    LCountedPtr<LSoundSourceBase> source_;
};

// Returns a silent source whose status tells why a file can't be played.
LSoundSource MakeFailedSoundSource(LSoundStatus status);

// A source that reads from another one and has the same format. Subclasses implement Read; everything else is forwarded
// to the input.
class LSoundSourceFilter : public LSoundSourceBase {
public:
    explicit LSoundSourceFilter(LSoundSource input);

    bool Prepare() override { return input_->Prepare(); }
    int64_t GetPosition() const override { return input_->GetPosition(); }
    int64_t GetLength() const override { return input_->GetLength(); }
    void SetPosition(int64_t frame) override { input_->SetPosition(frame); }
    bool Control(LSoundQuery query, int64_t& value) const override { return input_->Control(query, value); }
    bool IsGrowing() const override { return input_->IsGrowing(); }
    void WaitForData(uint32_t milliseconds) override { input_->WaitForData(milliseconds); }

protected:
    const LSoundSource input_;
};
