/*
 * Lays out text with Qt at one large size and scales the result to points. A TextLayout gets its
 * LaidText from a cache of the current thread, which builds one if no equal text is there. The
 * constructor of LaidText converts the text, breaks it into lines, trims them to the box, measures
 * them and places them, in this order, as each step reads what the one before has left. Qt's
 * layout counts in its own units, and multiplying by `unit` gives points. Offsets in the original
 * bytes and indexes in the shown text differ, and ShownText translates between them. Outlines,
 * pictures and glyph positions are read from the finished layout afterwards.
 */
#include <QCoreApplication>
#include <QFontMetricsF>
#include <QThread>
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "platform/raster/path_impl.h"
#include "platform/raster/text_impl.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

constexpr double kTolerance = 0.1;                   // points by which a text may exceed its box before it is trimmed
constexpr double kTabSizes = 4;                      // the distance of tab stops, in font sizes
constexpr double kEndless = 1 << 24;                 // a width in layout units that no line reaches
// The product is taken first: 256 * 128 / 109 is 300 after the integer division.
constexpr int kEmojiSize = kLayoutSize * 128 / 109;  // Qt makes emoji smaller than browsers do
constexpr QChar kEllipsis(0x2026);

// Replaces line breaks of any kind by Qt's line separator.
ShownText shownText(const std::string& text) {
    // Goes through the text by whole UTF-8 characters and notes for each unit the byte at which
    // its character begins. "a\r\né" becomes three units with the bytes 0, 1 and 3.
    ShownText shown;
    const auto size = static_cast<int>(text.size());
    for (int at = 0; at < size;) {
        if (text[at] == '\r' || text[at] == '\n') {
            shown.add(QChar::LineSeparator, at);
            // A pair of both characters is a single break; taken one by one, they would leave an
            // empty line between them. compare() stops at the end of the text, so a last '\r' is
            // fine.
            at += text.compare(at, 2, "\r\n") == 0 ? 2 : 1;
            continue;
        }
        // Bytes of the form 10xxxxxx continue a character, so `end` is where the next one begins.
        // fromUtf8 below needs whole characters, since it gets each of them separately.
        int end = at + 1;
        while (end < size && (text[end] & 0xC0) == 0x80) ++end;
        // `place` may equal the size of the text, where substr returns an empty view; beyond that
        // it would throw.
        const auto isAt = [&](int place, std::string_view character) {
            return std::string_view(text).substr(place).starts_with(character);
        };
        if (isAt(at, "\uFE0F") && (isAt(end, "\u200D") || isAt(end, "\u20E3"))) {
            at = end;  // Qt joins emoji, and digits with their keys, only if they follow each other
            continue;
        }
        // A character above U+FFFF gives two units, and both get the same byte. So `bytes` never
        // descends, which the binary search of placeOf relies on.
        for (const QChar c : QString::fromUtf8(text.data() + at, end - at)) {
            const bool breaksLine = c == '\v' || c == '\f' || c == QChar::ParagraphSeparator;
            shown.add(breaksLine ? QChar(QChar::LineSeparator) : c, at);
        }
        at = end;
    }
    return shown;
}

// Emoji below U+10000. Other symbols there are letters, with the colour of their text, unless U+FE0F follows.
constexpr struct {
    // Both ends belong to the range, so a single character is written twice.
    char16_t first, last;
} kEmoji[] = {{0x231A, 0x231B}, {0x23E9, 0x23EC}, {0x23F0, 0x23F0}, {0x23F3, 0x23F3}, {0x25FD, 0x25FE},
              {0x2614, 0x2615}, {0x2648, 0x2653}, {0x267F, 0x267F}, {0x2693, 0x2693}, {0x26A1, 0x26A1},
              {0x26AA, 0x26AB}, {0x26BD, 0x26BE}, {0x26C4, 0x26C5}, {0x26CE, 0x26CE}, {0x26D4, 0x26D4},
              {0x26EA, 0x26EA}, {0x26F2, 0x26F3}, {0x26F5, 0x26F5}, {0x26FA, 0x26FA}, {0x26FD, 0x26FD},
              {0x2705, 0x2705}, {0x270A, 0x270B}, {0x2728, 0x2728}, {0x274C, 0x274C}, {0x274E, 0x274E},
              {0x2753, 0x2755}, {0x2757, 0x2757}, {0x2795, 0x2797}, {0x27B0, 0x27B0}, {0x27BF, 0x27BF},
              {0x2B1B, 0x2B1C}, {0x2B50, 0x2B50}, {0x2B55, 0x2B55}};

