// Fonts, as dialogs, controls and the model describe them. Stored sizes are line heights; divide them by
// kFontScaleRatio to get points.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/geometry.h"
#include "platform/text.h"

constexpr double kFontScaleRatio = 17.0 / 13.0;  // the ratio of line height to point size in the system font

struct LFontDescription {
    std::string face;  // "" is the system font
    double size = 17;  // the line height
    bool bold = false, italic = false, underline = false, strikethrough = false;
    bool operator==(const LFontDescription&) const = default;
};

class LGuiFont {
public:
    LGuiFont() = default;  // the system font
    explicit LGuiFont(const LFontDescription& description);
    explicit LGuiFont(const platform::Font& font) : font_(font) {}

    // Families that aren't installed are replaced by a common one.
    static LGuiFont Create(const std::string& family, bool bold, bool italic, int weight, double points);
    static LGuiFont System(double points, bool bold = false);
    // `sizeDelta` is in points, relative to the font of controls.
    static LGuiFont CreateSystemFont(double sizeDelta, bool bold = false, bool underline = false);

    void SetFamily(const std::string& family);
    void SetBold(bool on);
    void SetItalic(bool on);
    void SetUnderline(bool on);
    void SetPoints(double points);

    LFontDescription Description() const;
    int GetPixelSize() const;  // the line height
    // Measures the text as a single line, even if it contains line breaks. The size is rounded up.
    LSize MeasureString(std::string_view text, size_t mostCharacters = std::string_view::npos) const;
    const platform::Font& Native() const { return font_; }

private:
    void Change(platform::FontSpec spec);

    platform::Font font_;
};
