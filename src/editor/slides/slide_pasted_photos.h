// Pasted photos bring their pages along, or fill those that have lost theirs.
#pragma once

#include "editor/slides/slide_pasted_show.h"

// Places pasted photos with all that was copied with them, and returns the first new page.
size_t PlacePhotos(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition, size_t page,
                   MVSlideArrangement& show);
