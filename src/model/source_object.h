// Objects that show a media file or another composition.
#pragma once

#include "model/composition.h"

// An object that owns the item of its file.
template <class Source>
class MVMediaObject : public MVObject {
public:
    Source* GetSource() const override { return source_.get(); }
    void SetSource(const Source& source) { source_ = CloneNode(source); }  // takes a copy

    MVRectangle GetBoundsAtTime(double time) const override;

protected:
    MVMediaObject(MVNodeType type, const Source& source) : MVObject(type, source.name), source_(CloneNode(source)) {}
    MVMediaObject(const MVMediaObject& other, MVCopy copy)
        : MVObject(other, copy), source_(CloneNode(*other.source_, copy)) {}

private:
    std::unique_ptr<Source> source_;
};

class MVObjectImage : public MVMediaObject<MVImageSource> {
public:
    explicit MVObjectImage(const MVImageSource& source) : MVMediaObject(MVNodeType::ImageObject, source) {}
    MVObjectImage(const MVObjectImage& other, MVCopy copy) : MVMediaObject(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
};

class MVObjectVideo : public MVMediaObject<MVVideoSource> {
public:
    explicit MVObjectVideo(const MVVideoSource& source);  // as long as the video
    MVObjectVideo(const MVObjectVideo& other, MVCopy copy) : MVMediaObject(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    int64_t GetSourceDuration() const override { return GetSource()->duration; }
    bool IsAnimated() const override { return true; }
    bool HasSound() const override { return GetSource()->sound != nullptr; }
};

class MVObjectSound : public MVMediaObject<MVAudioSource> {
public:
    explicit MVObjectSound(const MVAudioSource& source);  // as long as the sound
    MVObjectSound(const MVObjectSound& other, MVCopy copy) : MVMediaObject(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    int64_t GetSourceDuration() const override { return GetSource()->duration; }
    bool HasSound() const override { return true; }
};

class MVObjectComposition : public MVObject {
public:
    explicit MVObjectComposition(MVSourceComposition* source = nullptr);
    MVObjectComposition(const MVObjectComposition& other, MVCopy copy);  // shows the same composition
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    // Null if there is none, or if it was deleted; the object is then empty.
    MVSourceComposition* GetSource() const override { return source_ ? source_->composition : nullptr; }
    void SetSource(MVSourceComposition* source);  // one that doesn't contain this object
    // Stays after the composition was deleted, to find it again after undo.
    MVSerial GetSourceSerial() const;

    int64_t GetSourceDuration() const override { return GetSource() ? GetSource()->duration : 0; }
    bool IsAnimated() const override;
    bool HasSound() const override;
    MVRectangle GetBoundsAtTime(double time) const override;

private:
    std::shared_ptr<const MVCompositionLink> source_;
};
