// Who deletes a photo, and then adds another one, exchanges it. When the slide closed, its headings, words and
// bookmarks became those of its neighbours. So the new photo doesn't get a slide of its own, but the old one returns.
#pragma once

#include <utility>
#include <vector>

#include "editor/edit.h"

struct MVClosedSlide {
    MVClosedSlide(const MVSourceComposition& composition, int64_t time, std::vector<MVSerial> objects = {})
        : before(composition, MVCopy::Exact), deleted(std::move(objects)) {
        before.currentTime = time;
    }

    MVSourceComposition before;  // shows the slide
    std::vector<MVSerial> deleted;
};

// Brings back the slide that was deleted just now, without its photo, and shows it. What is returned holds it open:
// delete that object when the new photo is there. 0 if there was none.
MVSerial ReopenSlide(MVEditorSession& session, MVEdit& edit);