// `isJoined`: the unit before belongs to an emoji.
bool isOfEmoji(const QString& text, qsizetype at, bool isJoined) {
    // Decides for one UTF-16 unit, with the help of the units after it and the answer for the one
    // before. The caller therefore has to go from the start to the end, and begin with `isJoined`
    // false.
    constexpr QChar kAsEmoji(0xFE0F), kJoiner(0x200D), kKey(0x20E3);
    const QChar c = text[at];
    // Digits, # and * go on because keys begin with them: in "1" with U+20E3, the digit is
    // accepted for the unit that follows it, and U+20E3 then because it is joined to the digit.
    if (c < kJoiner && c != '#' && c != '*' && !c.isDigit()) return false;
    // Skin colours, flags and most emoji are between U+1F000 and U+1FAFF.
    const auto isBeyond = [](QChar unit) { return unit >= QChar(0xD83C) && unit <= QChar(0xD83E); };
    const QStringView next = QStringView(text).mid(at + 1);
    // A low surrogate doesn't tell which character it belongs to. It counts if its high half did,
    // which keeps the pair together.
    if (isBeyond(c) || (c.isLowSurrogate() && isJoined) || next.startsWith(kAsEmoji) || next.startsWith(kKey) ||
        (c.isSymbol() && next.startsWith(kJoiner)))
        return true;
    // `isJoined` is false for the first unit, so text[at - 1] exists here. The unit after a joiner
    // belongs to the same picture, even if it would be a plain symbol alone.
    if (isJoined && (c == kAsEmoji || c == kJoiner || c == kKey || text[at - 1] == kJoiner)) return true;
    // Skin colours are U+1F3FB to U+1F3FF, stored as 0xD83C and 0xDFFB to 0xDFFF. The symbol
    // before one has to come from the same font, or the two couldn't be combined.
    const bool hasSkinColour = c.isSymbol() && next.size() > 1 && next[0] == QChar(0xD83C) && next[1] >= QChar(0xDFFB);
    return hasSkinColour ||
           std::ranges::any_of(kEmoji, [c](const auto& range) { return c >= range.first && c <= range.last; });
}

// Stress marks, for example, or the arrows of vectors
bool isAccent(QChar c) {
    return (c >= QChar(0x300) && c <= QChar(0x36F)) || (c >= QChar(0x20D0) && c <= QChar(0x20DC));
}

// Accents that the font lacks come from another one. They only find their place if their letter does so, too.
QList<QTextLayout::FormatRange> accentedOf(const QString& text, const QFont& font) {
    // Takes each run of accents together with the unit before it and asks whether the font has
    // them all. If not, the whole group gets the first of the listed families that does; if none
    // does, it gets no format.
    QList<QTextLayout::FormatRange> accented;
    // Starts at 1, since an accent needs a letter before it.
    for (int end, at = 1; at < text.size(); at = end) {
        end = at + 1;
        // A range that began at the second half of a surrogate pair would split the character.
        if (!isAccent(text[at]) || text[at - 1].isSurrogate()) continue;
        while (end < text.size() && isAccent(text[end])) ++end;
        const QStringView letter = QStringView(text).mid(at - 1, end - at + 1);
        const auto hasAll = [&](QFont each) {
            // Without this, glyphs borrowed from other fonts could count as the font's own.
            each.setStyleStrategy(QFont::NoFontMerging);
            const QFontMetricsF metrics(each);
            return std::ranges::all_of(letter, [&](QChar c) { return metrics.inFont(c); });
        };
        if (hasAll(font)) continue;
        for (const char* const family : {"Inter", "DejaVu Sans"}) {
            QFont other = font;
            other.setFamilies({family});
            // Qt silently replaces a missing family by another one, so its presence is checked
            // before its letters are.
            if (!QFontDatabase::hasFamily(family) || !hasAll(other)) continue;
            QTextCharFormat format;
            format.setFontFamilies({family});
            // The range includes the letter: for an accent at 2, `end` is 3, and the range starts
            // at 1 with a length of 2.
            accented.push_back({at - 1, end - at + 1, format});
            break;
        }
    }
    return accented;
}

