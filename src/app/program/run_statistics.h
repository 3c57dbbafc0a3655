// What the end of a run leaves in the settings, and the maker's pages that open then.
#pragma once

#include "corelib/text/dates.h"

void RecordRunStatistics(LDateTime start, bool quiet);  // quiet: the session ends, and nothing may hold it up
void ThankAfterLogIn();  // at the start: shows the page that had to wait when the desktop session ended
