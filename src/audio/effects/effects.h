// The sound effects that users choose: their settings, presets and stored form. Apply gives the source that processes
// the sound (audio/core/effect.h).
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

// Repeats the sound after a delay, again and again. Each repetition has a percentage of the level of the one before.
class LSoundEchoEffect : public LSoundTableEffect {
public:
    explicit LSoundEchoEffect(double percent = 50, double milliseconds = 1000);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundEchoEffect>(*this); }
};

// The echo of a room. The levels, in dB, are those of the echo and of the sound itself.
class LSoundReverbEffect : public LSoundTableEffect {
public:
    explicit LSoundReverbEffect(double decayMilliseconds = 100, double diffusionPercent = 20, double roomLevel = 0,
                                double ownLevel = 0);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundReverbEffect>(*this); }
};

// Adds two copies of the sound with varying delays: by `depthPercent` of the delay, `hertz` times a second.
class LSoundChorusEffect : public LSoundTableEffect {
public:
    explicit LSoundChorusEffect(double delayMilliseconds = 40, double hertz = 0.5, double depthPercent = 5,
                                double gainPercent = 70);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundChorusEffect>(*this); }
};

// The same with one copy and short delays: a comb filter that sweeps through the spectrum.
class LSoundFlangerEffect : public LSoundTableEffect {
public:
    explicit LSoundFlangerEffect(double delayMilliseconds = 5, double hertz = 0.5, double depthPercent = 70,
                                 double gainPercent = 60);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundFlangerEffect>(*this); }
};

// Between `threshold` and `limit` a sound that gets 1 dB louder comes out louder by 1 - `slope` dB; above the limit it
// doesn't. Quieter sounds are lifted by as much as those at the limit lose. 0 dB is a quarter of full scale.
class LSoundCompressorEffect : public LSoundTableEffect {
public:
    explicit LSoundCompressorEffect(double threshold = -48, double slope = 1, double attackMilliseconds = 20,
                                    double limit = 12, double releaseMilliseconds = 500);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundCompressorEffect>(*this); }
    LSoundEffectParamInfo GetParameterInfo(int number) const override;
};

// Bends the wave: steeper near 0, flatter above the level. 0 dB is a quarter of full scale.
class LSoundDistortionEffect : public LSoundTableEffect {
public:
    explicit LSoundDistortionEffect(double degreePercent = 50, double level = -8, int mixPercent = 100);
    LSoundSource Apply(const LSoundSource& input) const override;
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<LSoundDistortionEffect>(*this); }

private:
    int mixPercent_;  // of the bent wave; the rest is the sound as it came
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

// Splits the sound into four bands, and mutes those that aren't louder than the noise. Its level is in dB.
class LSoundNoiseRemovalEffect : public LSoundEffect {
public:
    explicit LSoundNoiseRemovalEffect(int level) : level_(level) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    int level_;
};
