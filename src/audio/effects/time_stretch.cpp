// A phase vocoder: transforms overlapping windows of the sound into spectra, and combines them again at other
// distances. The bins around a spectral peak belong to one tone, and keep the differences between their phases.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "audio/core/samples.h"
#include "audio/effects/fft.h"
#include "audio/effects/speed.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr int kPeakThreshold = -40;  // in dB
// As a fraction of the window; if the energy of a tone lies after it, the tone has just begun.
constexpr double kOnset = 0.7;

// Returns the phase in the range from -pi to pi.
double WrapPhase(double phase) { return phase - kTurn * std::floor(phase / kTurn + 0.5); }

// Constants and windows that the vocoders of all channels share.
struct Windows {
    LFftPlan plan;
    int bins, hop;  // half the size of a window; the output frames for each window
    double speed;
    LFftWindow shape = HannWindow(plan.Size());
    std::vector<double> fadeIn, fadeOut;  // for the current and the previous window, over one hop

    Windows(int32_t sampleRate, double wantedSpeed)
        : plan(LFftPlan::OrderForLength(sampleRate / 32)),
          bins(int(plan.Size()) / 2),
          hop(int(plan.Size()) / 8),
          speed(std::max(wantedSpeed, 1.0 / hop)) {
        for (int i = 0; i < hop; i++) {
            // The output still has the shape of the window. It is multiplied by the window again, and divided by the
            // weighted sum of the squared windows.
            const double part = double(i) / hop, current = shape[bins + i], last = shape[bins + hop + i];
            const double sum = part * current * current + (1 - part) * last * last;
            fadeIn.push_back(part * current / sum);
            fadeOut.push_back((1 - part) * last / sum);
        }
    }
};

// Stretches one channel.
class Vocoder {
public:
    explicit Vocoder(const Windows& windows) : windows_(windows), re_(windows.plan.Size()), im_(windows.plan.Size()) {
        for (auto* values : {&spectrumRe_, &spectrumIm_, &moments_, &unwrapped_, &heights_, &current_.magnitudes,
                             &current_.phases, &current_.frequencies, &current_.output})
            values->resize(windows.bins);
        for (auto* values : {&head_, &tail_, &lastTail_}) values->resize(windows.hop);
        current_.regions.resize(windows.bins);
        current_.peaks.reserve(windows.bins);
        current_.isOnset.resize(windows.bins);
        last_ = current_;
    }

    void Clear() { isFirst_ = true; }

    // Adds the next window, which begins `advance` frames after the last one. `stride` is the distance between its
    // samples.
    void Add(const int32_t* samples, int stride, int advance) {
        std::swap(current_, last_);
        std::swap(tail_, lastTail_);
        Analyse(samples, stride);
        FindFrequencies(advance);
        FindRegions();
        heights_ = current_.magnitudes;
        std::ranges::fill(current_.isOnset, 0);
        if (isFirst_)
            current_.output = current_.phases;
        else if (current_.peaks.empty() || last_.peaks.empty())
            ContinueBins();
        else
            ContinueRegions(advance);
        isFirst_ = false;
        Synthesise();
    }

    double Output(int frame) const {  // `frame` counts from the start of the hop
        return head_[frame] * windows_.fadeIn[frame] + lastTail_[frame] * windows_.fadeOut[frame];
    }

private:
    struct Spectrum {
        std::vector<double> magnitudes, phases;
        std::vector<double> frequencies;  // in radians per frame
        std::vector<double> output;       // the phases of the output
        std::vector<int> peaks;           // the indices of the peak bins
        std::vector<int> regions;         // for each bin, the index of the peak to which it belongs
        std::vector<uint8_t> isOnset;     // for each peak, 1 if its tone has just begun
    };

    double BinFrequency(int bin) const { return kTurn * bin / double(windows_.plan.Size()); }

    // Computes the frequency of a bin from the change of its phase since the last window.
    double Frequency(int bin, double lastPhase, int advance) const {
        const double expected = BinFrequency(bin) * advance;
        return BinFrequency(bin) + WrapPhase(current_.phases[bin] - lastPhase - expected) / advance;
    }

