// The pictures and cursors that come with the program, by number. A missing one is empty: it shows nothing, and what
// stands beside it doesn't move.
#pragma once

#include "platform/events.h"
#include "platform/image.h"

platform::Image GetPicture(int number);  // kept once loaded; empty: none
platform::Image GetPicture(int number, int width, int height);

// As buttons show a picture that can't be pressed, and one that is.
platform::Image MakeGreyedImage(const platform::Image& image);
platform::Image MakeDimmedImage(const platform::Image& image);

platform::Cursor GetCursor(int number);  // without a picture: the arrow
