// A project with everything in it: each kind of object, fill, text animation and effect, with keys, masks and parents.
// For tests that use whole projects in ways that nobody foresees.
#pragma once

#include <string>

void MakeFullProject(const std::string& path);  // two seconds long; its media files lie elsewhere
