// What the storyboard remembers of objects and keys, as bits beside those of MVObject::Flags and MVKey. Projects store
// all of them.
#pragma once

#include <cstdint>

#include "model/node.h"

enum MVSlideObjectFlags : uint32_t {
    // Of what was there for the whole show
    kWasShortened = 1 << 9,  // together with the show, and gets longer with it again
    // Until it was deleted or changed on a slide, or only one was left: new photos get it, too
    kWasOnAll = 1 << 10,

    // Of sounds that were added while slides were shown. Of others, only their times tell what they are.
    kFollowsWords = 1 << 11,  // words that follow others on their slide
    kIsSong = 1 << 12,        // only those that are too long for words
    kIsWords = 1 << 13,       // belongs to the slide with which it begins
    // Of any sound that has begun with the opening title: it tells nothing about the first photo
    kBeganWithTitle = 1 << 8,
    // Of a background, beside kHasPoses: it was laid over several slides, not copied to them, and so is one thing
    kIsPaper = kBeganWithTitle,

    // Copied slides share it, with a pose on each; the user may have deleted some of their keys. An image is their
    // background, and no photo.
    kHasPoses = 1 << 15,

    // Only of objects that are copied, until they are pasted
    kWasInShow = 1 << 14,      // all slides were copied
    kHadPage = 1 << 16,        // it had a page of its own
    kEndedEarly = 1 << 17,     // it was there after all other photos, but not until the end of the show
    kKeepsDistance = 1 << 18,  // all that lay between it and the photo before was copied, too
    kStayed = 1 << 19,         // words that have stayed when their photo or title was cut
    kFilledPage = 1 << 20,     // it was there from the start of its page to the end
    kPhotoMark = ~0U << 21,    // a part of the photo's serial number: what it has left behind has the same mark
    kIsSlide = kStayed,        // of a parent: it stands for a slide, which was copied with all that is on it
    kOnlyCopied = kWasInShow | kHadPage | kEndedEarly | kKeepsDistance | kStayed | kFilledPage | kPhotoMark,
};
constexpr uint32_t GetPhotoMark(MVSerial photo) { return static_cast<uint32_t>(photo) << 21; }

enum MVSlideKeyFlags : uint64_t {  // older projects also have bit 48
    // Of the first opacity key; or of that of its place or size, if a photo is pushed or zoomed in
    kFadesOverLast = uint64_t{1} << 40,  // the photo fades in over the one before it
    kFadesAtStart = uint64_t{1} << 41,   // also if it is the first one
    // Of its last opacity key: the photo fades out in front of the next one, or before that comes
    kFadesOverNext = uint64_t{1} << 53,
    kFadesOutAlone = kFadesAtStart,
    // Of a key of its place or size: from then on, the next photo pushes it away
    kLeavesForNext = uint64_t{1} << 51,
    // Of a key of the anchor
    kLostPhoto = uint64_t{1} << 42,   // begins a page whose photo was deleted. The bits of kPhotoMark tell which one
    kWasInFront = uint64_t{1} << 43,  // and the object was in front of that
    kOtherSlide = uint64_t{1} << 44,  // begins a slide on which the object isn't
    // Of any key that makes slides
    kBeginsDrawnPage = uint64_t{1} << 45,  // the slide was made without a photo
    // Any of those: the slide begins even if the object ends then.
    kBeginsAnySlide = kLostPhoto | kOtherSlide | kBeginsDrawnPage,
    // Of a key at the end of a part of a drawing
    kLeadsOn = uint64_t{1} << 46,       // there is the next part then
    kLedToDeleted = uint64_t{1} << 47,  // there was one: it goes along with its figure while that moves on there
    // Of the key before that: a text that moves on, though another one was written on the next slide
    kMovesOn = uint64_t{1} << 49,
    // What moves where it was divided has all keys in each part. Beyond its ends, these begin no slides.
    kOfOtherPart = uint64_t{1} << 50,
    // What ended with the show ends before another slide now: this begins no slide, either.
    kEndsWay = uint64_t{1} << 52,

    // Keys of letters, masks and effects may note a time in all of these bits: see slide_squeezed_keys.h

    // Of a key of the volume: music fades out from then on, as it did at the end of a longer or shorter show. It
    // notes how much of the fade is cut off, as the music has just faded in there.
    kBeginsClosingFade = 1 << 8,
};
constexpr int kMarkShift = 32;  // of kPhotoMark in the flags of a key

// In the userData of what changes from slide to slide: the user has deleted the key that leads on to the next one.
constexpr uint64_t kRestsUntilNext = uint64_t{1} << 31;

// The parameters of an object's transform have room for a note, in the upper half of their userData:
// - Position: the photo of a page notes its own serial number, and so do captions whose photo was deleted in the
//   timeline. So copies have no mark. Voices note by how much they began before their photo until that was the first
//   one.
// - Anchor: captions and words note how long they have waited for the fade of their photo, while that is there at once;
//   or what lies on a photo, when it appeared there before that got too short, with a mark of its time now. A photo
//   or title that only lasts longer until words end, or that the user has made shorter than these, notes its own
//   length, with a mark of the one that it has in the bits of kPhotoMark. So does the last film if the user has typed a
//   longer one, for which it stands still.
// - Scale: parts of one drawing, each on other slides, note its serial number; and words how much later than their page
//   they begin, as they wait for those about a film.
// - Rotation and opacity: parts of what lay over several photos note their own serial number, and that of the whole. So
//   copies that the user makes are no parts. In the copy of a film, the whole is that of the original. Captions on a
//   page, which may get too short for them, note in their rotation how long they last, with a mark of their time now.
// - Volume, which isn't a part of the transform: see GetLostEnd
constexpr int kNoteShift = 32;
constexpr uint32_t GetNote(uint64_t userData) { return static_cast<uint32_t>(userData >> kNoteShift); }
constexpr void SetNote(uint64_t& userData, int64_t note) {
    userData = (userData & ((uint64_t{1} << kNoteShift) - 1)) | static_cast<uint64_t>(note) << kNoteShift;
}