// Sets the text with its emoji. Returns their font, which has to be kept during the layout: Qt may drop it from its
// cache when it loads the font of the next letters, and still use it.
QFont setText(QTextLayout& layout, const QString& text, const Face& face) {
    // The layout must have its font already, because the upright and accented ranges are chosen by
    // what that font has.
    QList<QTextLayout::FormatRange> emoji = emojiOf(text, face);
    for (auto& range : emoji) range.format.setProperty(QTextFormat::FontPixelSize, kEmojiSize);
    layout.setText(text);
    layout.setFormats(uprightOf(text, layout.font()) + accentedOf(text, layout.font()) + emoji);
    // The emoji ranges all have the same format, so the first one stands for them. resolve() takes
    // what the format leaves open from the font of the layout. Without emoji, the result is a
    // default font.
    const QFont font = emoji.isEmpty() ? QFont() : emoji[0].format.font().resolve(layout.font());
    if (!emoji.isEmpty()) (void)QFontMetricsF(font).height();  // loads it
    return font;
}

// Leaves out the direction flags, so that the rest can be compared with a single alignment.
int alignOf(const TextBox& box) { return box.align & ~(LeftToRight | RightToLeft); }

// Changes a copy of the current options, so an alignment and direction that were set before are
// kept. A line takes its share of the text when it gets its width, which must therefore happen
// before the next line is created.
void layOut(QTextLayout& layout, QTextOption::WrapMode mode, double width) {
    QTextOption option = layout.textOption();
    option.setWrapMode(mode);
    // Makes blanks at the end of a line count in its natural width. Wrapped lines leave them out,
    // so that a blank at the break doesn't make a line too wide.
    if (mode == QTextOption::NoWrap) option.setFlags(QTextOption::IncludeTrailingSpaces);
    // Four times 256 is 1024 layout units; for a font of 12 points, that makes 1024 * 12 / 256 =
    // 48 points.
    option.setTabStopDistance(kTabSizes * kLayoutSize);
    layout.setTextOption(option);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) line.setLineWidth(width);
    layout.endLayout();
}

// Trims a line to `width` units.
ShownText trimmed(const ShownText& line, const QFont& font, double width, TextBox::Trim trim) {
    // With an ellipsis, Qt decides what to keep, and the result is compared with the line to find
    // the byte of each unit. Otherwise the line is laid out again at the given width, and its
    // first row is kept.
    ShownText result;
    if (trim == TextBox::Tail || trim == TextBox::MiddleDots) {
        const auto mode = trim == TextBox::Tail ? Qt::ElideRight : Qt::ElideMiddle;
        const QString elided = QFontMetricsF(font).elidedText(line.text, mode, width);
        if (elided == line.text) return line;
        // If "abcdefgh" becomes "abc…gh", `head` is 3 and `tail` is 6 - 3 - 1 = 2: three units
        // come from the start of the line, and two from its end.
        const qsizetype head =
            std::mismatch(elided.begin(), elided.end(), line.text.begin(), line.text.end()).first - elided.begin();
        // If the shortened text has nothing beyond the common start, the difference is -1, hence
        // the lower limit.
        const qsizetype tail = std::max<qsizetype>(0, elided.size() - head - 1);
        result.add(line, 0, head);
        // The ellipsis gets the byte of the first unit that it replaces, so the bytes stay in
        // order.
        result.add(kEllipsis, head < line.text.size() ? line.bytes[head] : 0);
        result.add(line, line.text.size() - tail, tail);
        return result;
    }
    QTextLayout layout(line.text, font);
    layOut(layout, trim == TextBox::Word ? QTextOption::WordWrap : QTextOption::WrapAnywhere, width);
    const QTextLine first = layout.lineAt(0);
    // Word wrap doesn't break a word that is wider than the line. Then the first row is still too
    // wide, and the result stays empty.
    if (first.isValid() && first.naturalTextWidth() <= width) result.add(line, 0, first.textLength());
    return result;
}

}  // namespace

// Joins neighbouring emoji units into one range: "a", an emoji of two units and "b" give a single
// range that starts at 1 and has the length 2.
QList<QTextLayout::FormatRange> emojiOf(const QString& text, const Face& face) {
    QTextCharFormat format;
    // The order counts: Qt tries the first family before the second, so the text's own family only
    // helps out.
    format.setFontFamilies({face.families().back(), face.family});
    QList<QTextLayout::FormatRange> emoji;
    bool isJoined = false;
    for (int at = 0; at < text.size(); ++at) {
        // The argument is computed before the exchange, so isOfEmoji still sees the answer for the
        // previous unit.
        const bool wasJoined = std::exchange(isJoined, isOfEmoji(text, at, isJoined));
        if (!isJoined) continue;
        // If the previous unit was part of an emoji, a range has been added, so back() exists.
        if (wasJoined) {
            ++emoji.back().length;
        } else {
            emoji.push_back({at, 1, format});
        }
    }
    return emoji;
}

