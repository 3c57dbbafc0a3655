// Converts projects of formats 1 and 2, which measure in pixels. In current projects a composition has height 1 and its
// origin in the centre, and objects have their own units.
#pragma once

class MVProject;

void ConvertOldLayout(MVProject& project);  // looks the same afterwards
