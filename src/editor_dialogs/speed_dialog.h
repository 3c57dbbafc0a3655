#pragma once

#include <optional>

class LWindow;

// Asks for the playback speed of an object: 1 is normal, negative speeds play backwards.
std::optional<double> RunSpeedChangeDialog(LWindow* owner, double factor);
