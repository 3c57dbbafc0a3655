// Some features have two variants. The variant of a user is drawn at random when it is first needed, and then stored.
// The environment variable SPLIT_VARIANTS=on or off overrides this, for example in tests.
#pragma once

#include <string_view>

bool IsVariantOn(std::string_view feature);  // stored for "Mediabin" as MORVANEMediabinon or MORVANEMediabinoff
bool IsSplitVariantOn(std::string_view onKey, std::string_view offKey);

void SetSplitVariant(std::string_view onKey, std::string_view offKey, bool on);  // sets the variant; for tests
