// When an object is there on pages that follow each other in the new row.
#pragma once

#include "editor/slides/slide_captions.h"
#include "editor/slides/slide_keys.h"

class MVObjectTimes {
public:
    // `home` are the existing pages on which the object was.
    MVObjectTimes(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row,
                  const MVCaptions& captions, const MVObject& object, const MVSlideRange& home)
        : composition_(composition), show_(show), row_(row), captions_(captions), object_(object), home_(home) {}

    // `pages` are new ones. An object that `isWhole` was there on as many, and doesn't care for their order, like rain.
    MVPlacement Find(const MVSlideRange& pages, bool isWhole);

private:
    void PlaceStart();
    // True for others than before, beside which what comes `lead` before the next page can't be read.
    bool HasCaptionUntilEnd(size_t page, double lead) const;
    // Captions that last as long as their photo mostly appear when that has faded in. Where it is there at once, or
    // was deleted, they don't wait, and neither does what goes on from the page before.
    void WaitForFade();

    // For an object that also ended on the last page of its placement before
    void PlaceEnd();
    void FadeIntoNext();  // for a photo
    // What a film of the same length as before changes, it changes with the same pictures, also under a fade.
    void KeepClip();
    // True if the photo of these pages was in front of the next one, or had none behind it
    bool WasInFrontOfNext() const { return home_.last >= show_.CountPages() || show_.pages[home_.last].fadeIn == 0; }
    // What changes at the end of an object still does so there. `rest` is how long that was behind its last page.
    void TakeEndAlong(double rest);
    // False if it has faded out when the page behind its own ones begins: then it covers nothing there.
    bool IsSeenOverNext() const;
    // How long something that isn't a photo is still there behind its last new page, if it was behind that for `rest`
    double GetRestOverNext(size_t page, double rest) const;
    // If a photo now fades in over the page, what is drawn there lasts as long. What lies on a photo does so, too,
    // unless the next one has captions by then.
    bool StaysForFade(size_t page) const;

    // For an object that begins and ends with the same pages as before
    void FitBothEnds();
    // For a clip over several pages that was played to its end: that is seen again, unless it would only flash up.
    void PlayToEnd();
    // Captions keep their times if their page gets another end. Those that no longer fit share the rest of its time,
    // until it is longer again.
    void PlaceCaption();
    bool KeepsBeginning() const;  // true if only the last slide has another length
    // For a caption on a clip that is played at another speed: the clip fades in for as long as before. What appears
    // until then does so, too, and stays for as many pictures as before.
    void PlaceOnClip();

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const MVSlideRow& row_;
    const MVCaptions& captions_;
    const MVObject& object_;
    const MVSlideRange home_;
    const MVTimeSpan span_ = GetTimeSpan(object_);
    MVPlacement placement_;
};
