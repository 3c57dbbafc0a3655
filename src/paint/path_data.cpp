/*
 * Reads path text piece by piece and turns arcs given by their end points into ellipse arcs for
 * LPathBuilder. The scan functions shorten the caller's view as they read and skip separators, so
 * a caller can alternate them until ScanPathCommand returns 0. AddEndpointArc gets centre, radii
 * and angles from ArcEndpointToCenter. PointAtDistance is independent of these and walks a list of
 * points.
 */
#include "paint/path_data.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

// The length is given because the text starts with a zero byte, where the constructor would
// otherwise stop.
constexpr std::string_view kSeparators("\0\t\n\r ,", 6);
constexpr std::string_view kNumberCharacters = "0123456789+-.Ee";
constexpr std::string_view kCommands = "MmZzLlHhVvCcSsQqTtAaFfPp";
constexpr double kRadians = std::numbers::pi / 180;

bool IsOneOf(char c, std::string_view set) { return set.find(c) != std::string_view::npos; }

void SkipSeparators(std::string_view& data) {
    while (!data.empty() && IsOneOf(data.front(), kSeparators)) data.remove_prefix(1);
}

// Returns the length of the number at the start of the text. "1-2" and ".5.5" are two numbers each.
size_t NumberLength(std::string_view data) {
    size_t length = 0;
    bool point = false;
    for (; length < data.size() && IsOneOf(data[length], kNumberCharacters); ++length) {
        const char c = data[length];
        const bool afterExponent = length && (data[length - 1] == 'e' || data[length - 1] == 'E');
        // A sign ends the number unless it comes first or follows an exponent mark: "1e-5-2" stops
        // after four characters.
        if ((c == '+' || c == '-') && length && !afterExponent) break;
        if (c == '.' && std::exchange(point, true)) break;
    }
    return length;
}

// The signed angle from u to v, between -π and π; positive is clockwise, as y increases downwards.
double VectorAngle(platform::Point u, platform::Point v) {
    return std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y);
}

}  // namespace

bool ScanPathNumber(std::string_view& data, double& number) {
    SkipSeparators(data);
    const size_t length = NumberLength(data);
    if (!length) return false;
    std::string_view digits = data.substr(0, length);
    if (digits.front() == '+') digits.remove_prefix(1);
    // from_chars leaves the number unchanged when it fails, so 0 also results for values out of
    // range such as "1e999".
    number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);  // a sign without digits means 0
    data.remove_prefix(length);
    SkipSeparators(data);
    return true;
}

char ScanPathCommand(std::string_view& data, char previous) {
    SkipSeparators(data);
    if (data.empty()) return 0;
    const char c = data.front();
    if (IsOneOf(c, kCommands)) {
        data.remove_prefix(1);
        SkipSeparators(data);
        return c;
    }
    // Further points after a move are lines: "M 1 2 3 4" gives M, then L. The numbers stay in the
    // text for the caller to read.
    return previous == 'M' ? 'L' : previous == 'm' ? 'l' : previous;
}

bool ArcEndpointToCenter(platform::Point from, platform::Point to, bool large, bool clockwise, double rx, double ry,
                         double rotation, LPathArc& arc) {
    rx = std::abs(rx);
    ry = std::abs(ry);
    if (from == to || !(rx > 0) || !(ry > 0)) return false;

    // Half of the chord, in the axes of the ellipse.
    const double cosine = std::cos(rotation * kRadians), sine = std::sin(rotation * kRadians);
    const double dx = (from.x - to.x) / 2, dy = (from.y - to.y) / 2;
    const double x = cosine * dx + sine * dy, y = cosine * dy - sine * dx;

    // The squared length of half the chord, measured in radii. Above 1 the ellipse cannot reach
    // both points, so the radii grow until it just does: from (0, 0) to (10, 0) with radii 3 it is
    // 25/9, and the radii become 5.
    const double stretch = (x * x) / (rx * rx) + (y * y) / (ry * ry);
    double offset = 0;  // distance of the centre from the middle of the chord
    if (stretch > 1) {
        rx *= std::sqrt(stretch);
        ry *= std::sqrt(stretch);
    } else {
        const double chord = rx * rx * y * y + ry * ry * x * x;
        // Equal points were refused above, as they would make the divisor 0. For the same points
        // with radii 10 the offset is √3, which puts the centre of a small clockwise arc at (5,
        // 8.66).
        offset = std::sqrt(std::max(0.0, rx * rx * ry * ry - chord) / chord);
        if (large == clockwise) offset = -offset;
    }
    const double cx = offset * rx * y / ry, cy = -offset * ry * x / rx;

    const platform::Point first = {(x - cx) / rx, (y - cy) / ry}, last = {(-x - cx) / rx, (-y - cy) / ry};
    arc.centre = {cosine * cx - sine * cy + (from.x + to.x) / 2, sine * cx + cosine * cy + (from.y + to.y) / 2};
    arc.rx = rx;
    arc.ry = ry;
    arc.start = VectorAngle({1, 0}, first);
    arc.sweep = VectorAngle(first, last);
    // VectorAngle gives the shorter way round, so a full turn is added if that runs against the
    // wanted direction: for the large clockwise arc with radii 10, -60 degrees becomes 300.
    if (clockwise && arc.sweep < 0) arc.sweep += 2 * std::numbers::pi;
    if (!clockwise && arc.sweep > 0) arc.sweep -= 2 * std::numbers::pi;
    return true;
}

void AddEndpointArc(LPathBuilder& path, platform::Point from, platform::Point to, bool large, bool clockwise, double rx,
                    double ry, double rotation) {
    LPathArc arc;
    if (ArcEndpointToCenter(from, to, large, clockwise, rx, ry, rotation, arc)) {
        path.AddEllipseArc(arc.centre, arc.rx, arc.ry, rotation * kRadians, arc.start, arc.sweep);
    } else if (from != to) {
        path.LineTo(to);
    }
}

bool PointAtDistance(const std::vector<platform::Point>& points, double distance, LPathPosition& position) {
    double walked = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        const platform::Point from = points[i - 1];
        const double dx = points[i].x - from.x, dy = points[i].y - from.y;
        const double length = std::hypot(dx, dy);
        // Lines without length are skipped, as they have no direction. A distance that ends on a
        // corner belongs to the line before it, and a negative one gives a point before the start.
        if (length > 0 && walked + length >= distance) {
            const double along = (distance - walked) / length;
            position.point = {from.x + along * dx, from.y + along * dy};
            position.direction = {dx / length, dy / length};
            position.normal = {dy / length, -dx / length};
            position.angle = std::atan2(dy, dx) / kRadians;
            // atan2 can give 180 for a line that runs straight to the left; this is reported as
            // -180.
            if (position.angle >= 180) position.angle -= 360;
            return true;
        }
        walked += length;
    }
    return false;
}
