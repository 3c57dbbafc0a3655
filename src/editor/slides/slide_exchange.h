// Who deletes a photo, and then adds another one, exchanges it. All else is as it was before then: captions, headings,
// words and fades, which the deletion has adapted to the other slides.
#pragma once

#include <memory>
#include <vector>

#include "editor/edit.h"

class MVMediaSource;
struct MVSlideArrangement;

struct MVDeletedPhoto {
    MVDeletedPhoto(const MVSourceComposition& composition, MVSerial object)
        : before(composition, MVCopy::Exact), photo(object) {}

    MVSourceComposition before;
    MVSerial photo = 0;
    std::vector<MVSerial> others;  // what was deleted with it
};

// Call one of them before a slide, or these objects, are deleted. Null if no photo is among them; of several, this is
// the one that is seen. For a slide, `others` also has words that may stay, as they are longer.
std::shared_ptr<MVDeletedPhoto> KeepSlideBeforeDelete(const MVSourceComposition& composition,
                                                      const MVSlideArrangement& show, size_t page);
std::shared_ptr<MVDeletedPhoto> KeepPhotoBeforeDelete(const MVSourceComposition& composition,
                                                      const std::vector<MVSerial>& objects);

// The photo of a slide that was deleted just now, alone or with others. Null as soon as something else changes, or
// another slide is shown. Ask before an edit, which forgets it.
std::shared_ptr<const MVDeletedPhoto> FindDeletedPhoto(const MVEditorSession& session);
// Puts the new one in its place, with the fades and the length of the old one. It also lies as that, unless it was
// copied. A film has its own length.
MVObject& ExchangePhoto(MVEditorSession& session, MVEdit& edit, const MVDeletedPhoto& deleted,
                        std::unique_ptr<MVObject> photo);
// Lets the object show another file. If it was a copy of the photo beside it, captions now wait, and stay, for its
// fade.
void ReplaceFile(MVEditorSession& session, MVEdit& edit, MVObject& object, MVMediaSource& file);
// The same as ExchangePhoto with a photo that was just pasted alone. False, without any change, if something else was
// pasted. `last`: see PlacePasted
bool PasteInPlace(MVEditorSession& session, MVEdit& edit, const MVDeletedPhoto& deleted, MVShownSlides& last);