// Goes through the text by whole characters and joins neighbouring ones that the italic font lacks
// into ranges.
QList<QTextLayout::FormatRange> uprightOf(const QString& text, const QFont& font) {
    constexpr char32_t kFirst = 0x530;  // most italics have the letters of Europe
    QList<QTextLayout::FormatRange> upright;
    if (!font.italic()) return upright;
    const QFontMetricsF metrics(font);
    QTextCharFormat format;
    format.setFontItalic(false);
    // Qt prefers a style name to the italic flag, so a name such as "Bold Italic" would undo the
    // line above.
    format.setProperty(QTextFormat::FontStyleName, QString());
    bool isLacking = false;
    for (int at = 0, size; at < text.size(); at += size) {
        // A high surrogate at the very end has no partner and counts as one unit.
        size = text[at].isHighSurrogate() && at + 1 < text.size() ? 2 : 1;
        const char32_t c = size == 2 ? QChar::surrogateToUcs4(text[at], text[at + 1]) : text[at].unicode();
        // Marks and joiners stay with their letter.
        const bool isAttached = QChar::isMark(c) || QChar::category(c) == QChar::Other_Format;
        // A mark or joiner inherits the answer of the character before it. At the start of the
        // text, where there is none, it is not taken as lacking.
        const bool wasLacking = std::exchange(
            isLacking, isAttached ? isLacking : c >= kFirst && QChar::isLetter(c) && !metrics.inFontUcs4(c));
        if (!isLacking) continue;
        if (wasLacking) {
            upright.back().length += size;
        } else {
            upright.push_back({at, size, format});
        }
    }
    return upright;
}

// `text` and `bytes` must keep the same length, as they share their indexes. The part has to lie
// within `from`: mid() would shorten one that doesn't, but the iterators wouldn't.
void ShownText::add(const ShownText& from, qsizetype start, qsizetype length) {
    text += QStringView(from.text).mid(start, length);
    bytes.insert(bytes.end(), from.bytes.begin() + start, from.bytes.begin() + start + length);
}

void ShownText::add(QChar c, int byte) {
    text += c;
    bytes.push_back(byte);
}

// Finds the first unit that begins at `byte` or later. With the bytes 0, 1 and 3, both 2 and 3
// lead to the index 2, and anything larger to 3, the end of the text. Bytes that were trimmed away
// lead to the next unit that remains.
int ShownText::placeOf(int byte) const {
    return static_cast<int>(std::ranges::lower_bound(bytes, byte) - bytes.begin());
}

// The order matters: setText reads the font of the layout, layOut builds on the options, and fit
// may replace both text and lines, so measuring and placing come last.
LaidText::LaidText(const std::string& text, const Font& font, const TextBox& box)
    : unit(font.spec().size / kLayoutSize), shown(shownText(text)), font_(font) {
    // Without a width there is nothing to wrap at, and lines end only at line breaks.
    const bool wraps = box.wrap && box.width > 0;
    layout.setFont(font.impl().face->font());
    layout.setCacheEnabled(true);
    emojiFont_ = setText(layout, shown.text, *font_.impl().face);
    // Qt only has to justify. Centred and right-aligned lines are laid out on the left, and
    // placeLines moves them.
    QTextOption option(alignOf(box) == TextBox::Justify ? Qt::AlignJustify : Qt::AlignLeft);
    if (box.align & LeftToRight) option.setTextDirection(Qt::LeftToRight);
    if (box.align & RightToLeft) option.setTextDirection(Qt::RightToLeft);
    layout.setTextOption(option);
    // The box is in points and the layout in its own units. With 12 points, a width of 100 becomes
    // 100.1 * 256 / 12, or about 2135 units.
    layOut(layout, wraps ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap,
           wraps ? (box.width + kTolerance) / unit : kEndless);
    if (box.trim != TextBox::None && box.width > 0) fit(box);
    // Passes the size of the original text, since the shown one may have been trimmed by now.
    measureLines(box, static_cast<int>(text.size()));
    placeLines(box);
}

