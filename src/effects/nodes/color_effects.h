// Effects that change colours where they are: one function for each, which gets the picture and the values of its time.
#pragma once

#include "media/source.h"
#include "model/effect_list.h"

// Null when it is none of these, or lacks a parameter.
LMediaSourceRef MakeColorEffect(const MVEffect& effect, const LMediaSourceRef& upstream);
