// A sound that can be read: a file, a decoder, an effect, the mix of a composition. Sources form chains, in which each
// one reads from the one before.
//
//   LSoundSource sound = OpenWaveReader(path);
//   if (!sound->IsUsable()) ...
//   ConvertSoundSource(48000, 2, sound);  // of convert.h
//   sound->SetPosition(frame);
//   sound->Read(samples, frames);
//
// Samples are 32-bit and interleaved: a frame holds one of each channel. Full scale is 2^19. There is room above it: a
// mix may be louder for a while, and is limited at its end.
// One thread at a time drives a source.
#pragma once

#include <concepts>
#include <cstdint>

#include "corelib/base/counted.h"

constexpr int32_t kPeak16Bit = 0x7FFF0;     // the loudest that a file of 16 bits holds
constexpr int32_t kUnknownPeak = 0x200000;  // of a source that may get louder than its input

// The usual number of frames to read at once. Sources also take larger blocks, and divide them.
constexpr int64_t kSoundBlock = 8192;

enum class LSoundStatus : uint8_t {
    Working = 0,
    Silence = 1,          // the shared silent source
    NoInput = 2,          // what this source reads from can't be used
    Malformed = 3,        // also a rate or a channel count that makes no sense
    CannotOpen = 4,       // the file
    UnknownEncoding = 5,  // another decoder may know it
    Enciphered = 6,
    UnknownCompression = 7,  // nobody does
    TooManyBlocks = 8,
    NoDescription = 19,  // of a file that doesn't tell its format itself
};

enum class LSoundQuery : int32_t {
    AddDelay = 1,       // adds the frames that the chain has read ahead, counted at its innermost source
    ReadAhead = 4,      // the frames that the last stage with a delay has read and not yet given
    MapToPosition = 6,  // turns a number of frames as read here into as many as GetPosition counts for them
    AddMemory = 7,      // adds the frames for which a sound goes on to be heard in what follows: echoes, for example
};

class LSoundSourceBase : public LCounted {
public:
    int32_t GetSampleRate() const { return sampleRate_; }
    uint8_t GetChannels() const { return channels_; }
    int32_t GetPeak() const { return peak_; }  // no sample is further from 0
    LSoundStatus GetStatus() const { return status_; }
    bool IsUsable() const { return status_ == LSoundStatus::Working; }  // else it is silent

    // Always fills the whole block and moves on by `frames`. Before the start and after the end there is silence.
    virtual void Read(int32_t* samples, int64_t frames) = 0;
    virtual int64_t GetPosition() const = 0;        // the next frame to be read
    virtual int64_t GetLength() const = 0;          // in frames; of a growing sound, those available now
    virtual void SetPosition(int64_t /*frame*/) {}  // may lie before the start

    virtual bool Control(LSoundQuery /*query*/, int64_t& /*value*/) const { return false; }  // false: nobody answered
    virtual bool IsGrowing() const { return false; }  // it is still being recorded
    virtual void WaitForData(uint32_t milliseconds);  // at the end of a growing sound, before the next try

protected:
    LSoundSourceBase(int32_t sampleRate, int channels, int32_t peak, LSoundStatus status = LSoundStatus::Working);

    // An impossible value becomes 44100 or 1, and makes the source unusable.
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

// A reference to a source that is never null: by default it is the silent one.
class LSoundSource {
public:
    LSoundSource() : LSoundSource(nullptr) {}
    explicit(false) LSoundSource(LSoundSourceBase* source);
    template <std::derived_from<LSoundSourceBase> Source>
    explicit(false) LSoundSource(const LCountedPtr<Source>& source) : LSoundSource(source.get()) {}
    LSoundSource(const LSoundSource&) = default;  // moving copies, too: nothing is left empty
    LSoundSource& operator=(const LSoundSource&) = default;

    void Reset() { *this = LSoundSource(); }

    LSoundSourceBase* get() const { return source_.get(); }
    LSoundSourceBase* operator->() const { return source_.get(); }
    LSoundSourceBase& operator*() const { return *source_; }
    bool operator==(const LSoundSource& other) const { return source_ == other.source_; }

private:
    LCountedPtr<LSoundSourceBase> source_;
};

LSoundSource MakeFailedSoundSource(LSoundStatus status);  // silent; its status tells why a file can't be played

// A source that reads from another one, in its format. Everything but Read is passed on to the other one.
class LSoundSourceFilter : public LSoundSourceBase {
public:
    explicit LSoundSourceFilter(LSoundSource input);

    int64_t GetPosition() const override { return input_->GetPosition(); }
    int64_t GetLength() const override { return input_->GetLength(); }
    void SetPosition(int64_t frame) override { input_->SetPosition(frame); }
    bool Control(LSoundQuery query, int64_t& value) const override { return input_->Control(query, value); }
    bool IsGrowing() const override { return input_->IsGrowing(); }
    void WaitForData(uint32_t milliseconds) override { input_->WaitForData(milliseconds); }

protected:
    const LSoundSource input_;
};
