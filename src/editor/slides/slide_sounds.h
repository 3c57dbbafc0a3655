// Where words begin in a slide show, and how its slides wait for them. For music, see slide_songs.h.
#pragma once

#include <optional>

#include "editor/slides/slide_music.h"

// Lets a new sound begin with the current page, or after other words there. If its photo fades in while somebody may
// still speak about the one before it, it waits for that. Returns false for a song, which is left as it is, though the
// last photo waits for a tale; what was just recorded is one only if it is long, the first sound, and begins with the
// show. The last page lasts until the end of the words. A page with others does so itself, and so does one with nothing
// but texts, which may have had no length of its own yet; but long words go on over the photos behind it. The same page
// stays the current one, also if it begins later now.
bool PutWordsOnPage(MVSourceComposition& composition, MVObject& sound, MVSlideArrangement& show,
                    bool isRecorded = false);

// What was said after words that are about to be deleted follows those before them, or begins when they did: they may
// have been recorded anew. A song takes the place of a deleted one if it waits behind the end of the show, or if the
// other was there for most of that.
void CloseSilence(const MVSourceComposition& composition, const std::vector<MVSerial>& deleted);

// After words were deleted, those that have waited for them no longer do. A show that only lasted longer than its last
// page until they ended, as `before` tells, ends with that page.
void StopWaiting(MVProject& project, MVSourceComposition& composition, const MVSlideArrangement& before);

// True for a voice from the timeline, and not for a noise that was put to a moment of a picture.
bool IsVoice(const MVMusic& music, const MVSlideArrangement& show);
// True if another voice, from the timeline or added, is heard at that time. Breaths don't count.
bool IsHeardWithOthers(const MVSourceComposition& composition, const MVObject& voice, const MVTimeSpan& time,
                       const MVSlideArrangement& show);
// A voice from the timeline is about to last for `duration`, while slides are shown. If that is longer, it counts as
// added words from then on, and so do others that it would reach: these wait until it has ended. Voices that were heard
// together before stay so.
void MarkLongerVoice(const MVSourceComposition& composition, const MVObject& voice, int64_t duration,
                     const MVSlideArrangement& show);

// Finds out how long the new pages last for their words. Only the first call for an arrangement does so. A photo has
// its own length, and lasts until its words end only
// - if the next ones would begin before that, unless they, or others before them, did so already: the user may have
//   wanted it,
// - if it has several sentences, or if a film with sound follows,
// - if it is the last one, unless the user has typed a length that cuts words off.
// Only the last film does so, too, and stands still. Behind others, the next words wait until those about them have
// ended, and their photo lasts longer by as much. Words on `newPage` are new, so that nobody has wanted to hear them
// together with others.
void KeepWordsApart(const MVSourceComposition& composition, const std::vector<MVMusic>& music, MVSlideArrangement& show,
                    std::optional<size_t> newPage = {});

// A voice from the timeline may begin before its photo. If that becomes the first one, it remembers by how much.
// Returns 0 if it no longer begins with its page.
double GetLostLead(const MVObject& sound, double pageStart);
void RememberLostLead(MVObject& sound, double lead);

// How much later words begin on their page, as they have waited for those about a film. Elsewhere, they don't.
double GetWaitForWords(const MVMusic& words, const MVSlideArrangement& show);
// Notes it if words have got such a place in the new row. Without others, they would begin after that `pause`.
void RememberWaitForWords(MVObject& sound, const MVSlideArrangement& show, double pause = 0);

// Words that were added to the same page as these, and follow them
std::vector<MVObject*> ListWordsBehind(const MVSourceComposition& composition, const MVObject& words,
                                       const MVSlideArrangement& show);
// If words got longer by `way`, those behind them, and on the next page, still wait for their end. The show lasts until
// all of them were heard.
void LetWordsWait(MVProject& project, MVSourceComposition& composition, const MVObject& words,
                  const std::vector<MVObject*>& next, int64_t way);

// For a speech whose own page isn't in the new row: if it is mostly heard on later ones, it goes on with these, unless
// both it and others there were added to their slides. Returns the place in the row; none if it goes with its page.
std::optional<size_t> FindLaterPage(const MVMusic& speech, const std::vector<MVMusic>& all,
                                    const MVSlideArrangement& show);
