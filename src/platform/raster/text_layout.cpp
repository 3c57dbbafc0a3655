#include <QCoreApplication>
#include <QFontMetricsF>
#include <QThread>
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/raster/path_impl.h"
#include "platform/raster/text_impl.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

constexpr double kTolerance = 0.1;    // points by which a text may exceed its box before it is trimmed
constexpr double kTabSizes = 4;       // the distance of tab stops, in font sizes
constexpr double kEndless = 1 << 24;  // a width in layout units that no line reaches
constexpr QChar kEllipsis(0x2026);

// Replaces line breaks of any kind by Qt's line separator.
ShownText shownText(const std::string& text) {
    ShownText shown;
    const auto size = static_cast<int>(text.size());
    for (int at = 0; at < size;) {
        if (text[at] == '\r' || text[at] == '\n') {
            shown.add(QChar::LineSeparator, at);
            at += text.compare(at, 2, "\r\n") == 0 ? 2 : 1;
            continue;
        }
        int end = at + 1;
        while (end < size && (text[end] & 0xC0) == 0x80) ++end;
        for (const QChar c : QString::fromUtf8(text.data() + at, end - at)) shown.add(c, at);
        at = end;
    }
    return shown;
}

void layOut(QTextLayout& layout, QTextOption::WrapMode mode, double width) {
    QTextOption option = layout.textOption();
    option.setWrapMode(mode);
    if (mode == QTextOption::NoWrap) option.setFlags(QTextOption::IncludeTrailingSpaces);
    option.setTabStopDistance(kTabSizes * kLayoutSize);
    layout.setTextOption(option);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) line.setLineWidth(width);
    layout.endLayout();
}

// Trims a line to `width` units.
ShownText trimmed(const ShownText& line, const QFont& font, double width, TextBox::Trim trim) {
    ShownText result;
    if (trim == TextBox::Tail || trim == TextBox::MiddleDots) {
        const auto mode = trim == TextBox::Tail ? Qt::ElideRight : Qt::ElideMiddle;
        const QString elided = QFontMetricsF(font).elidedText(line.text, mode, width);
        if (elided == line.text) return line;
        const qsizetype head =
            std::mismatch(elided.begin(), elided.end(), line.text.begin(), line.text.end()).first - elided.begin();
        const qsizetype tail = std::max<qsizetype>(0, elided.size() - head - 1);
        result.add(line, 0, head);
        result.add(kEllipsis, head < line.text.size() ? line.bytes[head] : 0);
        result.add(line, line.text.size() - tail, tail);
        return result;
    }
    QTextLayout layout(line.text, font);
    layOut(layout, trim == TextBox::Word ? QTextOption::WordWrap : QTextOption::WrapAnywhere, width);
    const QTextLine first = layout.lineAt(0);
    if (first.isValid() && first.naturalTextWidth() <= width) result.add(line, 0, first.textLength());
    return result;
}

}  // namespace

void ShownText::add(const ShownText& from, qsizetype start, qsizetype length) {
    text += QStringView(from.text).mid(start, length);
    bytes.insert(bytes.end(), from.bytes.begin() + start, from.bytes.begin() + start + length);
}

void ShownText::add(QChar c, int byte) {
    text += c;
    bytes.push_back(byte);
}

LaidText::LaidText(const std::string& text, const Font& font, const TextBox& box)
    : unit(font.spec().size / kLayoutSize), shown(shownText(text)) {
    const bool wraps = box.wrap && box.width > 0;
    layout.setFont(font.impl().face->font());
    layout.setCacheEnabled(true);
    layout.setText(shown.text);
    if (box.align == TextBox::Justify) layout.setTextOption(QTextOption(Qt::AlignJustify));
    layOut(layout, wraps ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap,
           wraps ? (box.width + kTolerance) / unit : kEndless);
    if (box.trim != TextBox::None && box.width > 0) fit(box);
    measureLines(box, static_cast<int>(text.size()));
    placeLines(font, box);
}

double LaidText::heightOf(const QTextLine& line, const TextBox& box) const {
    const double height = (line.ascent() + line.descent() + std::max(0.0, line.leading())) * unit;
    return box.maxLineHeight > 0 ? std::min(height, box.maxLineHeight) : height;
}

