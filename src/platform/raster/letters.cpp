#include <QPainter>
#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/raster/image_impl.h"
#include "platform/raster/path_impl.h"
#include "platform/raster/text_impl.h"

namespace platform {

namespace {

constexpr int kPictureSize = 128;  // in pixels: the size in which most fonts have their emoji
constexpr double kBolder = kLayoutSize / 48.0;

// The direction of contours differs between fonts. All glyphs get the direction of addRect, otherwise underlines would
// make holes where they cross a letter.
QPainterPath clockwise(const QPainterPath& glyph) {
    double area = 0;
    QPointF last;
    for (int i = 0; i < glyph.elementCount(); ++i) {
        const QPointF p = glyph.elementAt(i);
        if (!glyph.elementAt(i).isMoveTo()) area += last.x() * p.y() - p.x() * last.y();
        last = p;
    }
    return area < 0 ? glyph.toReversed() : glyph;
}

// Draws a letter of a font with colours. Empty for blanks.
TextPicture pictureOf(const QRawFont& font, quint32 index) {
    constexpr int size = kPictureSize;
    QImage image(3 * size, 3 * size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QGlyphRun letter;
    letter.setRawFont(atSize(font, size));
    letter.setGlyphIndexes({index});
    letter.setPositions({QPointF(size, 2 * size)});
    QPainter(&image).drawGlyphRun({}, letter);

    int left = image.width(), top = image.height(), right = 0, bottom = 0;
    for (int y = 0; y < image.height(); ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            if (!row[x]) continue;
            left = std::min(left, x), right = std::max(right, x + 1);
            top = std::min(top, y), bottom = y + 1;
        }
    }
    const QRect ink(left, top, right - left, bottom - top);
    if (ink.isEmpty()) return {};
    const double scale = font.pixelSize() / size;
    return {fromQt(image.copy(ink)),
            {(ink.x() - size) * scale, (ink.y() - 2 * size) * scale, ink.width() * scale, ink.height() * scale}};
}

// Qt makes letters bold if their font has no bold face, but not those of equal width.
bool needsBolder(const QRawFont& font) {
    const auto number = [&](const char* table, qsizetype at) {
        const QByteArray bytes = font.fontTable(table);
        return bytes.size() < at + 2 ? 0 : static_cast<uint8_t>(bytes[at]) << 8 | static_cast<uint8_t>(bytes[at + 1]);
    };
    constexpr qsizetype kWeight = 4, kFixedPitch = 14;
    return font.weight() >= QFont::Bold && number("OS/2", kWeight) < QFont::DemiBold && number("post", kFixedPitch);
}

// Moves each point outwards, to where the moved lines beside it meet.
Path bolder(const Path& letter) {
    std::vector<Path::Element> elements(letter.elements().begin(), letter.elements().end());
    const std::span<const Path::Element> old = letter.elements();
    for (size_t start = 0, end; start < old.size(); start = end) {
        for (end = start + 1; end < old.size() && old[end].kind != 'M';) ++end;
        std::vector<size_t> points;
        for (size_t i = start; i < end; ++i) {
            if (old[i].kind != 'Z') points.push_back(i);
        }
        const auto directionFrom = [&](size_t place, size_t step) {  // to the next point that lies elsewhere
            const Point from = old[points[place]].p;
            for (size_t i = 1; i < points.size(); ++i) {
                const Point way = old[points[(place + i * step) % points.size()]].p - from;
                if (const double length = std::hypot(way.x, way.y); length > 0) return way / length;
            }
            return Point();
        };
        for (size_t i = 0; i < points.size(); ++i) {
            const Point in = -directionFrom(i, points.size() - 1), out = directionFrom(i, 1);
            const double turn = 1 + in.x * out.x + in.y * out.y;
            constexpr double kSharp = 0.25;  // points of sharper corners would move too far
            const Point outwards = {in.y + out.y, -in.x - out.x};
            elements[points[i]].p = old[points[i]].p + outwards * (kBolder / std::max(turn, kSharp));
        }
    }
    Path result;
    for (size_t i = 0; i < elements.size(); ++i) {
        switch (elements[i].kind) {
            case 'M': result.moveTo(elements[i].p); break;
            case 'L': result.lineTo(elements[i].p); break;
            case 'C':
                result.curveTo(elements[i].p, elements[i + 1].p, elements[i + 2].p);
                i += 2;
                break;
            default: result.close(); break;
        }
    }
    return result;
}

}  // namespace

LetterShapes::LetterShapes(const QRawFont& font)
    : font_(font), isThin_(needsBolder(font)), hasPictures_(!font.fontTable("CBLC").isEmpty()) {}

const LetterShape& LetterShapes::get(quint32 index) {
    const auto [found, isNew] = shapes_.try_emplace(index);
    LetterShape& shape = found->second;
    if (!isNew) return shape;
    if (hasPictures_) {  // after being asked for an outline, Qt would no longer draw this font
        shape.picture = pictureOf(font_, index);
        return shape;
    }
    // Qt shifts outlines by the fraction of a pixel at which it painted the last glyph in this thread. Measuring a
    // glyph with a new font resets that.
    QRawFont fresh = font_;
    fresh.setPixelSize(kLayoutSize);
    fresh.boundingRect(index);
    shape.outline = fromQt(clockwise(font_.pathForGlyph(index)));
    if (isThin_) shape.outline = bolder(shape.outline);
    return shape;
}

}  // namespace platform
