/*
 * Calculates the sizes, frame rates and bitrates allowed or suitable for an output. Divx and Xvid
 * settings choose a profile, to which the picture is fitted. For some codecs, a table gives a
 * bitrate by picture size and quality, while for discs it follows from the space that sound and
 * menus leave. Bitrates are in thousands of bits a second.
 */
#include "media/output/output_limits.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr LDivxXvidProfile kDivxProfiles[] = {
    {"DivxMobile", "Divx Mobile", {320, 240}, 30, 600, 12500, 640},
    {"DivxHomeTheater", "Divx домашний кинотеатр", {720, 576}, 25, 4000, 8000, 3080},
    {"DivxHD720p", "Divx HD 720p", {1280, 720}, 30, 8000, 32000, 6144},
    {"DivxHD1080p", "Divx HD 1080p", {1920, 1080}, 30, 20000, 36000, 16776},
};
// The settings store the index of a profile, so the order matters. Both tables need the same
// number of rows, since FindDivxXvidProfile checks the index against the first one only.
constexpr LDivxXvidProfile kXvidProfiles[] = {
    {"XvidMobile", "Xvid Mobile", {352, 240}, 30, 1334, 8000, 1048},
    {"XvidHome", "Xvid Home", {720, 576}, 25, 4854, 8000, 3145},
    {"XvidHD720", "Xvid HD 720", {1280, 720}, 30, 9708, 16000, 6291},
    {"XvidHD1080", "Xvid HD 1080", {1920, 1080}, 30, 20480, 36000, 16769},
};

// Must be sorted by pixels, since the search stops before the first row that is too large.
constexpr struct {
    int pixels;
    int bitrates[5];  // by quality step, at 29.97 frames a second
} kQualityBitrates[] = {
    {102240, {250, 300, 400, 500, 700}},
    {230400, {400, 500, 700, 900, 1200}},
    {409440, {500, 750, 1000, 1500, 2000}},
    {921600, {1500, 2000, 2500, 3000, 4000}},
    {2073600, {3000, 3500, 4000, 5000, 6000}},
    {3686400, {6000, 8000, 10000, 12000, 14000}},
    {8294400, {14000, 16000, 19000, 22000, 25000}},
};
constexpr double kTableFrameRate = 29.97002997002997;

constexpr int kMaxDiscBitrate = 9000;
constexpr int64_t kDiscReserve = 117 << 20;  // bytes for menus and tables

// Rounds down, then up to an even number of at least 2: 1920x1080 at a width of 720 gives 405,
// thus 406.
int EvenScaled(int64_t side, int64_t by, int64_t of) {
    const int64_t scaled = side * by / of;
    return static_cast<int>(std::max<int64_t>(scaled + scaled % 2, 2));
}

}  // namespace

const LDivxXvidProfile* FindDivxXvidProfile(const LOutputSettings& settings) {
    const bool isDivx = settings.kind == LOutputKind::Divx;
    if (!isDivx && settings.kind != LOutputKind::Xvid) return nullptr;
    const int index = isDivx ? settings.divx.profile : settings.xvid.profile;
    if (index < 0 || index >= static_cast<int>(std::size(kDivxProfiles))) return nullptr;
    return &(isDivx ? kDivxProfiles : kXvidProfiles)[index];
}

void ApplyDivxXvidProfileLimits(LSize& size, double& frameRate, LOutputSettings& settings) {
    const LDivxXvidProfile* profile = FindDivxXvidProfile(settings);
    if (!profile) return;
    // Must come first, since it reduces `size`, which is then stored.
    settings.resize = FitSizeWithin(size, profile->maxSize);
    settings.width = size.width;
    settings.height = size.height;
    frameRate = std::min(frameRate, profile->maxFrameRate);
}

bool FitSizeWithin(LSize& size, LSize largest) {
    const int64_t width = size.width, height = size.height;
    if (width <= largest.width && height <= largest.height) return false;
    // Compares the aspect ratios without dividing. For 1920x1080 in 720x576, 777600 is less than
    // 1105920, so the width is the tighter limit.
    const int64_t byWidth = largest.width * height, byHeight = largest.height * width;
    if (byWidth == byHeight) {
        size = largest;
    } else if (byWidth < byHeight) {
        size = {largest.width, EvenScaled(largest.width, height, width)};
    } else {
        size = {EvenScaled(largest.height, width, height), largest.height};
    }
    return true;
}

bool EstimateVideoBitrate(int codec, LSize size, int quality, double frameRate, LVideoBitrate& bitrate) {
    if (codec != LCodec::H263 && codec != LCodec::RealVideo && codec != LCodec::FlashVideo && codec != LCodec::Vp8) {
        return false;
    }
    const int64_t pixels = int64_t{size.width} * size.height;
    const auto* row = std::begin(kQualityBitrates);
    while (row + 1 != std::end(kQualityBitrates) && row[1].pixels <= pixels) ++row;
    // Scales the row by pixels and frame rate. 640x480 at quality 2 uses the row for 230400
    // pixels: 700 * 307200 / 230400 = 933, which at 25 frames a second gives 778, with a peak of
    // 1167.
    const double atTableRate = row->bitrates[std::clamp(quality, 0, 4)] * static_cast<double>(pixels) / row->pixels;
    bitrate.average = static_cast<int>(atTableRate * frameRate / kTableFrameRate);
    bitrate.peak = static_cast<int>(bitrate.average * 1.5);
    return true;
}

int ComputeDiscVideoBitrate(int64_t milliseconds, int audioBitrate, int& peakBitrate, int64_t capacityBytes) {
    // Rounded up, so that the bitrate isn't estimated too high.
    const int64_t seconds = (milliseconds + 999) / 1000;
    if (seconds < 1) return peakBitrate = kMaxDiscBitrate;
    // 128 bytes are 1024 bits. With 4700000000 bytes, 7200 s and sound at 448, 4164439808 bytes
    // remain for the video, which gives 4627. If the sound needs all the space, the result is 0.
    const int64_t bytes = std::max<int64_t>(capacityBytes - audioBitrate * seconds * 128 - kDiscReserve, 0);
    const auto average = static_cast<int>(std::min<int64_t>(bytes * 8 / seconds / 1000, kMaxDiscBitrate));
    // The caller's peak is limited to the disc's maximum, but is never below the average.
    peakBitrate = std::max(std::min(peakBitrate, kMaxDiscBitrate), average);
    return average;
}
