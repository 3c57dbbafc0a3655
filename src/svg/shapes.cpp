/*
 * Turns the attributes of shape elements into geometry. Simple shapes take their numbers from the
 * style, where lengths are already read, and lists of points come from the attribute. Paths go
 * through PathDataReader, which takes one command after another from the front of the text and
 * keeps the current point, the start of the part and the last control point between them. Its
 * commands read all their numbers before they draw, so a mistake leaves the path as it was after
 * the last complete command.
 */
#include "svg/shapes.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <utility>

#include "paint/path_data.h"

namespace {

constexpr std::string_view kShapes[] = {"path", "rect", "circle", "ellipse", "line", "polygon", "polyline"};

// Reads up to the first mistake.
std::vector<platform::Point> ReadPointList(std::string_view text) {
    // A number without a partner at the end is dropped: "1 2 3" gives one point.
    std::vector<platform::Point> points;
    for (platform::Point p; ScanPathNumber(text, p.x) && ScanPathNumber(text, p.y);) points.push_back(p);
    return points;
}

class PathDataReader {
public:
    PathDataReader(std::string_view data, std::vector<size_t>* arcParts) : data_(data), arcParts_(arcParts) {}
    LPathBuilder Read();

private:
    bool ReadCommand(char command, char previous);
    bool ReadPoints(std::span<platform::Point> points);
    bool ReadAxis(double& coordinate);
    bool ReadArc();
    bool ReadFlag(bool& flag);

    void Draw() {  // moves wait for a line or curve, so that only the last one counts
        if (std::exchange(moved_, false)) path_.MoveTo(start_);
    }
    void CurveTo(platform::Point control1, platform::Point control2, platform::Point end);
    void QuadTo(platform::Point control, platform::Point end);
    // The last control point, mirrored at the current point: from 8,5 at 10,0 to 12,-5. This makes
    // sense only right after a curve of the same kind, which ReadCommand checks.
    platform::Point Reflected() const { return {2 * at_.x - control_.x, 2 * at_.y - control_.y}; }

    std::string_view data_;
    std::vector<size_t>* arcParts_;
    LPathBuilder path_;
    platform::Point at_, start_, control_;  // `control_` is the last control point of the previous curve
    bool relative_ = false, moved_ = true;
};

bool IsOneOf(char c, std::string_view set) { return c && set.find(c) != std::string_view::npos; }

LPathBuilder PathDataReader::Read() {
    char previous = 0;
    while (true) {
        const size_t left = data_.size();
        const char command = ScanPathCommand(data_, previous);
        // "Z" takes no numbers, so repeating it for a number that follows would never get further
        // in the text.
        if (!command || (IsOneOf(command, "Zz") && data_.size() == left)) break;  // stops at numbers without a command
        if (!previous && !IsOneOf(command, "Mm")) break;
        relative_ = std::islower(static_cast<unsigned char>(command));
        if (!ReadCommand(static_cast<char>(std::toupper(command)), static_cast<char>(std::toupper(previous)))) break;
        previous = command;
    }
    // Gives the path away, so a reader can be used once.
    return std::move(path_);
}

bool PathDataReader::ReadCommand(char command, char previous) {
    std::array<platform::Point, 3> p;
    // Starts at the current point, because "H" and "V" change just one of the coordinates.
    platform::Point to = at_;
    switch (command) {
        case 'M':
            if (!ReadPoints({p.data(), 1})) return false;
            start_ = at_ = p[0];
            moved_ = true;
            return true;
        case 'L':
        case 'H':
        case 'V':
            if (command == 'L' ? !ReadPoints({&to, 1}) : !ReadAxis(command == 'H' ? to.x : to.y)) return false;
            Draw();
            path_.LineTo(at_ = to);
            return true;
        case 'C':
            if (!ReadPoints(p)) return false;
            CurveTo(p[0], p[1], p[2]);
            return true;
        case 'S':
            if (!ReadPoints({p.data(), 2})) return false;
            CurveTo(IsOneOf(previous, "CS") ? Reflected() : at_, p[0], p[1]);
            return true;
        case 'Q':
            if (!ReadPoints({p.data(), 2})) return false;
            QuadTo(p[0], p[1]);
            return true;
        case 'T':
            if (!ReadPoints({p.data(), 1})) return false;
            QuadTo(IsOneOf(previous, "QT") ? Reflected() : at_, p[0]);
            return true;
        case 'A': return ReadArc();
        case 'Z':
            // "M5 5Z" has nothing to close, so it gets a line of no length at 5,5.
            if (moved_) {  // a dot
                Draw();
                path_.LineTo(at_);
            }
            path_.Close();
            // The next command may draw without a move. It then begins a new part at the same
            // start, which `moved_` makes Draw add.
            at_ = start_;
            moved_ = true;
            return true;
        default: return false;
    }
}

bool PathDataReader::ReadPoints(std::span<platform::Point> points) {
    // All points of a relative command count from the point before it, since `at_` changes only
    // after they are read. At 10,10, "c1 1 2 2 3 3" ends at 13,13.
    for (platform::Point& p : points) {
        if (!ScanPathNumber(data_, p.x) || !ScanPathNumber(data_, p.y)) return false;
        if (relative_) p = {p.x + at_.x, p.y + at_.y};
    }
    return true;
}

bool PathDataReader::ReadAxis(double& coordinate) {
    double number = 0;
    if (!ScanPathNumber(data_, number)) return false;
    coordinate = relative_ ? coordinate + number : number;
    return true;
}

bool PathDataReader::ReadArc() {
    double rx = 0, ry = 0, rotation = 0;
    bool large = false, clockwise = false;
    platform::Point to;
    if (!ScanPathNumber(data_, rx) || !ScanPathNumber(data_, ry) || !ScanPathNumber(data_, rotation) ||
        !ReadFlag(large) || !ReadFlag(clockwise) || !ReadPoints({&to, 1})) {
        return false;
    }
    Draw();
    // Counted after Draw, so that a waiting move isn't taken for a piece of the arc. If 1 element
    // is there and the arc adds 3, `arcParts_` gets 1 and 2, but not 3, where the arc ends.
    size_t part = path_.Elements().size();
    AddEndpointArc(path_, at_, to, large, clockwise, rx, ry, rotation);
    for (; arcParts_ && part + 1 < path_.Elements().size(); ++part) arcParts_->push_back(part);
    at_ = to;
    return true;
}

// Reads one character as a flag: "0110" is two flags and the number 10.
bool PathDataReader::ReadFlag(bool& flag) {
    // If only separators are left, the position is cut to the size, the text becomes empty and the
    // flag fails.
    data_.remove_prefix(std::min(data_.find_first_not_of(" ,\t\r\n"), data_.size()));
    if (!data_.starts_with('0') && !data_.starts_with('1')) return false;
    flag = data_.front() == '1';
    data_.remove_prefix(1);
    return true;
}

void PathDataReader::CurveTo(platform::Point control1, platform::Point control2, platform::Point end) {
    Draw();
    path_.CurveTo(control1, control_ = control2, at_ = end);
}

void PathDataReader::QuadTo(platform::Point control, platform::Point end) {
    Draw();
    // The curve needs the old `at_` as its start, so that changes afterwards. The control point is
    // kept for a "T" that follows; in a row of them, each mirrors the one before.
    path_.AddQuadratic(at_, control_ = control, end);
    at_ = end;
}

}  // namespace

