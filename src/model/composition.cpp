/*
 * Works out what a composition shows and sounds like at a given moment, and copies, searches and
 * measures compositions. A picture starts from the hidden and solo flags, then the requested time
 * is shifted where it falls on the last end or into a tiny gap, and clips that give way within the
 * frame are dropped. Children are listed from the front to the back, so the result is reversed for
 * painting. The functions compute their answers anew from the children, and the pointers they
 * return belong to the composition.
 */
#include "model/composition.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "corelib/text/format.h"
#include "model/source_object.h"
#include "model/time_math.h"

namespace {

// Goes by the type alone. Null objects pass, so a solo one also limits what is visible.
bool IsSeen(const MVObject& object) { return object.Type() != MVNodeType::SoundObject; }
// An object may pass both tests. Its solo flag then limits the picture and the sound at once.
bool IsHeard(const MVObject& object) { return object.HasSound(); }

// True if an object that passes the test is solo.
bool HasSolo(const MVSourceComposition& composition, bool (*test)(const MVObject&)) {
    // The test keeps picture and sound apart: a solo sound object fails IsSeen, so it silences
    // other sounds but hides no pictures.
    return std::ranges::any_of(composition.Objects(),
                               [&](const MVObject& object) { return object.Has(MVObject::Solo) && test(object); });
}

// Serial numbers tell which of two objects is older, for example the one that was copied.
void KeepAges(const std::vector<MVObject*>& originals, const std::vector<MVObject*>& copies) {
    // Hands the copies' own serials out again in the order of the originals' ages. With originals
    // 7 and 3 and copies 20 and 21, the second copy gets 20 and the first 21. Because only the
    // copies' numbers are dealt out, none is used twice. Both lists must have the same length and
    // order, since they are paired by index.
    std::vector<std::pair<MVSerial, MVObject*>> byAge;
    std::vector<MVSerial> serials;
    for (size_t i = 0; i < copies.size(); ++i) {
        byAge.emplace_back(originals[i]->Serial(), copies[i]);
        serials.push_back(copies[i]->Serial());
    }
    std::ranges::sort(byAge);
    std::ranges::sort(serials);
    for (size_t i = 0; i < copies.size(); ++i) byAge[i].second->SetSerial(serials[i]);
}

// The end is exclusive: an object from 1000 to 2000 is there at 1999 but not at 2000, where the
// next one may begin.
bool IsThere(const MVObject& object, int64_t moment) { return object.GetStart() <= moment && moment < object.GetEnd(); }

// True if the storyboard has a slide that begins then without any object: a key of the anchor stands for it.
bool BeginsEmptySlide(const MVSourceComposition& composition, int64_t time) {
    // Key times count from the object's origin, not from its start. The sum is rounded down, so
    // origin 1000 and key time 500.7 match the time 1500.
    const auto isMarked = [=](const MVObject& object) {
        return std::ranges::any_of(object.GetTransform().GetAnchor().Keys(), [&](const MVKey& key) {
            return std::floor(static_cast<double>(object.origin) + key.time) == static_cast<double>(time);
        });
    };
    // A key at the very end of the composition doesn't count, as no slide can begin there.
    return time < composition.duration && std::ranges::any_of(composition.Objects(), isMarked);
}

// The last moment of all shows the objects that are there just before it. After slides were moved, a clip may begin a
// millisecond or two after the end of the one before it: a frame that begins just between them would be empty.
int64_t GetShownMoment(const MVSourceComposition& composition, int64_t time) {
    // If the last end is 5000, the picture of 4999 is shown there. The test for 0 keeps an empty
    // composition, whose last end is 0, from asking for the moment -1.
    if (time > 0 && time == GetLastEnd(composition)) return BeginsEmptySlide(composition, time) ? time : time - 1;
    bool hasEnd = false;
    // The earliest start after the requested time. It stays at its huge initial value if nothing
    // follows, so no shift happens then.
    int64_t next = INT64_MAX;
    for (const MVObject& object : composition.Objects()) {
        hasEnd |= object.GetEnd() == time || object.GetEnd() == time - 1;
        if (object.GetStart() > time) next = std::min(next, object.GetStart());
    }
    // If one clip ends at 1000 and the next begins at 1002, both 1000 and 1001 give 1002. With a
    // start at 1003, the time 1000 stays as it is. The shift applies to the whole picture, not
    // just to the two clips.
    return hasEnd && next <= time + 2 ? next : time;
}

// Clips of odd lengths end within a frame, and the next ones begin with that frame. Only these are seen then. Else the
// last picture of a wide clip would flash up beside an upright one. Photos do so only by rounding: after slides were
// moved, they may end a little after the frame with which the next one begins. `all`: those that are visible at any
// time.
bool IsReplaced(const MVObject& object, int64_t moment, const std::vector<MVObject*>& all, double frameRate) {
    constexpr int64_t kRounding = 3;
    // Only an object with less than a frame left can be replaced, so most calls end here.
    if (object.GetEnd() - moment >= FrameLength(frameRate)) return false;
    // The end is exclusive, so the last moment of the object is one millisecond before it.
    const int64_t frame = FrameSeenAt(object.GetEnd() - 1, frameRate);
    const int64_t start = TimeOfFrame(frame, frameRate), end = TimeOfFrame(frame + 1, frameRate);
    // An object that begins in this frame has no earlier frame to be seen in, and one that ends
    // with the frame fills it. For a frame from 1000 to 1040, a clip that ends at 1015 goes on to
    // the next tests, but one that ends at 1039 stays visible.
    if (object.GetStart() >= start || object.GetEnd() + 1 >= end) return false;
    // What has no source duration is only replaced if it ends by rounding: in a frame from 1000,
    // an end at 1003 still passes, one at 1004 doesn't.
    if (object.GetSourceDuration() == 0 && object.GetEnd() > start + kRounding) return false;
    bool isReplaced = false;
    for (const MVObject* next : all) {
        // What begins a little later is what follows, and something else was added in front.
        if (next->GetStart() > start + 1 && next->GetStart() <= end) return false;
        // The successor must have begun by the shown moment, else neither of the two would be
        // seen. The loop goes on after a match, because a later entry may still return false
        // above.
        isReplaced |= next->GetSource() && next->GetStart() >= start && next->GetStart() <= std::min(start + 1, moment);
    }
    return isReplaced;
}

}  // namespace