// Drops lines below the box, except for the first line, and trims lines that are too wide. The last remaining line
// continues with the rest of its paragraph before it is trimmed.
void LaidText::fit(const TextBox& box) {
    const double room = (box.width + kTolerance) / unit;
    const int count = layout.lineCount();
    int kept = 0;
    bool tooWide = false;
    for (double bottom = 0; kept < count; ++kept) {
        bottom += heightOf(layout.lineAt(kept), box);
        if (kept && box.height > 0 && bottom > box.height + kTolerance) break;
        bottom += box.lineSpacing;
        tooWide |= layout.lineAt(kept).naturalTextWidth() > room;
    }
    if (kept == count && !tooWide) return;

    ShownText fitting;
    for (int i = 0; i < kept; ++i) {
        const qsizetype start = layout.lineAt(i).textStart(), end = start + layout.lineAt(i).textLength();
        const qsizetype lineBreak = shown.text.indexOf(QChar::LineSeparator, start);
        const qsizetype paragraphEnd = lineBreak < 0 ? shown.text.size() : lineBreak;
        const bool cutsOff = i + 1 == kept && kept < count;
        ShownText line;
        line.add(shown, start, (cutsOff ? paragraphEnd : std::min(end, paragraphEnd)) - start);
        line = trimmed(line, layout.font(), room, box.trim);
        if (i) fitting.add(QChar::LineSeparator, shown.bytes[start]);
        fitting.add(line, 0, line.text.size());
    }
    shown = std::move(fitting);
    layout.setText(shown.text);
    layOut(layout, QTextOption::NoWrap, kEndless);
}

void LaidText::measureLines(const TextBox& box, int textSize) {
    const auto byteAt = [&](int unit) { return unit < shown.text.size() ? shown.bytes[unit] : textSize; };
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        int end = line.textStart() + line.textLength();
        if (end > line.textStart() && shown.text[end - 1] == QChar::LineSeparator) --end;
        const int first = byteAt(line.textStart());
        const double height = heightOf(line, box), descent = line.descent() * unit;
        const double leading = std::max(0.0, line.leading()) * unit;
        if (i) used.h += box.lineSpacing;
        lines.push_back({first, byteAt(end) - first, line.naturalTextWidth() * unit, used.h, height - descent - leading,
                         descent, leading});
        used.w = std::max(used.w, lines.back().width);
        used.h += height;
    }
}

void LaidText::placeLines(const Font& font, const TextBox& box) {
    width = box.width > 0 ? box.width : used.w;
    const double above = box.height > 0 ? (box.height - used.h) * 0.5 * std::clamp(box.valign, 0, 2) : 0;
    const double before = box.align == TextBox::Centre ? 0.5 : box.align == TextBox::Right ? 1 : 0;
    for (int i = 0; i < layout.lineCount(); ++i) {
        QTextLine native = layout.lineAt(i);
        TextLayout::Line& line = lines[i];
        line.top += above;
        const Point start = {(width - line.width) * before, line.top + line.ascent};
        starts.push_back(start);
        native.setPosition({start.x / unit, start.y / unit - native.ascent()});
        for (const QGlyphRun& run : native.glyphRuns()) runs.push_back(run);
        if (!font.spec().underline && !font.spec().strike) continue;

        // Underlines and strikes go from the first letter to the last one, without blanks at the ends.
        const QString content = shown.text.mid(native.textStart(), native.textLength());
        const auto isInk = [](QChar c) { return !c.isSpace(); };
        const auto first = std::find_if(content.begin(), content.end(), isInk) - content.begin();
        const auto last = content.rend() - std::find_if(content.rbegin(), content.rend(), isInk);
        if (first >= last) continue;
        const double a = native.cursorToX(native.textStart() + static_cast<int>(first)) * unit;
        const double b = native.cursorToX(native.textStart() + static_cast<int>(last)) * unit;
        const Rect ink = {std::min(a, b), start.y, std::abs(b - a), font.underlineThickness()};
        if (font.spec().underline) decorations.push_back({ink.x, ink.y + font.underlineAt(), ink.w, ink.h});
        if (font.spec().strike) decorations.push_back({ink.x, ink.y - font.ascent() / 4, ink.w, ink.h});
    }
}

// The direction of contours differs between fonts. All glyphs get the direction of addRect, otherwise underlines would
// make holes where they cross a letter.
static QPainterPath clockwise(const QPainterPath& glyph) {
    double area = 0;
    QPointF last;
    for (int i = 0; i < glyph.elementCount(); ++i) {
        const QPointF p = glyph.elementAt(i);
        if (!glyph.elementAt(i).isMoveTo()) area += last.x() * p.y() - p.x() * last.y();
        last = p;
    }
    return area < 0 ? glyph.toReversed() : glyph;
}

const Path& LaidText::outline() {
    if (!outline_.empty()) return outline_;
    for (const QGlyphRun& run : runs) {
        const QRawFont font = run.rawFont();
        const QList<quint32> indexes = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        if (indexes.isEmpty()) continue;
        // Qt shifts outlines by the fraction of a pixel at which it painted the last glyph in this thread. Measuring a
        // glyph with a new font resets that.
        QRawFont fresh = font;
        fresh.setPixelSize(kLayoutSize);
        fresh.boundingRect(indexes[0]);
        for (qsizetype i = 0; i < indexes.size(); ++i) {
            outline_.add(fromQt(clockwise(font.pathForGlyph(indexes[i]))),
                         {unit, 0, 0, unit, positions[i].x() * unit, positions[i].y() * unit});
        }
    }
    for (const Rect& line : decorations) outline_.addRect(line);
    return outline_;
}

