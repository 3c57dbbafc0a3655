/*
 * Gives the objects that show files or compositions their copies, bounds, length and answers about
 * motion and sound. An object of a file reads these from the item it owns. One of a composition
 * goes through a shared link, which outlives the composition, so each use has to cope with a null
 * source.
 */
#include "model/source_object.h"

#include <algorithm>

namespace {

// Tests each nested composition once.
template <class Test>
bool AnyObjectWithin(const MVSourceComposition* source, Test test) {
    if (!source) return false;
    return std::ranges::any_of(source->CollectCompositions(), [&](const MVSourceComposition* composition) {
        return std::ranges::any_of(composition->Objects(), test);
    });
}

bool ShowsComposition(const MVObject& object) { return object.Type() == MVNodeType::CompositionObject; }

}  // namespace

template <class Source>
MVRectangle MVMediaObject<Source>::GetBoundsAtTime(double) const {
    const LSize size = source_->format.GetSize();
    // An item without a picture size gets empty bounds, and no matrix is made for it.
    if (size.width <= 0 || size.height <= 0) return {};
    return TransformLine(GetImageSourceMatrix(size),
                         {0, 0, static_cast<double>(size.width), static_cast<double>(size.height)});
}

// The template's body is only in this file, so each kind of source must be instantiated here; a
// new one without such a line wouldn't link.
template class MVMediaObject<MVImageSource>;
template class MVMediaObject<MVVideoSource>;
template class MVMediaObject<MVAudioSource>;

std::unique_ptr<MVModelNode> MVObjectImage::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectImage>(*this, copy);
}

MVObjectVideo::MVObjectVideo(const MVVideoSource& source) : MVMediaObject(MVNodeType::VideoObject, source) {
    duration = source.duration;
}

std::unique_ptr<MVModelNode> MVObjectVideo::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectVideo>(*this, copy);
}

MVObjectSound::MVObjectSound(const MVAudioSource& source) : MVMediaObject(MVNodeType::SoundObject, source) {
    duration = source.duration;
}

std::unique_ptr<MVModelNode> MVObjectSound::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectSound>(*this, copy);
}

MVObjectComposition::MVObjectComposition(MVSourceComposition* source)
    : MVObject(MVNodeType::CompositionObject, source ? source->name : "") {
    // The link follows the composition, but the name and the duration are taken over just once,
    // here.
    SetSource(source);
    if (source) duration = source->duration;
}

MVObjectComposition::MVObjectComposition(const MVObjectComposition& other, MVCopy copy)
    : MVObject(other, copy), source_(other.source_) {}

std::unique_ptr<MVModelNode> MVObjectComposition::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectComposition>(*this, copy);
}

// Keeps the link instead of the pointer, so that the object sees when its composition is gone.
void MVObjectComposition::SetSource(MVSourceComposition* source) { source_ = source ? source->link_ : nullptr; }

MVSerial MVObjectComposition::GetSourceSerial() const {
    if (!source_) return 0;
    // The serial number in the link only counts once the composition is gone.
    return source_->composition ? source_->composition->Serial() : source_->serial;
}

bool MVObjectComposition::IsAnimated() const {
    // The search already covers the nested compositions. So an object that shows one is asked only
    // about itself; its full answer would search the same compositions again.
    return MVObject::IsAnimated() || AnyObjectWithin(GetSource(), [](const MVObject& object) {
               return ShowsComposition(object) ? object.MVObject::IsAnimated() : object.IsAnimated();
           });
}

bool MVObjectComposition::HasSound() const {
    // Objects that show compositions are skipped for the same reason: the sounds inside are found
    // directly.
    return AnyObjectWithin(GetSource(),
                           [](const MVObject& object) { return !ShowsComposition(object) && object.HasSound(); });
}

MVRectangle MVObjectComposition::GetBoundsAtTime(double) const {
    if (!GetSource()) return {};
    const double aspect = GetSource()->GetAspect();
    // The longer side becomes 1, with the centre at 0: an aspect of 2 gives a width of 1 and a
    // height of 0.5, an aspect of 0.5 the reverse.
    const double width = std::min(aspect, 1.0), height = std::min(1 / aspect, 1.0);
    return {-width / 2, -height / 2, width / 2, height / 2};
}
