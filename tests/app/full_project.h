// A project with every kind of object, fill, text animation and effect, with keys, masks and parents. For tests that
// treat whole projects at random.
#pragma once

#include <string>

void MakeFullProject(const std::string& path);  // two seconds long; its media files are elsewhere
