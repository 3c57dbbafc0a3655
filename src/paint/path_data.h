// Parses path data of drawings: numbers, commands and arcs.
#pragma once

#include <string_view>
#include <vector>

#include "paint/path_builder.h"

// These remove what they have read from the start of `data`. Blanks and commas are separators.
bool ScanPathNumber(std::string_view& data, double& number);
// Repeats the previous command if only numbers follow; 0 at the end.
char ScanPathCommand(std::string_view& data, char previous);

struct LPathArc {
    platform::Point centre;
    double rx = 0, ry = 0;        // enlarged if the end points are too far apart
    double start = 0, sweep = 0;  // the parameter of the ellipse, in radians
};
// False if no arc joins the points: they are equal, or a radius is 0. Callers then draw nothing, or a line.
bool ArcEndpointToCenter(platform::Point from, platform::Point to, bool large, bool clockwise, double rx, double ry,
                         double rotation, LPathArc& arc);

// Appends the arc or, if there is none, what replaces it. `from` must be the last point of the path.
void AddEndpointArc(LPathBuilder& path, platform::Point from, platform::Point to, bool large, bool clockwise, double rx,
                    double ry, double rotation);

struct LPathPosition {
    platform::Point point, direction, normal;  // the normal points to the left of the direction
    double angle = 0;                          // in degrees, from -180 to 180
};
// Finds the point at that distance along the lines; false beyond their end. Used for text on a path.
bool PointAtDistance(const std::vector<platform::Point>& points, double distance, LPathPosition& position);