// A negative leading counts as none, so that it can't push lines into each other. A maximum of 0
// means that there is no limit.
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
    // Adds up the heights until a line ends below the box. With lines of 14 points, no spacing and
    // a box of 30, the bottoms are 14, 28 and 42, so two lines are kept. The spacing is added
    // after the check, because the last line needs none below it.
    for (double bottom = 0; kept < count; ++kept) {
        bottom += heightOf(layout.lineAt(kept), box);
        if (kept && box.height > 0 && bottom > box.height + kTolerance) break;
        bottom += box.lineSpacing;
        tooWide |= layout.lineAt(kept).naturalTextWidth() > room;
    }
    // The present layout can stay if nothing has to be dropped or trimmed.
    if (kept == count && !tooWide) return;

    ShownText fitting;
    for (int i = 0; i < kept; ++i) {
        const qsizetype start = layout.lineAt(i).textStart(), end = start + layout.lineAt(i).textLength();
        const qsizetype lineBreak = shown.text.indexOf(QChar::LineSeparator, start);
        const qsizetype paragraphEnd = lineBreak < 0 ? shown.text.size() : lineBreak;
        // Lines below the last kept one are dropped, so it takes the rest of its paragraph; the
        // ellipsis, if there is one, then shows that text is missing.
        const bool cutsOff = i + 1 == kept && kept < count;
        ShownText line;
        // Stops before the line separator, which is added again between the lines.
        line.add(shown, start, (cutsOff ? paragraphEnd : std::min(end, paragraphEnd)) - start);
        line = trimmed(line, layout.font(), room, box.trim);
        // An empty last line starts at the size of the text, where `bytes` has no entry.
        const qsizetype next = std::min(start, shown.text.size() - 1);  // the last line may be empty
        if (i) fitting.add(QChar::LineSeparator, shown.bytes[next]);
        fitting.add(line, 0, line.text.size());
    }
    shown = std::move(fitting);
    // Formats refer to indexes in the text, so they have to be found again for the new one. The
    // lines now end with separators, hence no wrapping: it could break them at other places.
    emojiFont_ = setText(layout, shown.text, *font_.impl().face);
    layOut(layout, QTextOption::NoWrap, kEndless);
}

// Fills `lines` and `used`. Tops count from the first line here; placeLines adds the distance to
// the box later.
void LaidText::measureLines(const TextBox& box, int textSize) {
    // The end of the shown text stands for the end of the original one. So if a text is cut off
    // with an ellipsis at its end, the last line still covers the bytes up to `textSize`.
    const auto byteAt = [&](int unit) { return unit < shown.text.size() ? shown.bytes[unit] : textSize; };
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        int end = line.textStart() + line.textLength();
        if (end > line.textStart() && shown.text[end - 1] == QChar::LineSeparator) --end;
        const int first = byteAt(line.textStart());
        const double height = heightOf(line, box), descent = line.descent() * unit;
        const double leading = std::max(0.0, line.leading()) * unit;
        if (i) used.h += box.lineSpacing;
        // A limited height takes away from the part above the baseline: with an ascent of 10, a
        // descent of 3, a leading of 1 and a limit of 12, 12 - 3 - 1 = 8 remain.
        lines.push_back({first, byteAt(end) - first, line.naturalTextWidth() * unit, used.h, height - descent - leading,
                         descent, leading});
        used.w = std::max(used.w, lines.back().width);
        used.h += height;
    }
}

// Needs the sizes from measureLines, and has to run once only, as it adds to the tops and appends
// to the lists.
void LaidText::placeLines(const TextBox& box) {
    width = box.width > 0 ? box.width : used.w;
    // Of the free height, 0, half or all goes above the text for a `valign` of 0, 1 or 2. A box of
    // 100 with 40 used and a `valign` of 1 gives 30. If the text is higher than the box, the
    // result is negative, and a centred text sticks out on both sides.
    const double above = box.height > 0 ? (box.height - used.h) * 0.5 * std::clamp(box.valign, 0, 2) : 0;
    const double before = alignOf(box) == TextBox::Centre ? 0.5 : alignOf(box) == TextBox::Right ? 1 : 0;
    for (int i = 0; i < layout.lineCount(); ++i) {
        QTextLine native = layout.lineAt(i);
        TextLayout::Line& line = lines[i];
        line.top += above;
        const Point start = {(width - line.width) * before, line.top + line.ascent};
        starts.push_back(start);
        // Qt places a line by its top, so its own ascent is subtracted. This way the baseline is
        // right even where the height is limited. The glyph runs are fetched afterwards, since
        // their positions include that of the line.
        native.setPosition({start.x / unit, start.y / unit - native.ascent()});
        for (const QGlyphRun& run : native.glyphRuns()) runs.push_back(run);
    }
    // Reads `starts`, so the loop has to be finished.
    decorations = decorationsOf(0, static_cast<int>(shown.text.size()));
}

