/*
 * Encodes interleaved integer samples as an MP3 file with LAME, which is loaded at run time. The
 * constructor binds the library, configures an encoder and opens the file. Write then converts the
 * samples block by block into one float plane per channel and stores what the encoder returns.
 * Finish drains the encoder, overwrites the first frame with the final one and commits the file.
 * An error at any of these steps sets the failed state of the base class, which ends further
 * encoding and keeps Finish from committing.
 */
#include "media/mp3_writer.h"

#include <algorithm>
#include <vector>

#include <dlfcn.h>
#include <lame/lame.h>

#include "corelib/files/file.h"
#include "corelib/os/components.h"

namespace {

// clang-format off
#define LAME_FUNCTIONS(F) \
    F(lame_init) \
    F(lame_close) \
    F(lame_init_params) \
    F(lame_encode_buffer_ieee_float) \
    F(lame_encode_flush) \
    F(lame_get_lametag_frame) \
    F(lame_set_in_samplerate) \
    F(lame_set_out_samplerate) \
    F(lame_set_num_channels) \
    F(lame_set_mode) \
    F(lame_set_force_ms) \
    F(lame_set_quality) \
    F(lame_set_brate) \
    F(lame_set_VBR) \
    F(lame_set_VBR_q) \
    F(lame_set_VBR_min_bitrate_kbps) \
    F(lame_set_VBR_max_bitrate_kbps) \
    F(lame_set_error_protection) \
    F(lame_set_errorf) \
    F(lame_set_debugf) \
    F(lame_set_msgf)
// clang-format on

struct LameLibrary {
// Declares a pointer with the exact type of the function in LAME's header, so the program needn't
// be linked with the library.
#define F(name) decltype(&::name) name;
    LAME_FUNCTIONS(F)
#undef F
} lame;

bool BindLame() {
    void* const library = dlopen(FindComponent("lame").c_str(), RTLD_NOW | RTLD_LOCAL);  // never unloaded
    bool complete = library != nullptr;
// `&&` stops at the first missing function and also skips dlsym if the library wasn't found.
#define F(name) \
    complete = complete && (lame.name = reinterpret_cast<decltype(lame.name)>(dlsym(library, #name))) != nullptr;
    LAME_FUNCTIONS(F)
#undef F
    return complete;
}

bool LoadLame() {
    // Initialized once, even if several threads arrive together. A failure is remembered too, so
    // loading isn't tried again.
    static const bool loaded = BindLame();
    return loaded;
}

constexpr int kMpegRates[] = {48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000};
constexpr int kHighQuality = 2, kUsualQuality = 5;  // values of LAME's scale from 0 to 9
constexpr size_t kBlockFrames = 4096;
// 4096 * 5 / 4 + 7200 = 12320 bytes. Must grow with `kBlockFrames`. Finish uses the same buffer
// for the flush and the first frame.
constexpr size_t kBlockBytes = kBlockFrames * 5 / 4 + 7200;  // the most bytes that LAME returns for one block

class LMp3FileWriter : public LSoundWriter {
public:
    LMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate, int channels);
    ~LMp3FileWriter() override {
        // Null if LAME couldn't be loaded; in that case `lame_close` may be null as well.
        if (encoder_) lame.lame_close(encoder_);
    }

    void Write(const int32_t* samples, int64_t frames) override;
    bool Finish() override;

private:
    bool SetUp(const LMp3EncoderSettings& settings);
    void Store(int bytes);  // writes the first `bytes` bytes of encoded_; negative numbers are errors

    LSaveFile file_;
    lame_t encoder_ = nullptr;
    std::vector<float> planes_[2];
    std::vector<unsigned char> encoded_ = std::vector<unsigned char>(kBlockBytes);
    // Lets a second call of Finish return the result without flushing again.
    bool isFinished_ = false;
};

LMp3FileWriter::LMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate,
                               int channels)
    : LSoundWriter(sampleRate, std::min(channels, 2)) {
    // The order matters: SetUp calls functions that LoadLame has bound, and the file is opened
    // only once the encoder has accepted the settings. The base class gets at most two channels,
    // as `planes_` has room for no more.
    if (channels > 2 || !LoadLame() || !SetUp(settings) || !file_.Open(path)) SetFailed();
}

// All settings must precede `lame_init_params`, which checks and applies them. If it fails,
// `encoder_` stays set and the destructor closes it.
bool LMp3FileWriter::SetUp(const LMp3EncoderSettings& settings) {
    encoder_ = lame.lame_init();
    if (!encoder_) return false;
    // Replaces LAME's default handlers, which print to the standard error stream.
    const auto silent = [](const char*, va_list) {};
    lame.lame_set_errorf(encoder_, silent);
    lame.lame_set_debugf(encoder_, silent);
    lame.lame_set_msgf(encoder_, silent);

    lame.lame_set_num_channels(encoder_, GetChannels());
    lame.lame_set_in_samplerate(encoder_, GetSampleRate());
    // 44100 Hz is kept, for example, while 96000 Hz isn't in the list and must be resampled.
    const bool isMpegRate = std::ranges::find(kMpegRates, GetSampleRate()) != std::end(kMpegRates);
    // 0 lets LAME choose a rate that suits the bit rate.
    lame.lame_set_out_samplerate(encoder_, isMpegRate ? GetSampleRate() : 0);
    lame.lame_set_error_protection(encoder_, settings.errorProtection);
    // A single channel overrides the chosen mode. With two channels and Mono, the encoder still
    // receives both and mixes them. Auto sets nothing and leaves the choice to LAME.
    if (GetChannels() == 1 || settings.channelMode == LMp3EncoderSettings::Mono) {
        lame.lame_set_mode(encoder_, MONO);
    } else if (settings.channelMode == LMp3EncoderSettings::Stereo) {
        lame.lame_set_mode(encoder_, STEREO);
    } else if (settings.channelMode != LMp3EncoderSettings::Auto) {
        lame.lame_set_mode(encoder_, JOINT_STEREO);
        // Only MidSide forces this coding for every frame; otherwise LAME decides frame by frame.
        lame.lame_set_force_ms(encoder_, settings.channelMode == LMp3EncoderSettings::MidSide);
    }
    // `highQuality` and `bitrate` matter only for a constant bit rate; a variable one uses
    // `variableQuality` and the two limits.
    if (settings.constantBitrate) {
        lame.lame_set_brate(encoder_, settings.bitrate);
        lame.lame_set_quality(encoder_, settings.highQuality ? kHighQuality : kUsualQuality);
    } else {
        lame.lame_set_VBR(encoder_, vbr_mtrh);
        lame.lame_set_VBR_q(encoder_, settings.variableQuality);
        lame.lame_set_VBR_min_bitrate_kbps(encoder_, settings.minBitrate);
        lame.lame_set_VBR_max_bitrate_kbps(encoder_, settings.maxBitrate);
    }
    return lame.lame_init_params(encoder_) >= 0;
}

void LMp3FileWriter::Store(int bytes) {
    // The sign is tested first, since a negative number would become a huge size. Zero is normal:
    // LAME holds samples back until a frame is full.
    if (bytes < 0 || !file_.Write({reinterpret_cast<const char*>(encoded_.data()), static_cast<size_t>(bytes)}))
        SetFailed();
}

void LMp3FileWriter::Write(const int32_t* samples, int64_t frames) {
    // 2^19 = 524288 becomes 1.0, so a sample of 262144 is passed as 0.5.
    constexpr float kFullScale = 0x1p19;
    const size_t channels = GetChannels();
    // A negative count is treated as zero, and a failure ends the loop.
    for (auto left = static_cast<size_t>(std::max<int64_t>(frames, 0)); left > 0 && !IsFailed();) {
        const size_t count = std::min(left, kBlockFrames);
        for (size_t channel = 0; channel < channels; ++channel) {
            planes_[channel].resize(count);
            for (size_t i = 0; i < count; ++i)
                planes_[channel][i] = static_cast<float>(samples[i * channels + channel]) / kFullScale;
        }
        // LAME always reads two channels, so a mono channel is passed twice.
        Store(lame.lame_encode_buffer_ieee_float(encoder_, planes_[0].data(), planes_[channels - 1].data(),
                                                 static_cast<int>(count), encoded_.data(),
                                                 static_cast<int>(encoded_.size())));
        // Advances by samples and not by frames: a full stereo block moves the pointer by 8192.
        samples += count * channels;
        left -= count;
        framesWritten_ += static_cast<int64_t>(count);
    }
}

bool LMp3FileWriter::Finish() {
    if (IsFailed() || isFinished_) return !IsFailed();
    isFinished_ = true;
    // Must come before the first frame is fetched, because only then are the final lengths known.
    Store(lame.lame_encode_flush(encoder_, encoded_.data(), static_cast<int>(encoded_.size())));
    // The first frame contains the length of the sound, and the length of the silence that the encoder has added.
    const size_t tagBytes = lame.lame_get_lametag_frame(encoder_, encoded_.data(), encoded_.size());
    // If the buffer is too small, LAME returns the size it needs and writes nothing, hence the
    // comparison. Seeking to 0 makes the next Store replace the frame that LAME reserved at the
    // start.
    if (tagBytes > encoded_.size() || !file_.File().Seek(0)) SetFailed();
    if (!IsFailed()) Store(static_cast<int>(tagBytes));
    // Reached only if every write succeeded, so an incomplete file isn't committed.
    if (!IsFailed() && !file_.Commit()) SetFailed();
    return !IsFailed();
}

}  // namespace

LSoundWriterRef OpenMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate,
                                  int channels) {
    // The constructor can't return an error, so the caller must ask the writer whether it has
    // failed.
    return MakeCounted<LMp3FileWriter>(path, settings, sampleRate, channels);
}
