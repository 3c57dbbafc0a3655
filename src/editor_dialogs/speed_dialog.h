#pragma once

#include <optional>

class LWindow;

// How fast an object plays: 1 is its normal speed, below 0 it plays backwards.
std::optional<double> RunSpeedChangeDialog(LWindow* owner, double factor);