// Returns from where to where these letters of a line extend. If the line has words of both directions, letters that
// follow each other may have others between them.
static std::vector<std::pair<double, double>> extentsOf(const QTextLine& line, int from, int to) {
    std::vector<std::pair<double, double>> parts, joined;
    if (from >= to) return parts;
    for (const QGlyphRun& run : line.glyphRuns(from, to - from)) {
        parts.emplace_back(run.boundingRect().left(), run.boundingRect().right());
    }
    // Once sorted by their left ends, parts can only touch the latest joined one. 0 to 10, 10.05
    // to 20 and 30 to 40 become 0 to 20 and 30 to 40.
    std::ranges::sort(parts);
    for (const auto& part : parts) {
        constexpr double kRounding = 0.1;
        if (!joined.empty() && part.first <= joined.back().second + kRounding) {
            joined.back().second = std::max(joined.back().second, part.second);
        } else {
            joined.push_back(part);
        }
    }
    return joined;
}

// In each line, underlines and strikes go from the first letter to the last one, without blanks at the ends.
std::vector<Rect> LaidText::decorationsOf(int from, int to) const {
    std::vector<Rect> result;
    if (!font_.spec().underline && !font_.spec().strike) return result;
    const auto isBlank = [&](int at) { return shown.text[at].isSpace(); };
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        // Blanks are cut off at the ends of the whole line, and only then is the rest limited to
        // the wanted part. So a blank between two words stays underlined even if the part ends
        // with it.
        int first = line.textStart(), last = first + line.textLength();
        while (first < last && isBlank(first)) ++first;
        while (first < last && isBlank(last - 1)) --last;
        for (const auto& [left, right] : extentsOf(line, std::max(first, from), std::min(last, to))) {
            // The extents are in layout units, but the baseline is in points already.
            const Rect ink = {left * unit, starts[i].y, (right - left) * unit, font_.underlineThickness()};
            if (font_.spec().underline) result.push_back({ink.x, ink.y + font_.underlineAt(), ink.w, ink.h});
            if (font_.spec().strike) result.push_back({ink.x, ink.y - font_.ascent() / 4, ink.w, ink.h});
        }
    }
    return result;
}

// If several letters share a glyph, as in "fi", it belongs to the first one. Returns the first letter from `at` on that
// begins a glyph.
static int glyphStart(const QTextLine& line, int at) {
    // Two letters share a glyph if both its index and its position are the same; the index alone
    // would also match the second "l" of "ll". At the start of a line, `at` is returned as it is.
    const int end = line.textStart() + line.textLength();
    const auto glyphOf = [&](int letter) {
        const auto runs = line.glyphRuns(letter, 1);
        return runs.isEmpty() || runs[0].glyphIndexes().isEmpty()
                   ? std::pair<quint32, QPointF>()
                   : std::pair(runs[0].glyphIndexes()[0], runs[0].positions()[0]);
    };
    while (at > line.textStart() && at < end && glyphOf(at) == glyphOf(at - 1)) ++at;
    return at;
}

template <class Add>
void LaidText::eachGlyph(int from, int to, Add add) const {
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        // Both ends are moved by the same rule, so a ligature that is split between two parts is
        // drawn once. With "fi" as one glyph, the part from 0 to 1 becomes 0 to 2, and the part
        // from 1 to 2 becomes empty.
        const int start = glyphStart(line, std::max(from, line.textStart()));
        const int end = glyphStart(line, std::min(to, line.textStart() + line.textLength()));
        if (start >= end) continue;
        for (const QGlyphRun& run : line.glyphRuns(start, end - start)) {
            const QList<quint32> indexes = run.glyphIndexes();
            const QList<QPointF> positions = run.positions();
            // `add` mustn't ask for the shapes of another font, as this could move or remove the
            // ones in use.
            LetterShapes& shapes = LetterShapes::of(run.rawFont());
            for (qsizetype k = 0; k < indexes.size(); ++k) {
                // Subtracting the first start moves the origin from the corner of the box to the
                // first baseline.
                const Point at = fromQt(positions[k]) * unit - starts[0];
                add(shapes.get(indexes[k]), Affine{unit, 0, 0, unit, at.x, at.y});
            }
        }
    }
}