    void Analyse(const int32_t* samples, int stride) {
        // The imaginary part contains the same window, weighted by time. The centre of the window comes first, so that
        // a sound in the middle has phases near 0.
        const int size = int(re_.size()), bins = windows_.bins;
        for (int i = 0; i < size; i++) {
            const int place = i < bins ? i + bins : i - bins;
            re_[place] = windows_.shape[i] * samples[i * stride];
            im_[place] = re_[place] * i;
        }
        windows_.plan.Forward(re_.data(), im_.data());
        edges_[0] = re_[0];
        edges_[1] = re_[bins];
        // Each pair of mirrored bins is divided into the spectra of the window itself and of the weighted window.
        for (int bin = 0; bin < bins; bin++) {
            const int mirrored = bin ? size - bin : 0;
            const double re = (re_[bin] + re_[mirrored]) / 2, im = (im_[bin] - im_[mirrored]) / 2;
            const double weightedRe = (im_[bin] + im_[mirrored]) / 2, weightedIm = (re_[mirrored] - re_[bin]) / 2;
            spectrumRe_[bin] = re;
            spectrumIm_[bin] = im;
            moments_[bin] = weightedRe * re + weightedIm * im;
        }
        ToPolar(spectrumRe_.data(), spectrumIm_.data(), current_.magnitudes.data(), current_.phases.data(), bins);
    }

    void FindFrequencies(int advance) {
        for (int bin = 0; bin < windows_.bins; bin++)
            current_.frequencies[bin] = isFirst_ ? BinFrequency(bin) : Frequency(bin, last_.phases[bin], advance);
    }

    // Assigns each bin to the peak with the nearest frequency.
    void FindRegions() {
        FindSpectralPeaks(current_.magnitudes, kPeakThreshold, current_.peaks);
        const std::vector<int>& peaks = current_.peaks;
        int bin = 0;
        for (int i = 0; i + 1 < std::ssize(peaks); i++) {
            const double own = current_.frequencies[peaks[i]], next = current_.frequencies[peaks[i + 1]];
            const auto isNext = [&](double frequency) {
                return std::abs(frequency - next) <= std::abs(frequency - own);
            };
            while (bin <= peaks[i] || (bin < peaks[i + 1] && !isNext(current_.frequencies[bin])))
                current_.regions[bin++] = i;
        }
        std::fill(current_.regions.begin() + bin, current_.regions.end(), std::max(int(peaks.size()) - 1, 0));
    }

    void ContinueBins() {
        for (int bin = 0; bin < windows_.bins; bin++)
            current_.output[bin] = WrapPhase(last_.output[bin] + current_.frequencies[bin] * windows_.hop);
    }

    void ContinueRegions(int advance) {
        UnwrapPhases(current_.phases, unwrapped_.data());
        // Scales the differences between the phases around a peak.
        const double spread = 2.0 / 3 + 1 / (3 * windows_.speed);
        for (int i = 0, bin = 0; i < std::ssize(current_.peaks); i++) {
            int end = bin;
            double energy = 0, moment = 0;
            for (; end < windows_.bins && current_.regions[end] == i; end++) {
                energy += current_.magnitudes[end] * current_.magnitudes[end];
                moment += moments_[end];
            }
            const int peak = current_.peaks[i], lastRegion = last_.regions[peak], lastPeak = last_.peaks[lastRegion];
            const double frequency = Frequency(peak, last_.phases[lastPeak], advance);
            const double phase = WrapPhase(last_.output[lastPeak] + frequency * windows_.hop);
            const bool isOnset = moment > kOnset * double(re_.size()) * energy;
            current_.isOnset[i] = isOnset;
            for (; bin < end; bin++) {
                double& output = current_.output[bin];
                if (isOnset) {  // the earlier sound continues until the new tone is near the middle of the window
                    output = WrapPhase(last_.output[bin] + last_.frequencies[bin] * windows_.hop);
                    heights_[bin] = last_.magnitudes[bin];
                } else if (last_.isOnset[lastRegion]) {
                    output = current_.phases[bin];
                } else {
                    output = phase + (unwrapped_[bin] - unwrapped_[peak]) * spread;
                }
                current_.frequencies[bin] = frequency;
            }
        }
    }

