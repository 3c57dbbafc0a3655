// A field that has replaced a typed value, since it isn't allowed, tells so. If the same key or click was to close the
// dialog, the dialog stays open, so that the user sees the new value.
#pragma once

#include "platform/view.h"

void TypingWasCorrected(platform::View& field);
// The field that was corrected since the last press of a key or mouse button; null if there is none, and for the second
// call.
platform::Ref<platform::View> TakeCorrectedField();