const Path& LaidText::outline() {
    // Only the outline of the whole text is kept; those of parts are computed at each call.
    if (outline_.empty()) outline_ = outline(0, static_cast<int>(shown.text.size()));
    return outline_;
}

Path LaidText::outline(int from, int to) const {
    Path path;
    eachGlyph(from, to, [&](const LetterShape& letter, const Affine& place) { path.add(letter.outline, place); });
    for (const Rect& line : decorationsOf(from, to)) {
        // Decorations count from the box, unlike the glyphs from eachGlyph, so they are moved
        // here.
        path.addRect({line.x - starts[0].x, line.y - starts[0].y, line.w, line.h});
    }
    return path;
}

std::vector<TextPicture> LaidText::pictures(int from, int to) const {
    std::vector<TextPicture> pictures;
    eachGlyph(from, to, [&](const LetterShape& letter, const Affine& place) {
        // Letters drawn by an outline, and blanks, have no image.
        if (letter.picture.image) pictures.push_back({letter.picture.image, boxOf(place, letter.picture.place)});
    });
    return pictures;
}

namespace {

// Holds all that the layout depends on. Colours are missing on purpose: texts that differ only in
// them share a layout. Owning the face keeps its address from being used again by another one,
// which matters as faces are compared by address.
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
        // The numbers are compared first, since the text may be long.
        return numbers(*this) == numbers(o) && text == o.text;
    }
    struct Hash {
        size_t operator()(const TextKey& k) const {
            // Leaves out most of the fields. Keys that differ only in those share a hash, and the
            // comparison tells them apart.
            return std::hash<std::string>()(k.text) ^ std::hash<double>()(k.size * 31 + k.box.width);
        }
    };
};

// The latest texts of this thread, since widgets often paint the same texts again.
struct TextCache {
    static constexpr size_t kMost = 500, kLongestText = 10'000, kMostFonts = 64;
    // Two generations replace a list in order of use. When `recent` has 500 texts, it becomes
    // `older`, and the former `older` is dropped. A text that is found in `older` is entered in
    // `recent` again, so what is in use survives.
    std::unordered_map<TextKey, std::shared_ptr<LaidText>, TextKey::Hash> recent, older;
    // Pairs of the same font: at the size of the layout, and at the painted size.
    std::vector<std::pair<QRawFont, QRawFont>> fonts;
    std::vector<LetterShapes> shapes;
    bool leavesWithApp = false;

    static TextCache& get() {
        static thread_local TextCache cache;
        // Registers the clean-up once, and only in the application's own thread. Clearing the
        // cache also resets `leavesWithApp`, so a later application object gets its own clean-up.
        if (!cache.leavesWithApp && QCoreApplication::instance() &&
            QCoreApplication::instance()->thread() == QThread::currentThread()) {
            cache.leavesWithApp = true;
            qAddPostRoutine([] { get() = TextCache(); });  // fonts mustn't outlive the application
        }
        return cache;
    }

    std::shared_ptr<LaidText> find(const std::string& text, const Font& font, const TextBox& box) {
        // Very long texts are laid out at each call, so that they don't fill the memory.
        if (text.size() > kLongestText) return std::make_shared<LaidText>(text, font, box);
        TextKey key{text, font.impl().face, font.spec().size, font.spec().underline, font.spec().strike, box};
        std::shared_ptr<LaidText> laid;
        if (const auto found = recent.find(key); found != recent.end()) return found->second;
        if (const auto found = older.find(key); found != older.end()) laid = found->second;
        if (!laid) laid = std::make_shared<LaidText>(text, font, box);
        // `laid` shares ownership, so a text found in `older` outlives the exchange.
        if (recent.size() >= kMost) older = std::exchange(recent, {});
        recent.emplace(std::move(key), laid);
        return laid;
    }
};

}  // namespace

LetterShapes& LetterShapes::of(const QRawFont& font) {
    auto& known = TextCache::get().shapes;
    const auto found = std::ranges::find(known, font, &LetterShapes::font_);
    if (found != known.end()) return *found;
    // Removes the first 32 of 64, those added earliest. The others move, which is why references
    // from earlier calls end here.
    if (known.size() >= TextCache::kMostFonts) known.erase(known.begin(), known.begin() + TextCache::kMostFonts / 2);
    return known.emplace_back(font);
}

