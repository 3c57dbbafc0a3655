// The pages of a slide show. A page is what one photo fills: several slides if the photo has keys of its own, for
// example for a fade. Without a photo, each slide is a page. So is each pose of a drawn figure in front of a photo,
// which these pages share.
//
// While a photo fades into the next one, both are there. That time belongs to the page of the later one.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_list.h"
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

// True for a caption that is there before the photo of its page has come in, and didn't wait for that elsewhere.
bool IsBeforePhoto(const MVSourceComposition& composition, const MVPage& page, const MVObject& caption);

// Lets photos remember that they begin a page, and whether they fade in over the one before them, or at the start of
// the show. Call it before they get other neighbours.
void RememberPages(const MVSourceComposition& composition, const std::vector<MVPage>& pages);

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
