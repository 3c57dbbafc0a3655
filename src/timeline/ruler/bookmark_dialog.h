// Names a bookmark and gives it a colour.
#pragma once

#include <optional>

#include "timeline/ruler/time_ruler.h"

std::optional<LTimeLineBookmark> RunBookmarkDialog(LWindow* owner, const LTimeLineBookmark& bookmark);