QRawFont atSize(const QRawFont& font, double pixels) {
    constexpr size_t most = TextCache::kMostFonts;
    auto& fonts = TextCache::get().fonts;
    for (const auto& [laid, painted] : fonts) {
        // The cheap comparison of sizes comes first. Both must match, as the same font may be
        // painted at several sizes.
        if (painted.pixelSize() == pixels && laid == font) return painted;
    }
    if (fonts.size() >= most) fonts.erase(fonts.begin(), fonts.begin() + most / 2);
    // The size is changed in a copy, so the font of the layout keeps its own.
    QRawFont painted = font;
    painted.setPixelSize(pixels);
    fonts.emplace_back(font, painted);
    return painted;
}

// The LaidText may be shared with other layouts, whereas the colours belong to an Impl created
// here.
TextLayout::TextLayout(std::string text, const Font& font, const TextBox& box, Colour colour)
    : impl_(std::make_shared<Impl>(Impl{TextCache::get().find(text, font, box), colour, {}})) {}

// Touches only the Impl, so the shared layout stays valid and nothing is laid out again.
void TextLayout::setOutline(Colour colour, double widthPercent) {
    impl_->outline = colour;
    impl_->outlinePercent = widthPercent;
}

Size TextLayout::used() const { return impl_->laid->used; }

std::vector<TextLayout::Line> TextLayout::lines() const { return impl_->laid->lines; }

// Goes through each line by cursor positions, so a letter with its accents, or an emoji of several
// units, gives one entry.
std::vector<TextLayout::Glyph> TextLayout::glyphs() const {
    const LaidText& laid = *impl_->laid;
    std::vector<Glyph> glyphs;
    for (int i = 0; i < laid.layout.lineCount(); ++i) {
        const QTextLine line = laid.layout.lineAt(i);
        const int end = line.textStart() + line.textLength();
        for (int at = line.textStart(); at < end;) {
            // Moves on by at least one unit, so the loop ends even if Qt returns the same
            // position.
            const int next = std::max(at + 1, laid.layout.nextCursorPosition(at));
            const double a = line.cursorToX(at, QTextLine::Leading) * laid.unit;
            double b = line.cursorToX(at, QTextLine::Trailing) * laid.unit;
            if (next < end) {  // the letters of a ligature share its width
                const double after = line.cursorToX(next, QTextLine::Leading) * laid.unit;
                // If a ligature reaches from 0 to 20 and its second letter starts at 10, the first
                // one ends at 10. In text from right to left, `a` is larger than `b`, hence the
                // minimum and maximum. A next letter elsewhere, after a change of direction, is
                // ignored.
                if (std::min(a, b) < after && after < std::max(a, b)) b = after;
            }
            if (laid.shown.text[at] != QChar::LineSeparator) {
                glyphs.push_back({laid.shown.bytes[at], {std::min(a, b), laid.starts[i].y}, std::abs(b - a)});
            }
            at = next;
        }
    }
    return glyphs;
}

// Takes the same steps as glyphs(), so both lists have the same length and order, but needs no
// positions.
std::vector<int> TextLayout::letters() const {
    const LaidText& laid = *impl_->laid;
    std::vector<int> letters;
    for (int i = 0; i < laid.layout.lineCount(); ++i) {
        const QTextLine line = laid.layout.lineAt(i);
        const int end = line.textStart() + line.textLength();
        for (int at = line.textStart(); at < end; at = std::max(at + 1, laid.layout.nextCursorPosition(at))) {
            if (laid.shown.text[at] != QChar::LineSeparator) letters.push_back(laid.shown.bytes[at]);
        }
    }
    return letters;
}

Path TextLayout::outline() const { return outlineOf(*this, 0); }

Path outlineOf(const TextLayout& text, int from, int to) {
    LaidText& laid = *text.impl().laid;
    // The whole text has its outline stored, so no bytes have to be translated.
    if (from <= 0 && to == kTextEnd) return laid.outline();
    return laid.outline(laid.shown.placeOf(from), laid.shown.placeOf(to));
}

// `from` and `to` are offsets in the original bytes, and placeOf turns them into indexes of the
// shown text.
std::vector<TextPicture> picturesOf(const TextLayout& text, int from, int to) {
    const LaidText& laid = *text.impl().laid;
    return laid.pictures(laid.shown.placeOf(from), laid.shown.placeOf(to));
}

}  // namespace platform
