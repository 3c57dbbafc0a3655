// The pages of a slide show. A page is what one photo fills: several slides if the photo has keys of its own, for
// example for a fade. Without a photo, each slide is a page. So is each pose of a drawn figure in front of a photo,
// which these pages share.
//
// While a photo fades into the next one, both are there. That time belongs to the page of the later one.
#pragma once

#include <vector>

#include "editor/commands/slide_list.h"

struct MVPage : MVTimeSpan {
    MVSlideRange slides;
    MVSerial photo = 0;         // with which it begins, unless something else follows there
    double seen = 0;            // when it has faded in
    bool goesOn = false;        // true if the page before it has the same photo, or had it, and that is no title
    bool hasLostPhoto = false;  // see MarkLostPhoto
    uint32_t lostPhoto = 0;     // which one: its GetPhotoMark
    bool isTitle = false;       // begins with a title or a sketch, behind which others are seen
    double fadeIn = 0;          // how long the photo before it is still needed behind this one
    double fadeOut = 0;         // how long its own photo goes on in front of the next one
    double rest = 0;            // without the photo, at the end; filled if the page gets another length
};

// A single photo that is there on all slides is no page, but their background. In a part of a show, for example a
// copied photo, it is one.
std::vector<MVPage> ListPages(const MVSourceComposition& composition, const std::vector<MVSlide>& slides,
                              bool isPart = false);
size_t FindPageAtTime(const std::vector<MVPage>& pages, double milliseconds);  // the first one if it is too early

// The slides that are moved, copied and deleted together with each one.
std::vector<MVSlideRange> GroupSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides);

// Lets photos remember that they begin a page, and whether they fade in over the one before them, or at the start of
// the show. Call it before they get other neighbours.
void RememberPages(const MVSourceComposition& composition, const std::vector<MVPage>& pages);

// If something remains on a page whose photo is deleted, that page still begins then, and goes on until the next one.
void MarkLostPhoto(MVObject& remaining, const MVPage& page, bool wasInFront);
// For a new photo. True if the object was marked, and was in front of the old one.
bool ForgetLostPhoto(MVObject& remaining);

// Flags of copied objects, beside those of MVObject
enum : uint32_t {
    kWasInShow = 1 << 14,      // all slides were copied
    kHadPage = 1 << 16,        // it had a page of its own
    kEndedEarly = 1 << 17,     // it was there after all other photos, but not until the end of the show
    kKeepsDistance = 1 << 18,  // all that lay between it and the photo before was copied, too
    kStayed = 1 << 19,         // words that have stayed when their photo or title was cut
    kFilledPage = 1 << 20,     // it was there from the start of its page to the end
    kPhotoMark = ~0U << 21,    // a part of the photo's serial number: what it has left behind has the same mark
};
constexpr uint32_t GetPhotoMark(MVSerial photo) { return static_cast<uint32_t>(photo) << 21; }

// True if the page can't close without a loss, though the object is also there on others: it is a text that was copied
// with the page, a figure that moves, or anything that is seen there beside a title. A frame around photos isn't
// needed.
bool HasOwnPose(MVObject& object, const MVPage& page);

// When titles begin that are seen without a photo
std::vector<double> FindStartsOfTitles(const MVSourceComposition& composition);

// False for images and videos that are always small, and for sketches, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object);
bool HasLargePicture(const MVSourceComposition& composition, const MVTimeSpan& span);
