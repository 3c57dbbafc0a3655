/*
 * Builds the items for image, audio and video files, copies them and lets each create the object
 * that shows it. An item hands itself to the constructor of that object, which clones it, so later
 * changes to either don't reach the other. A video with sound holds a whole audio item for the
 * same file.
 */
#include "model/project_item.h"

#include "corelib/base/geometry.h"
#include "corelib/files/path.h"
#include "model/source_object.h"

namespace {

// In milliseconds. An image has no length of its own, so each one starts with this.
constexpr int64_t kImageDuration = 5000;

}  // namespace

// The title can still be read from `file`, because the base is initialised before `path` takes the
// string over.
MVMediaSource::MVMediaSource(MVNodeType type, std::string file, int64_t length)
    : MVProjectItem(type, FileTitle(file), length), path(std::move(file)) {}

MVImageSource::MVImageSource(std::string file, const LImageFormat& image)
    : MVMediaSource(MVNodeType::ImageItem, std::move(file), kImageDuration) {
    format = LMediaVideoFormat(image);
}

std::unique_ptr<MVModelNode> MVImageSource::Clone(MVCopy copy) const {
    return std::make_unique<MVImageSource>(*this, copy);
}

std::unique_ptr<MVObject> MVImageSource::CreateObject() { return std::make_unique<MVObjectImage>(*this); }

// The length follows from the samples of one channel: 88200 of them at a rate of 44100 last 2000
// milliseconds.
MVAudioSource::MVAudioSource(std::string file, int32_t rate, uint8_t channelCount, int64_t samples)
    : MVMediaSource(MVNodeType::AudioItem, std::move(file), UnitsToMilliseconds(samples, rate)),
      sampleRate(rate),
      channels(channelCount),
      sampleCount(samples) {}

MVAudioSource::MVAudioSource(const MVAudioSource& other, MVCopy copy)
    : MVMediaSource(other, copy),
      sampleRate(other.sampleRate),
      channels(other.channels),
      sampleCount(other.sampleCount) {}

std::unique_ptr<MVModelNode> MVAudioSource::Clone(MVCopy copy) const {
    return std::make_unique<MVAudioSource>(*this, copy);
}

std::unique_ptr<MVObject> MVAudioSource::CreateObject() { return std::make_unique<MVObjectSound>(*this); }

MVVideoSource::MVVideoSource(std::string file, const LMediaVideoFormat& video, int64_t length)
    : MVMediaSource(MVNodeType::VideoItem, std::move(file), length) {
    format = video;
}

MVVideoSource::MVVideoSource(std::string file, const LMediaVideoFormat& video, int64_t length, int32_t sampleRate,
                             uint8_t channels, int64_t samples)
    : MVVideoSource(std::move(file), video, length) {
    // Reads `path`, as the constructor called above has already moved `file` away.
    sound = std::make_unique<MVAudioSource>(path, sampleRate, channels, samples);
}

// The sound is cloned with the same `copy` mode, so that two videos never share one; a silent
// video stays silent.
MVVideoSource::MVVideoSource(const MVVideoSource& other, MVCopy copy)
    : MVMediaSource(other, copy), sound(other.sound ? CloneNode(*other.sound, copy) : nullptr) {}

std::unique_ptr<MVModelNode> MVVideoSource::Clone(MVCopy copy) const {
    return std::make_unique<MVVideoSource>(*this, copy);
}

std::unique_ptr<MVObject> MVVideoSource::CreateObject() { return std::make_unique<MVObjectVideo>(*this); }