MVSourceComposition::MVSourceComposition(std::string itemName, LAspectRatio shape, int64_t length, double frameRate)
    : MVProjectItem(MVNodeType::CompositionItem, std::move(itemName), length), aspect(shape) {
    format.frameRate = frameRate;
}

// `link_` isn't copied: its default initialiser gives the copy one of its own. If it were shared,
// the end of one composition would cut off the objects that show the other.
MVSourceComposition::MVSourceComposition(const MVSourceComposition& other, MVCopy copy)
    : MVProjectItem(other, copy),
      aspect(other.aspect),
      background(other.background),
      backgroundColor(other.backgroundColor),
      backgroundGradient(other.backgroundGradient),
      backgroundImage(other.backgroundImage),
      currentTime(other.currentTime),
      bookmarks(other.bookmarks),
      viewOffset(other.viewOffset),
      viewZoom(other.viewZoom),
      previewQuality(other.previewQuality),
      previousKeyOverlay(other.previousKeyOverlay) {
    // The base has made the children by now, and `currentTime` is already copied, which this call
    // needs.
    LinkCopiedParents(other.ListObjects(), ListObjects(), currentTime);
    // What is copied below includes serial numbers that are looked up among the children. They
    // only make sense in a copy whose children keep those numbers.
    if (copy == MVCopy::New) {
        KeepAges(other.ListObjects(), ListObjects());
        return;
    }
    lastClickedObject = other.lastClickedObject;
    selectionMode_ = other.selectionMode_;
    editedObject_ = other.editedObject_;
    editedProperty_ = other.editedProperty_;
    selectionDetails = other.selectionDetails;
}

// Objects that show this composition may outlive it. They share the link, so they find null there
// instead of a dangling pointer, and the serial still tells which composition it was.
MVSourceComposition::~MVSourceComposition() { *link_ = {nullptr, Serial()}; }

std::unique_ptr<MVModelNode> MVSourceComposition::Clone(MVCopy copy) const {
    return std::make_unique<MVSourceComposition>(*this, copy);
}

std::unique_ptr<MVObject> MVSourceComposition::CreateObject() { return std::make_unique<MVObjectComposition>(this); }

// Replaces the shared image instead of changing it, so copies of the composition keep theirs.
// `background` stays as it is and must be set to Image separately.
void MVSourceComposition::SetBackgroundImage(const LImageBuffer& image) {
    backgroundImage = std::make_shared<MVEmbeddedImage>(image);
}

std::vector<MVObject*> MVSourceComposition::ListObjects() const {
    std::vector<MVObject*> objects;
    for (MVObject& object : Objects()) objects.push_back(&object);
    return objects;
}

MVObject* MVSourceComposition::FindObject(MVSerial serial) const {
    // 0 stands for none, so an unset reference finds nothing.
    if (!serial) return nullptr;
    const auto found = std::ranges::find(GetChildren(), serial, [](const auto& child) { return child->Serial(); });
    return found == GetChildren().end() ? nullptr : static_cast<MVObject*>(found->get());
}

// Takes the lowest free number: beside "Text 1" and "Text 3", the base "Text" gives "Text 2". A
// number is added even if the bare base is free.
std::string MVSourceComposition::MakeUniqueObjectName(const std::string& base) const {
    std::unordered_set<std::string_view> names;
    for (const MVObject& object : Objects()) names.insert(object.GetName());
    for (int number = 1;; ++number) {
        const std::string name = FormatString("%s %d", base, number);
        if (!names.contains(name)) return name;
    }
}

