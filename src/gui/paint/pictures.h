// Loads the program's own pictures and cursors by number. A missing one is empty, but controls still keep its place.
// Main thread only.
#pragma once

#include "gui/paint/picture_ids.h"
#include "platform/events.h"
#include "platform/image.h"

platform::Image LoadResourceImage(int number);  // is kept in memory

// For disabled buttons, and for pressed ones.
platform::Image MakeGreyedImage(const platform::Image& image);
platform::Image MakeDimmedImage(const platform::Image& image);

// Makes a cursor of one of the pictures named "Cursor...". platform::Cursor has the common shapes.
const platform::Cursor& GetResourceCursor(LPicture::Id picture);
