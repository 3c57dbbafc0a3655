// The pages of a slide show. A page is what one photo fills: several slides if the photo has keys of its own, for
// example for a fade. Without a photo, each slide is a page. So is each pose of a drawn figure in front of a photo,
// which these pages share.
//
// While a photo fades into the next one, both are there. That time belongs to the page of the later one.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "editor/commands/slide_flags.h"
#include "editor/commands/slide_list.h"
#include "model/time_math.h"

struct MVPage : MVTimeSpan {
    MVSlideRange slides;
    MVSerial photo = 0;         // or a title, with which it begins; 0 if something else follows on the same page
    size_t main = 0;            // of the slides, the one that gets longer or shorter with the page: no fade
    double shortestMain = 0;    // the least length of that, beside other details of its photo; 0 without these
    double seen = 0;            // when it has faded in
    bool goesOn = false;        // true if the page before it has the same photo, or had it, and that is no title
    bool hasLostPhoto = false;  // see MarkLostPhoto
    uint32_t lostPhoto = 0;     // which one: its GetPhotoMark
    bool isTitle = false;       // begins with a title or a sketch, behind which others are seen
    bool isDrawn = false;       // was made without a photo: it stays when it is emptied
    double fadeIn = 0;          // how long the photo before it is still needed behind this one
    bool standsStill = false;   // then only the photo that already lies behind it goes on there
    double lostFade = 0;        // the same for its photo that is being deleted
    double fadeOut = 0;         // how long its own photo goes on in front of the next one
    double lentEnd = 0;         // of its clip: is only seen while the next page fades in over it
    double rest = 0;            // without the photo or drawing, at the end; filled if the page gets another length
    double cut = 0;             // how much of the empty time before it was cut from the start of its photo
    // The same time, or, while its photo fades in, when that is seen
    int64_t FindSeenTime(double time) const {
        return RoundToInteger(
            std::max(time, std::min(seen, std::floor(end) - 1)));  // the next page begins at the floor
    }
    bool HasScene() const { return photo || hasLostPhoto; }  // a title, or a photo that it has or had
    bool ShowsPhoto() const { return photo && !isTitle; }
    bool HasPhoto() const { return ShowsPhoto() || hasLostPhoto; }  // or had one
};

// A single photo that is there on all slides is no page, but their background, unless it had a page when slides were
// last arranged. In a part of a show, for example a copied photo, it is one.
std::vector<MVPage> ListPages(const MVSourceComposition& composition, const std::vector<MVSlide>& slides,
                              bool isPart = false);
size_t FindPageAtTime(const std::vector<MVPage>& pages, double milliseconds);  // the first one if it is too early
// If a photo is shown in parts that all last as long as slides, such as its details, what is added then is only for the
// current one. Otherwise, it is for the whole page: a fade or a zoom is no part.
MVTimeSpan FindPart(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, const MVPage& page,
                    double milliseconds);
// From then on, nothing follows: new pages come to the end of the show.
bool IsBehindLastPage(const MVSourceComposition& composition, const std::vector<MVPage>& pages, double milliseconds);

// The slides that are moved, copied and deleted together with each one.
std::vector<MVSlideRange> GroupSlides(const std::vector<MVPage>& pages);

// True for another photo on the same page, side by side with it as in a collage.
bool IsPhotoBeside(const MVObject& photo, const MVObject& object);
// Those that begin together with it
std::vector<MVObject*> ListBeside(const MVSourceComposition& composition, const MVObject& photo);

// True for a caption that is there before the photo of its page has come in, and didn't wait for that elsewhere.
bool IsBeforePhoto(const MVSourceComposition& composition, const MVPage& page, const MVObject& caption);

// Lets photos remember that they begin a page, and whether they fade in over the one before them, or at the start of
// the show. Call it before they get other neighbours.
void RememberPages(const MVSourceComposition& composition, const std::vector<MVPage>& pages);

// Lets a photo remember that it fills a page, though it may get smaller than what lies on it; or a caption, that it lay
// on a photo which was deleted in the timeline.
void RememberPhoto(MVObject& object);
bool RemembersPhoto(const MVObject& object);
bool LayOnPhoto(const MVObject& caption);                                                   // that was deleted there
void RememberPhotos(const MVSourceComposition& original, const MVSourceComposition& copy);  // of a whole composition

// Lets the keys at these times remember that pages without a photo begin there, in order of time. Others forget it.
void RememberDrawnPages(const MVSourceComposition& composition, const std::vector<double>& starts);

// If something remains on a page whose photo is deleted, that page still begins then, and goes on until the next one.
void MarkLostPhoto(MVObject& remaining, const MVPage& page, bool wasInFront);
// True if the page at that time has lost its photo: a new one that comes there may fill it.
bool HasLostPhoto(const MVSourceComposition& composition, int64_t time);
// For a new photo. True if the object was in front of the old one. If it has no mark, returns `isNew`.
bool ForgetLostPhoto(MVObject& remaining, bool isNew = false);

// True if the page can't close without a loss, though the object is also there on others: it is a text that was copied
// with the page, a figure that moves, or anything that is seen there beside a title. A frame around photos isn't
// needed.
bool HasOwnPose(MVObject& object, const MVPage& page);

// True if copied slides share anything but photos.
bool HasDrawnSlides(const MVSourceComposition& composition);

// In the timeline, the bar of a photo or title may have got another start. Its slide still begins at its first key, or
// when the photo begins to fade in; but if a photo only moves from that key on, with its bar.
double GetSlideStart(const MVObject& object);

// When photos are seen, in order of time. Backgrounds of others, and what lies on them, aren't among them.
std::vector<std::pair<const MVObject*, MVTimeSpan>> ListPhotoTimes(const MVSourceComposition& composition);

// For a film without keys. In the timeline, only the ends of photos may have been pulled, each in front of those that
// follow it, or only their starts. Returns when others no longer hide the photo, and when they do so for good.
MVTimeSpan FindUncoveredTime(const MVSourceComposition& composition, const MVObject& photo);

MVRectangle FindBox(const MVObject& object, int64_t time);    // of the object
MVRectangle FindBox(const MVObject& object);                  // in the middle of its time: it may fly in, and out
bool Overlap(const MVObject& object, const MVObject& other);  // then, if they were there together
// Such as a way on a map, a frame, or a ray of light from top to bottom: it makes no text illegible.
bool MayLieBelowText(const MVObject& object);

// When titles begin that are seen without a photo
std::vector<double> FindStartsOfTitles(const MVSourceComposition& composition);

// False for images and videos that are always small, and for sketches, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object);
// True for a ground that was drawn over all of the frame: nobody would see a photo behind it.
bool CoversFrame(const MVSourceComposition& composition, const MVObject& object);
// True, too, for a nested composition that has such a ground, or a photo
bool HidesPhotos(const MVSourceComposition& composition, const MVObject& object);
// True, too, for small ones that had a page when slides were last arranged, but not for the background of drawn slides.
bool IsPhoto(const MVSourceComposition& composition, const MVObject& object);
bool HasLargePicture(const MVSourceComposition& composition, const MVTimeSpan& span);