bool MVSourceComposition::IsObjectVisible(const MVObject& object) const {
    // Hidden wins over solo. A hidden solo object still counts in HasSolo, so the others stay
    // invisible as well.
    if (!IsSeen(object) || object.Has(MVObject::Hidden)) return false;
    return object.Has(MVObject::Solo) || !HasSolo(*this, IsSeen);
}

bool MVSourceComposition::IsObjectAudible(const MVObject& object) const {
    // Muted wins over solo in the same way.
    if (!object.HasSound() || object.Has(MVObject::Muted)) return false;
    return object.Has(MVObject::Solo) || !HasSolo(*this, IsHeard);
}

std::vector<MVObject*> MVSourceComposition::GetVisibleObjects() const {
    // Asked once before the loop, since calling IsObjectVisible for each object would walk the
    // whole list each time.
    const bool onlySolo = HasSolo(*this, IsSeen);
    std::vector<MVObject*> visible;
    for (MVObject& object : Objects()) {
        const bool isOn = !object.Has(MVObject::Hidden) && (!onlySolo || object.Has(MVObject::Solo));
        if (isOn && IsSeen(object)) visible.push_back(&object);
    }
    return visible;
}

// Looks at the time only. A hidden or replaced object can be there and still be missing from
// GetVisibleObjectsAt.
bool MVSourceComposition::IsObjectThere(const MVObject& object, int64_t time) const {
    return IsThere(object, GetShownMoment(*this, time));
}

std::vector<MVObject*> MVSourceComposition::GetVisibleObjectsAt(int64_t time) const {
    const std::vector<MVObject*> all = GetVisibleObjects();
    const int64_t moment = GetShownMoment(*this, time);
    std::vector<MVObject*> visible;
    // IsReplaced gets the full list, not just what is there at this moment, because it must also
    // see what begins later in the frame.
    std::ranges::copy_if(all, std::back_inserter(visible), [&](const MVObject* object) {
        return IsThere(*object, moment) && !IsReplaced(*object, moment, all, format.frameRate);
    });
    std::ranges::reverse(visible);
    return visible;
}

std::vector<const MVSourceComposition*> MVSourceComposition::CollectCompositions() const {
    std::vector<const MVSourceComposition*> found = {this};
    std::unordered_set<const MVSourceComposition*> known = {this};
    // `found` grows during the loop, so it is walked by index: iterators would become invalid. The
    // set keeps out duplicates and also ends the search if compositions show each other.
    for (size_t i = 0; i < found.size(); ++i) {
        for (const MVObject& object : found[i]->Objects()) {
            if (object.Type() != MVNodeType::CompositionObject) continue;
            const MVSourceComposition* shown = static_cast<const MVObjectComposition&>(object).GetSource();
            if (shown && known.insert(shown).second) found.push_back(shown);
        }
    }
    return found;
}

bool MVSourceComposition::ContainsComposition(const MVSourceComposition& other) const {
    const auto all = CollectCompositions();
    // Compares addresses, so a clone of a nested composition isn't found.
    return std::ranges::find(all, &other) != all.end();
}

bool MVSourceComposition::UsesItem(const MVProjectItem& item) const {
    return std::ranges::any_of(Objects(), [&](const MVObject& object) {
        const MVProjectItem* source = object.GetSource();
        // The sound of a video is an item of its own and counts as used along with the video.
        return source == &item || (object.Type() == MVNodeType::VideoObject &&
                                   static_cast<const MVVideoSource*>(source)->sound.get() == &item);
    });
}

int64_t GetLastEnd(const MVSourceComposition& composition) {
    int64_t end = 0, parentsEnd = 0;
    for (const MVObject& object : composition.Objects()) {
        // Ends of null objects are collected apart. A null object until 9000 and a clip until 5000
        // give 5000; the null object alone gives 9000, if the composition is that long.
        int64_t& last = object.Type() == MVNodeType::NullObject ? parentsEnd : end;
        last = std::max(last, object.GetEnd());
    }
    return std::min(end > 0 ? end : parentsEnd, composition.duration);
}

MVRectangle ComputeObjectsExtent(const MVSourceComposition& composition, int64_t time) {
    MVRectangle extent;
    // The first corner replaces the empty rectangle. Otherwise the extent would always include the
    // point at 0, 0.
    bool isFirst = true;
    for (const MVObject& object : composition.Objects()) {
        const MVRectangle own = object.GetBoundsAtTime(object.GetLocalTime(time));
        if (own.width() == 0 && own.height() == 0) continue;  // a sound
        // Corners instead of the plain bounds, so that the extent covers turned objects too.
        for (const MVPoint corner : object.GetQuadAtTime(object.GetLocalTime(time)).corners) {
            if (isFirst) extent = {corner.x, corner.y, corner.x, corner.y};
            isFirst = false;
            extent = {std::min(extent.left, corner.x), std::min(extent.top, corner.y), std::max(extent.right, corner.x),
                      std::max(extent.bottom, corner.y)};
        }
    }
    return extent;
}
