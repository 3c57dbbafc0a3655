// Project items: compositions (composition.h) and media files. An object that shows a file owns its item; one that
// shows a composition refers to it.
#pragma once

#include <memory>
#include <string>

#include "imaging/core/video_format.h"
#include "model/node.h"

class MVObject;

class MVProjectItem : public MVModelNode {
public:
    std::string name;
    int64_t duration = 0;  // milliseconds
    LMediaVideoFormat format;

    virtual std::unique_ptr<MVObject> CreateObject() = 0;  // a new one that shows it

protected:
    MVProjectItem(MVNodeType type, std::string itemName, int64_t length)
        : MVModelNode(type), name(std::move(itemName)), duration(length) {}
    MVProjectItem(const MVProjectItem& other, MVCopy copy)
        : MVModelNode(other, copy), name(other.name), duration(other.duration), format(other.format) {}
};

// A media file. The item stays if the file is missing, since it may come back.
class MVMediaSource : public MVProjectItem {
public:
    std::string path;

protected:
    MVMediaSource(MVNodeType type, std::string file, int64_t length);  // named after the file
    MVMediaSource(const MVMediaSource& other, MVCopy copy) : MVProjectItem(other, copy), path(other.path) {}
};

class MVImageSource : public MVMediaSource {
public:
    explicit MVImageSource(std::string file = {}, const LImageFormat& image = {});
    MVImageSource(const MVImageSource& other, MVCopy copy) : MVMediaSource(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    std::unique_ptr<MVObject> CreateObject() override;
};

class MVAudioSource : public MVMediaSource {
public:
    int32_t sampleRate = 44100;
    uint8_t channels = 2;
    int64_t sampleCount = 0;  // of each channel

    MVAudioSource() : MVMediaSource(MVNodeType::AudioItem, {}, 0) {}
    MVAudioSource(std::string file, int32_t rate, uint8_t channelCount, int64_t samples);
    MVAudioSource(const MVAudioSource& other, MVCopy copy);
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    std::unique_ptr<MVObject> CreateObject() override;
};

class MVVideoSource : public MVMediaSource {
public:
    std::unique_ptr<MVAudioSource> sound;  // null: a silent video

    MVVideoSource() : MVMediaSource(MVNodeType::VideoItem, {}, 0) {}
    MVVideoSource(std::string file, const LMediaVideoFormat& video, int64_t length);
    MVVideoSource(std::string file, const LMediaVideoFormat& video, int64_t length, int32_t sampleRate,
                  uint8_t channels, int64_t samples);
    MVVideoSource(const MVVideoSource& other, MVCopy copy);
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    std::unique_ptr<MVObject> CreateObject() override;
};
