#include "media/ffmpeg/high_range.h"

#include <algorithm>
#include <cmath>

#include "corelib/threads/parallel.h"

namespace {

// The curves of BT.2100. They return the light for a value; both are from 0 to 1.
double LightOfHlg(double value) {
    if (value <= 0.5) return value * value / 3;
    return (std::exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12;
}
double LightOfPq(double value) {
    const double root = std::pow(value, 1 / 78.84375);
    return std::pow(std::max(root - 0.8359375, 0.0) / (18.8515625 - 18.6875 * root), 1 / 0.1593017578125);
}

// Makes room for what is brighter than white.
double Compress(double light) {
    constexpr double kFree = 0.7;  // darker colours stay as they are
    return light <= kFree ? light : kFree + (1 - kFree) * (1 - std::exp((kFree - light) / (1 - kFree)));
}

// Finds the light that a screen would show, where 1 is white.
class Curve {
public:
    // `brightest` is in candela per square metre. With a `gamma`, the screen shows bright places brighter.
    Curve(double (*lightOf)(double), double brightest, double gamma) {
        constexpr double kWhite = 203;
        for (int i = 0; i < 256; ++i) lights_[i] = static_cast<float>(lightOf(i / 255.0));
        for (int i = 0; i <= kSteps; ++i) {
            const double root = 1.0 * i / kSteps;
            factors_[i] = static_cast<float>(brightest / kWhite * std::pow(root * root, gamma - 1));
        }
    }
    float LightOf(uint8_t value) const { return lights_[value]; }
    float FactorFor(float red, float green, float blue) const {
        const float light = 0.2627F * red + 0.678F * green + 0.0593F * blue;
        return factors_[static_cast<int>(std::sqrt(light) * kSteps)];
    }

private:
    static constexpr int kSteps = 1024;

    float lights_[256], factors_[kSteps + 1];
};

// Finds the byte for a light by its root, since the eye tells dark colours better apart.
class Bytes {
public:
    Bytes() {
        for (int i = 0; i <= kSteps; ++i) {
            const double root = i * kLargestRoot / kSteps;
            bytes_[i] = static_cast<uint8_t>(std::lround(255 * std::pow(Compress(root * root), 1 / 2.2)));
        }
    }
    uint8_t Of(float light) const {
        const float root = std::sqrt(std::max(light, 0.0F));
        return bytes_[static_cast<int>(std::min(root, kLargestRoot) * (kSteps / kLargestRoot) + 0.5F)];
    }

private:
    static constexpr int kSteps = 4096;
    static constexpr float kLargestRoot = 2;

    uint8_t bytes_[kSteps + 1];
};

}  // namespace

bool HasHighRange(const AVFrame& frame) {
    return frame.color_trc == AVCOL_TRC_ARIB_STD_B67 || frame.color_trc == AVCOL_TRC_SMPTE2084;
}

void ConvertToUsualRange(LImageBuffer& image, const AVFrame& frame) {
    static const Curve hlg(LightOfHlg, 1000, 1.2), pq(LightOfPq, 10'000, 1);
    static const Bytes bytes;
    const Curve& curve = frame.color_trc == AVCOL_TRC_SMPTE2084 ? pq : hlg;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            uint8_t* pixel = image.Row(y);
            for (int x = 0; x < image.GetWidth(); ++x, pixel += 4) {
                const float blue = curve.LightOf(pixel[0]), green = curve.LightOf(pixel[1]),
                            red = curve.LightOf(pixel[2]);
                const float factor = curve.FactorFor(red, green, blue);
                // From the primary colours of BT.2020 to those of BT.709
                pixel[0] = bytes.Of(factor * (-0.0182F * red - 0.1006F * green + 1.1187F * blue));
                pixel[1] = bytes.Of(factor * (-0.1246F * red + 1.1329F * green - 0.0083F * blue));
                pixel[2] = bytes.Of(factor * (1.6605F * red - 0.5876F * green - 0.0728F * blue));
            }
        }
    });
}
