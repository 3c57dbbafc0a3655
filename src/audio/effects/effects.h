// The sound effects that users can choose, with their settings and presets. Apply returns the source that processes the
// sound (see audio/core/effect.h).
//
//   LSoundEchoEffect echo(50, 400);
//   sound = echo.Apply(sound);
#pragma once

#include "audio/core/effect.h"

class LSoundAmplifyEffect : public LSoundTableEffect {
public:
    explicit LSoundAmplifyEffect(double percent = 100);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundAmplifyEffect>(*this); }
};

// Repeats the sound after a delay, again and again. Each repetition has `percent` of the previous level.
class LSoundEchoEffect : public LSoundTableEffect {
public:
    explicit LSoundEchoEffect(double percent = 50, double milliseconds = 1000);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundEchoEffect>(*this); }
};

// Adds the reverberation of a room. `roomLevel` is the level of the reverberation and `ownLevel` that of the sound
// itself, both in dB.
class LSoundReverbEffect : public LSoundTableEffect {
public:
    explicit LSoundReverbEffect(double decayMilliseconds = 100, double diffusionPercent = 20, double roomLevel = 0,
                                double ownLevel = 0);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundReverbEffect>(*this); }
};

// Adds two copies of the sound with varying delays. The delays change by up to `depthPercent`, `hertz` times a second.
class LSoundChorusEffect : public LSoundTableEffect {
public:
    explicit LSoundChorusEffect(double delayMilliseconds = 40, double hertz = 0.5, double depthPercent = 5,
                                double gainPercent = 70);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundChorusEffect>(*this); }
};

// Like the chorus, but with one copy and short delays: a comb filter that sweeps through the spectrum.
class LSoundFlangerEffect : public LSoundTableEffect {
public:
    explicit LSoundFlangerEffect(double delayMilliseconds = 5, double hertz = 0.5, double depthPercent = 70,
                                 double gainPercent = 60);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundFlangerEffect>(*this); }
};

// Reduces differences of loudness. Between `threshold` and `limit`, 1 dB more at the input gives only 1 - `slope` dB
// more at the output; above the limit, the output doesn't become louder. Quieter sounds are raised by the amount that
// is taken from sounds at the limit. 0 dB is a quarter of full scale.
class LSoundCompressorEffect : public LSoundTableEffect {
public:
    explicit LSoundCompressorEffect(double threshold = -48, double slope = 1, double attackMilliseconds = 20,
                                    double limit = 12, double releaseMilliseconds = 500);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundCompressorEffect>(*this); }
    LSoundEffectParamInfo GetParameterInfo(int number) const override;
};

// Distorts the waveform: it becomes steeper near 0, and flatter above `level`. 0 dB is a quarter of full scale.
class LSoundDistortionEffect : public LSoundTableEffect {
public:
    explicit LSoundDistortionEffect(double degreePercent = 50, double level = -8, int mixPercent = 100);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundDistortionEffect>(*this); }

private:
    int mixPercent_;  // the share of the distorted sound; the rest is the original sound
};

class LSoundLowPassEffect : public LSoundTableEffect {
public:
    explicit LSoundLowPassEffect(double hertz = 1600);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundLowPassEffect>(*this); }
};

class LSoundHighPassEffect : public LSoundEffect {
public:
    explicit LSoundHighPassEffect(int hertz) : hertz_(hertz) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    int hertz_;
};

// Splits the sound into four bands, and mutes the bands that aren't louder than the noise. `level` is the noise level
// in dB.
class LSoundNoiseRemovalEffect : public LSoundEffect {
public:
    explicit LSoundNoiseRemovalEffect(int level) : level_(level) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    int level_;
};
