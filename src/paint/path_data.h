// The texts of drawings: numbers and commands of path data, and the arcs they speak of.
#pragma once

#include <string_view>
#include <vector>

#include "paint/path_builder.h"

// Both take what they read off the front of `data`. Blanks and commas separate.
bool ScanPathNumber(std::string_view& data, double& number);
char ScanPathCommand(std::string_view& data, char previous);  // repeats the previous one; 0 at the end

struct LPathArc {
    LPathPoint centre;
    double rx = 0, ry = 0;        // enlarged when the end points lie too far apart
    double start = 0, sweep = 0;  // the ellipse's own parameter, radians
};
// False: no arc joins these points (they coincide, or a radius is 0: the caller draws nothing, or a line).
bool ArcEndpointToCenter(LPathPoint from, LPathPoint to, bool large, bool clockwise, double rx, double ry,
                         double rotation, LPathArc& arc);

// Appends the arc, or what stands in for it when there is none. The path's last point is `from`.
void AddEndpointArc(LPathBuilder& path, LPathPoint from, LPathPoint to, bool large, bool clockwise, double rx,
                    double ry, double rotation);

struct LPathPosition {
    LPathPoint point, direction, normal;  // normal: to the left of the direction
    double angle = 0;                     // degrees, -180 to 180
};
// Where a walk along the lines arrives after `distance`; false beyond the end. Text on a path stands on it.
bool PointAtDistance(const std::vector<LPathPoint>& points, double distance, LPathPosition& position);