namespace {

struct TextKey {
    std::string text;
    std::shared_ptr<const Face> face;
    double size;
    bool underline, strike;
    TextBox box;

    bool operator==(const TextKey& o) const {
        const auto numbers = [](const TextKey& k) {
            return std::tuple(k.face.get(), k.size, k.underline, k.strike, k.box.width, k.box.height, k.box.align,
                              k.box.valign, k.box.wrap, k.box.trim, k.box.lineSpacing, k.box.maxLineHeight);
        };
        return numbers(*this) == numbers(o) && text == o.text;
    }
    struct Hash {
        size_t operator()(const TextKey& k) const {
            return std::hash<std::string>()(k.text) ^ std::hash<double>()(k.size * 31 + k.box.width);
        }
    };
};

// The latest texts of this thread, since widgets often paint the same texts again.
struct TextCache {
    static constexpr size_t kMost = 500, kLongestText = 10'000;
    std::unordered_map<TextKey, std::shared_ptr<LaidText>, TextKey::Hash> recent, older;
    // Pairs of the same font: at the size of the layout, and at the painted size.
    std::vector<std::pair<QRawFont, QRawFont>> fonts;
    bool leavesWithApp = false;

    static TextCache& get() {
        static thread_local TextCache cache;
        if (!cache.leavesWithApp && QCoreApplication::instance() &&
            QCoreApplication::instance()->thread() == QThread::currentThread()) {
            cache.leavesWithApp = true;
            qAddPostRoutine([] { get() = TextCache(); });  // fonts mustn't outlive the application
        }
        return cache;
    }

    std::shared_ptr<LaidText> find(const std::string& text, const Font& font, const TextBox& box) {
        if (text.size() > kLongestText) return std::make_shared<LaidText>(text, font, box);
        TextKey key{text, font.impl().face, font.spec().size, font.spec().underline, font.spec().strike, box};
        std::shared_ptr<LaidText> laid;
        if (const auto found = recent.find(key); found != recent.end()) return found->second;
        if (const auto found = older.find(key); found != older.end()) laid = found->second;
        if (!laid) laid = std::make_shared<LaidText>(text, font, box);
        if (recent.size() >= kMost) older = std::exchange(recent, {});
        recent.emplace(std::move(key), laid);
        return laid;
    }
};

}  // namespace

QRawFont atSize(const QRawFont& font, double pixels) {
    constexpr size_t most = 64;
    auto& fonts = TextCache::get().fonts;
    for (const auto& [laid, painted] : fonts) {
        if (painted.pixelSize() == pixels && laid == font) return painted;
    }
    if (fonts.size() >= most) fonts.erase(fonts.begin(), fonts.begin() + most / 2);
    QRawFont painted = font;
    painted.setPixelSize(pixels);
    fonts.emplace_back(font, painted);
    return painted;
}

TextLayout::TextLayout(std::string text, const Font& font, const TextBox& box, Colour colour)
    : impl_(std::make_shared<Impl>(Impl{TextCache::get().find(text, font, box), colour, {}})) {}

void TextLayout::setOutline(Colour colour, double widthPercent) {
    impl_->outline = colour;
    impl_->outlinePercent = widthPercent;
}

Size TextLayout::used() const { return impl_->laid->used; }

std::vector<TextLayout::Line> TextLayout::lines() const { return impl_->laid->lines; }

std::vector<TextLayout::Glyph> TextLayout::glyphs() const {
    const LaidText& laid = *impl_->laid;
    std::vector<Glyph> glyphs;
    for (int i = 0; i < laid.layout.lineCount(); ++i) {
        const QTextLine line = laid.layout.lineAt(i);
        const int end = line.textStart() + line.textLength();
        for (int at = line.textStart(); at < end;) {
            const double a = line.cursorToX(at, QTextLine::Leading) * laid.unit;
            const double b = line.cursorToX(at, QTextLine::Trailing) * laid.unit;
            if (laid.shown.text[at] != QChar::LineSeparator) {
                glyphs.push_back({laid.shown.bytes[at], {std::min(a, b), laid.starts[i].y}, std::abs(b - a)});
            }
            at = std::max(at + 1, laid.layout.nextCursorPosition(at));
        }
    }
    return glyphs;
}

Path TextLayout::outline() const {
    const LaidText& laid = *impl_->laid;
    Path path;
    if (!laid.starts.empty()) {
        path.add(impl_->laid->outline(), {.tx = -laid.starts[0].x, .ty = -laid.starts[0].y});
    }
    return path;
}

}  // namespace platform
