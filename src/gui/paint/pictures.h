// The pictures and cursors that come with the program, by number. A missing one is empty: it shows nothing, and what
// stands beside it doesn't move. Main thread only.
#pragma once

#include "gui/paint/picture_ids.h"
#include "platform/events.h"
#include "platform/image.h"

platform::Image LoadResourceImage(int number);  // stays loaded

// As buttons show a picture while they can't be pressed, and while they are.
platform::Image MakeGreyedImage(const platform::Image& image);
platform::Image MakeDimmedImage(const platform::Image& image);

// One of the pictures called "Cursor..."; other shapes are platform::Cursor's own.
const platform::Cursor& GetResourceCursor(LPicture::Id picture);
