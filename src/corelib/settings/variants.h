// Some features come in two variants. Which one a user gets is drawn at random at the first question and stays so.
// SPLIT_VARIANTS=on or off in the environment decides instead, as in tests.
#pragma once

#include <string_view>

bool IsVariantOn(std::string_view feature);  // of this program: "Mediabin" is MORVANEMediabinon or MORVANEMediabinoff
bool IsSplitVariantOn(std::string_view onKey, std::string_view offKey);

void SetSplitVariant(std::string_view onKey, std::string_view offKey, bool on);  // as if it had been drawn: for tests
