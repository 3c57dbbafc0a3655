/*
 * Makes platform fonts from descriptions or single properties, and turns them back into
 * descriptions. A setter copies the current spec, changes one field and makes a new font from it,
 * so the other properties survive. Two units of size meet here: descriptions hold line heights,
 * specs hold points, and kFontScaleRatio converts between them.
 */
#include "paint/font.h"

#include <cmath>

#include "corelib/text/strings.h"

namespace {

constexpr int kBold = 700;
constexpr int kRegular = 400;

}  // namespace

LGuiFont::LGuiFont(const LFontDescription& description) {
    // A line height of 17 becomes 17 / (17 / 13) = 13 points. 17.9 gives the same, since the
    // fraction is cut off first.
    font_ = Create(description.face, description.bold, description.italic, 0,
                   std::trunc(description.size) / kFontScaleRatio)
                .font_;
    if (description.underline || description.strikethrough) {
        platform::FontSpec spec = font_.spec();
        spec.underline = description.underline;
        spec.strike = description.strikethrough;
        Change(std::move(spec));
    }
}

LGuiFont LGuiFont::Create(const std::string& family, bool bold, bool italic, int weight, double points) {
    platform::FontSpec spec;
    // Without a family, the name is taken from the system font of this size, so weight and italic
    // still apply.
    spec.family = family.empty() ? System(points).font_.spec().family : family;
    spec.size = points;
    // A weight other than 0 wins over `bold`.
    spec.weight = weight ? weight : bold ? kBold : kRegular;
    spec.italic = italic;
    return LGuiFont(platform::Font::make(spec));
}

LGuiFont LGuiFont::System(double points, bool bold) { return LGuiFont(platform::Font::system(points, bold)); }

LGuiFont LGuiFont::CreateSystemFont(double sizeDelta, bool bold, bool underline) {
    LGuiFont font = System(LGuiFont().font_.spec().size + sizeDelta, bold);
    if (underline) font.SetUnderline(true);
    return font;
}

void LGuiFont::Change(platform::FontSpec spec) { font_ = platform::Font::make(spec); }

void LGuiFont::SetFamily(const std::string& family) {
    if (family.empty()) return;
    platform::FontSpec spec = font_.spec();
    spec.family = family;
    bool found = false;
    const platform::Font changed = platform::Font::make(spec, &found);
    // If the family isn't found, the old font stays as it was.
    if (found) font_ = changed;
}

void LGuiFont::SetBold(bool on) {
    platform::FontSpec spec = font_.spec();
    spec.weight = on ? kBold : kRegular;
    Change(std::move(spec));
}

void LGuiFont::SetItalic(bool on) {
    platform::FontSpec spec = font_.spec();
    spec.italic = on;
    Change(std::move(spec));
}

void LGuiFont::SetUnderline(bool on) {
    platform::FontSpec spec = font_.spec();
    spec.underline = on;
    Change(std::move(spec));
}

void LGuiFont::SetPoints(double points) {
    platform::FontSpec spec = font_.spec();
    spec.size = points;
    Change(std::move(spec));
}

LFontDescription LGuiFont::Description() const {
    const platform::FontSpec& spec = font_.spec();
    // A weight of 600 counts as bold here, and comes back as 700 when a font is made from the
    // description.
    return {spec.family, static_cast<double>(GetPixelSize()), spec.weight > 500, spec.italic, spec.underline,
            spec.strike};
}

// Undoes the constructor's division: 13 points give 17 + 0.5, which is cut to 17.
int LGuiFont::GetPixelSize() const { return static_cast<int>(font_.spec().size * kFontScaleRatio + 0.5); }

LSize LGuiFont::MeasureString(std::string_view text, size_t mostCharacters) const {
    // A text has at least as many bytes as characters, so a limit of size() or more can't shorten
    // it.
    if (mostCharacters < text.size()) text = text.substr(0, Utf8CharsToBytes(text, mostCharacters));
    std::string line(text);
    std::erase_if(line, [](char c) { return c == '\r' || c == '\n'; });
    if (line.empty()) return {};
    const platform::Size used = platform::TextLayout(line, font_).used();
    return {static_cast<int>(std::ceil(used.w)), static_cast<int>(std::ceil(used.h))};
}
