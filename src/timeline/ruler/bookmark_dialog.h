// The dialog for the name and the colour of a bookmark.
#pragma once

#include <optional>

#include "timeline/ruler/time_ruler.h"

std::optional<LTimeLineBookmark> RunBookmarkDialog(LWindow* owner, const LTimeLineBookmark& bookmark);
