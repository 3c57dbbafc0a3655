// The pictures and cursors that come with the program, by number. A missing one is empty: it shows nothing, and what
// stands beside it doesn't move. Main thread only.
#pragma once

#include "platform/events.h"
#include "platform/image.h"

platform::Image LoadResourceImage(int number);  // stays loaded

// As buttons show a picture while they can't be pressed, and while they are.
platform::Image MakeGreyedImage(const platform::Image& image);
platform::Image MakeDimmedImage(const platform::Image& image);

// Of resources/pictures; other shapes are platform::Cursor's own.
enum LPictureCursor {
    kCursorGrab = 514,
    kCursorMove = 515,
    kCursorPencil = 517,
    kCursorRotate = 518,
    kCursorSlipMedia = 519,
    kCursorResizeDiagonally = 607,
    kCursorBusy = 608,
};
const platform::Cursor& GetResourceCursor(LPictureCursor number);
