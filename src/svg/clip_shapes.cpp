#include "svg/clip_shapes.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "corelib/text/strings.h"
#include "svg/shapes.h"
#include "svg/values.h"

namespace {

constexpr size_t kMaxCorners = 1000;

class Reader {
public:
    Reader(std::string_view text, const platform::Bounds& box, double fontSize)
        : text_(text), box_(box), fontSize_(fontSize) {}

    std::optional<double> Length(double side) {
        const auto length = ReadSvgLength(text_, fontSize_);
        if (!length) return {};
        return length->value * (length->percent ? side : 1);
    }
    bool Word(std::string_view word) {
        text_ = TrimWhitespace(text_);
        if (!text_.starts_with(word)) return false;
        text_.remove_prefix(word.size());
        return true;
    }
    // A radius, up to the nearest side if nothing else is said. `before` and `after`: the distances to both sides.
    double Radius(double side, double before, double after) {
        if (Word("farthest-side")) return std::max(before, after);
        if (Word("closest-side")) return std::min(before, after);
        return Length(side).value_or(std::min(before, after));
    }
    platform::Point Centre() {  // after "at"
        platform::Point centre = {box_.width() / 2, box_.height() / 2};
        const size_t at = text_.find("at ");
        if (at == std::string_view::npos) return centre;
        Reader place(text_.substr(at + 3), box_, fontSize_);
        const auto read = [&](double side) {
            if (place.Word("left") || place.Word("top")) return 0.0;
            if (place.Word("right") || place.Word("bottom")) return side;
            (void)place.Word("center");
            return place.Length(side).value_or(side / 2);
        };
        centre.x = read(box_.width());
        centre.y = read(box_.height());
        return centre;
    }

private:
    std::string_view text_;
    const platform::Bounds& box_;
    const double fontSize_;
};

}  // namespace

std::optional<LPathBuilder> ParseSvgClipShape(std::string_view text, const platform::Bounds& box, double fontSize) {
    const size_t open = text.find('('), close = text.rfind(')');
    if (open == std::string_view::npos || close == std::string_view::npos || close < open) return {};
    const std::string_view name = TrimWhitespace(text.substr(0, open)),
                           content = text.substr(open + 1, close - open - 1);
    const double wide = box.width(), high = box.height();
    Reader reader(content, box, fontSize);
    LPathBuilder path;
    if (name == "circle" || name == "ellipse") {
        const platform::Point centre = reader.Centre();
        double rx = 0, ry = 0;
        if (name == "circle") {
            const double nearX = std::min(centre.x, wide - centre.x), nearY = std::min(centre.y, high - centre.y),
                         farX = std::max(centre.x, wide - centre.x), farY = std::max(centre.y, high - centre.y);
            rx = ry = reader.Word("farthest-side") ? std::max(farX, farY)
                                                   : reader.Radius(std::hypot(wide, high) / std::sqrt(2), nearX, nearY);
        } else {
            rx = reader.Radius(wide, centre.x, wide - centre.x);
            ry = reader.Radius(high, centre.y, high - centre.y);
        }
        path.AddEllipse(centre.x - rx, centre.y - ry, 2 * rx, 2 * ry);
    } else if (name == "inset") {
        const double top = reader.Length(high).value_or(0), right = reader.Length(wide).value_or(top),
                     bottom = reader.Length(high).value_or(top), left = reader.Length(wide).value_or(right);
        const double radius = reader.Word("round") ? reader.Length(wide).value_or(0) : 0;
        path.AddRoundRect(left, top, std::max(wide - left - right, 0.0), std::max(high - top - bottom, 0.0), radius);
    } else if (name == "polygon") {
        path.winding = !reader.Word("evenodd");
        (void)reader.Word("nonzero");
        std::vector<platform::Point> points;
        while (points.size() < kMaxCorners) {
            const auto x = reader.Length(wide), y = reader.Length(high);
            if (!x || !y) break;
            points.push_back({*x, *y});
        }
        path.AddLines(points);
        if (!path.IsEmpty()) path.Close();
    } else if (name == "path") {
        const size_t start = content.find_first_of("'\""), end = content.find_last_of("'\"");
        if (start == end) return {};
        path = ParsePathData(content.substr(start + 1, end - start - 1));
    } else {
        return {};
    }
    if (name != "polygon") path.winding = true;
    path.Translate(box.left, box.top);
    return path;
}