bool IsSvgShape(std::string_view elementName) { return std::ranges::find(kShapes, elementName) != std::end(kShapes); }

std::optional<LSvgGeometry> ReadSvgGeometry(const LXmlNode& element, const LSvgStyle& style) {
    using S = LSvgStyle;
    const std::string& name = element.name;
    if (name == "path") return LSvgPath{ParsePathData(GetXmlAttribute(element, "d"))};
    const auto isNegative = [&](S::Length a, S::Length b) { return style.Get(a) < 0 || style.Get(b) < 0; };
    if ((name == "circle" && isNegative(S::R, S::R)) || (name == "ellipse" && isNegative(S::Rx, S::Ry)) ||
        (name == "rect" && isNegative(S::Width, S::Height)))
        return std::nullopt;
    if (name == "circle") return LSvgCircle{style.Get(S::Cx), style.Get(S::Cy), style.Get(S::R)};
    if (name == "ellipse") {  // without one radius, it is a circle
        double rx = style.Get(S::Rx), ry = style.Get(S::Ry);
        // A radius of 0 may be missing or written so, and just the missing one is replaced: "ry"
        // of 5 alone gives a circle, but with "rx" of 0 the width stays 0.
        if (rx == 0 && GetXmlAttribute(element, "rx").empty()) rx = ry;
        if (ry == 0 && GetXmlAttribute(element, "ry").empty()) ry = rx;
        return LSvgEllipse{style.Get(S::Cx), style.Get(S::Cy), rx, ry};
    }
    if (name == "line") return LSvgLine{style.Get(S::X1), style.Get(S::Y1), style.Get(S::X2), style.Get(S::Y2)};
    if (name == "rect") {
        LSvgRect rect = {style.Get(S::X),      style.Get(S::Y),  style.Get(S::Width),
                         style.Get(S::Height), style.Get(S::Rx), style.Get(S::Ry)};
        // The style can't tell a missing radius from 0, so the attributes are read again. If
        // either is written as 0, both become 0 and the corners are sharp; with "ry" of 5 alone,
        // the 0 for "rx" stays as the sign that it is missing.
        for (const std::string_view side : {"rx", "ry"}) {  // a missing radius is as large as the other one, but not 0
            const auto radius = ParseSvgLength(GetXmlAttribute(element, side), style.fontSize);
            if (radius && radius->value == 0) rect.rx = rect.ry = 0;
        }
        return rect;
    }
    std::vector<platform::Point> points = ReadPointList(GetXmlAttribute(element, "points"));
    if (points.empty()) return std::nullopt;
    if (name == "polygon") return LSvgPolygon{std::move(points)};
    return LSvgPolyline{std::move(points)};
}

LPathBuilder ParsePathData(std::string_view data, std::vector<size_t>* arcParts) {
    return PathDataReader(data, arcParts).Read();
}
