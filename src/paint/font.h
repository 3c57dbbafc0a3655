// Fonts as dialogs, controls and the model name them. Sizes in records are line heights: divide by the ratio for
// points.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/geometry.h"
#include "platform/text.h"

constexpr double kFontScaleRatio = 17.0 / 13.0;  // line height to point size, of the system font

struct LFontDescription {
    std::string face;  // empty: the system font
    double size = 17;  // line height
    bool bold = false, italic = false, underline = false, strikethrough = false;
    bool operator==(const LFontDescription&) const = default;
};

class LGuiFont {
public:
    LGuiFont() = default;  // the system font
    explicit LGuiFont(const LFontDescription& description);
    explicit LGuiFont(const platform::Font& font) : font_(font) {}

    // An unknown family becomes the system font.
    static LGuiFont Create(const std::string& family, bool bold, bool italic, int weight, double points);
    static LGuiFont System(double points, bool bold = false);
    // So many points larger than that of controls.
    static LGuiFont CreateSystemFont(double sizeDelta, bool bold = false, bool underline = false);

    void SetFamily(const std::string& family);
    void SetBold(bool on);
    void SetItalic(bool on);
    void SetUnderline(bool on);
    void SetPoints(double points);

    LFontDescription Description() const;
    int GetPixelSize() const;  // line height
    // On one line, whatever breaks it holds; rounded up.
    LSize MeasureString(std::string_view text, size_t mostCharacters = std::string_view::npos) const;
    const platform::Font& Native() const { return font_; }

private:
    void Change(platform::FontSpec spec);

    platform::Font font_;
};
