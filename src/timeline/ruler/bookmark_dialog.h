// The dialog for the name and the colour of a bookmark.
#pragma once

#include <optional>

#include "model/composition.h"

class LWindow;

std::optional<LTimeLineBookmark> RunBookmarkDialog(LWindow* owner, const LTimeLineBookmark& bookmark);
