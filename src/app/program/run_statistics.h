// Counts the runs of the program and their duration in the settings, and opens the maker's pages at the end of a run.
#pragma once

#include "corelib/text/dates.h"

// `quiet` is true if the desktop session ends, which must not be delayed.
void RecordRunStatistics(LDateTime start, bool quiet);
// Call it at the start; shows the page that couldn't open at the end of the last desktop session.
void ThankAfterLogIn();
