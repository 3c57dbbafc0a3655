// Some features have two variants. The variant of a user is drawn at random when it is first needed, and then stored.
// With the environment variable SPLIT_VARIANTS=on or off, nothing is left to chance: it decides the draw, but doesn't
// change what is stored already. Tests start with empty settings, so it decides everything there.
#pragma once

#include <string_view>

bool IsVariantOn(std::string_view feature);  // stored for "Mediabin" as MORVANEMediabinon or MORVANEMediabinoff
bool IsSplitVariantOn(std::string_view onKey, std::string_view offKey);

void SetSplitVariant(std::string_view onKey, std::string_view offKey, bool on);  // sets the variant; for tests
