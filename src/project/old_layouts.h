// Projects of formats 1 and 2 measured in pixels. Now a composition is 1 high, its centre is the origin, and objects
// have units of their own.
#pragma once

class MVProject;

void ConvertOldLayout(MVProject& project);  // looks the same afterwards