    void Synthesise() {
        const int bins = windows_.bins, hop = windows_.hop;
        FromPolar(heights_.data(), current_.output.data(), re_.data(), im_.data(), bins);
        re_[0] = edges_[0];
        re_[bins] = edges_[1];
        im_[0] = im_[bins] = 0;
        CompleteSpectrum(re_.data(), im_.data(), re_.size());
        windows_.plan.Inverse(re_.data(), im_.data());
        std::copy_n(re_.begin(), hop, head_.begin());
        std::copy_n(re_.begin() + hop, hop, tail_.begin());
    }

    const Windows& windows_;
    bool isFirst_ = true;
    Spectrum current_, last_;
    std::vector<double> head_, tail_, lastTail_;  // the first and second hop after the middle of a window

    std::vector<double> re_, im_;
    std::vector<double> spectrumRe_, spectrumIm_;  // the lower half of the spectrum
    std::vector<double> moments_;    // the energy of each bin, multiplied by the place in the window where it occurs
    std::vector<double> unwrapped_;  // the phases of the input without jumps
    std::vector<double> heights_;    // the magnitudes of the output
    double edges_[2] = {};           // the real values of the lowest and the highest frequency, which have no phase
};

class LSoundTimeStretchSource : public LSoundSourceFilter {
public:
    LSoundTimeStretchSource(const LSoundSource& input, double speed)
        : LSoundSourceFilter(input),
          windows_(GetSampleRate(), speed),
          vocoders_(GetChannels(), Vocoder(windows_)),
          window_(windows_.plan.Size() * GetChannels()),
          position_(int64_t(double(input->GetPosition()) / speed)),
          given_(windows_.hop) {
        SetPeak(std::max(GetPeak(), kUnknownPeak));
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            if (given_ == windows_.hop) NextHop();
            const int64_t count = std::min<int64_t>(frames, windows_.hop - given_);
            for (int64_t i = 0; i < count; i++, given_++)
                for (const Vocoder& vocoder : vocoders_)
                    *samples++ = SaturateSample(std::llrint(vocoder.Output(given_)));
            position_ += count;
            frames -= count;
        }
    }

    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return int64_t(double(input_->GetLength()) / windows_.speed); }
    void SetPosition(int64_t frame) override {
        position_ = frame;
        given_ = windows_.hop;
        hops_ = -1;
    }
    // Frames of this source don't correspond to frames of the input.
    bool Control(LSoundQuery, int64_t&) const override { return false; }

private:
    void NextHop() {
        if (hops_ < 0) {  // the first hop also contains the end of the previous window
            start_ = int64_t(std::floor(double(position_) * windows_.speed));
            for (Vocoder& vocoder : vocoders_) vocoder.Clear();
            middle_ = MiddleOf(-1);
            input_->SetPosition(middle_ - windows_.bins);
            input_->Read(window_.data(), int64_t(windows_.plan.Size()));
            AddWindow(0);
            hops_ = 0;
        }
        const auto advance = int(MiddleOf(hops_) - middle_);
        const int channels = GetChannels(), kept = std::max(int(windows_.plan.Size()) - advance, 0);
        std::copy(window_.end() - kept * channels, window_.end(), window_.begin());
        input_->Read(&window_[kept * channels], int64_t(windows_.plan.Size()) - kept);
        AddWindow(advance);
        middle_ += advance;
        hops_++;
        given_ = 0;
    }

    // Returns the middle of a window in the input. It is computed from the last seek, so that rounding errors don't add
    // up.
    int64_t MiddleOf(int64_t hop) const { return start_ + std::llrint(double(hop * windows_.hop) * windows_.speed); }

    void AddWindow(int advance) {
        for (int i = 0; i < GetChannels(); i++) vocoders_[i].Add(window_.data() + i, GetChannels(), advance);
    }

    const Windows windows_;
    std::vector<Vocoder> vocoders_;  // one for each channel
    std::vector<int32_t> window_;    // the input around `middle_`
    int64_t start_ = 0, middle_ = 0;
    int64_t position_;
    int64_t hops_ = -1;  // the number of hops since the last seek; -1 directly after it
    int given_;          // the number of frames of the current hop that were returned
};

}  // namespace

LSoundSource StretchTime(const LSoundSource& source, double speed) {
    return MakeCounted<LSoundTimeStretchSource>(source, std::min(speed, kFastestStretch));
}
