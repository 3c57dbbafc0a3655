// A text with its formatting, as text objects hold it: plain UTF-8, and commands at places in it. A command changes
// one thing about the style from its place on.
//
//   LFormattedText text;
//   text.AddCommand(LTextFormat::Bold, 1);
//   text.AppendText("Заголовок");
//
//   LTextStyle style;
//   for (LTextFormatIterator at(text, 0, length); at.InRange(); at.Advance()) {
//       while (const LTextFormatCommand* command = at.Next()) style.Apply(*command);
//       ... at.Character() ...
//   }
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/color.h"

enum class LTextFormat : uint8_t {
    Font,   // index in the text's list of fonts
    Size,   // in half points
    Color,  // index in the text's list of colours
    Bold,
    Italic,
    Underline,
    Strike,
    BackColor,    // index in the text's list of colours; 0 for none
    Align,        // left, centre, right or justified; like the following ones, for whole paragraphs
    FirstIndent,  // in twentieths of a point, like the other distances
    SpaceBefore,
    SpaceAfter,
};
constexpr size_t kTextFormats = 12;

struct LTextFormatCommand {
    size_t position = 0;  // in bytes
    LTextFormat format = LTextFormat::Font;
    int32_t value = 0;

    bool operator==(const LTextFormatCommand&) const = default;
};

// The style at a position in the text.
class LTextStyle {
public:
    int32_t operator[](LTextFormat format) const { return values_[static_cast<size_t>(format)]; }
    int32_t& operator[](LTextFormat format) { return values_[static_cast<size_t>(format)]; }
    void Apply(const LTextFormatCommand& command) { (*this)[command.format] = command.value; }

    bool operator==(const LTextStyle&) const = default;

private:
    std::array<int32_t, kTextFormats> values_{};
};

class LFormattedText {
public:
    const std::string& GetText() const { return text_; }
    bool IsEmpty() const { return text_.empty(); }
    // Keeps the commands, even those beyond the end of a shorter text.
    void SetText(std::string_view text) { text_ = text; }
    void AppendText(std::string_view text) { text_ += text; }

    // Sorted by position.
    const std::vector<LTextFormatCommand>& GetCommands() const { return commands_; }
    void AddCommand(LTextFormat format, int32_t value);  // applies to the text that is appended afterwards
    void RemoveCommandsFrom(size_t position);

    // Fonts are stored as families. If a text names a family that isn't installed, it is shown in another one, but
    // saved with its original name. Use GetStoredFontName to copy text into another one.
    size_t GetFontCount() const { return fonts_.size(); }
    std::string GetFontName(size_t index) const;        // for display; "" if there is no such font
    std::string GetStoredFontName(size_t index) const;  // for saving
    void SetFontName(size_t index, std::string_view name, std::string_view shownAs = {});
    int32_t FindOrAddFont(std::string_view name);

    size_t GetColorCount() const { return colors_.size(); }
    LGuiColor GetColor(size_t index) const;  // black if there is no such colour
    void SetColor(size_t index, LGuiColor color);

    // RTF is the format for saving, and for exchange with other programs. If the RTF is damaged, the part before the
    // damage is kept and the result is false.
    bool ReadRtf(std::string_view rtf);
    std::string WriteRtf() const;  // ASCII only

    bool operator==(const LFormattedText&) const = default;

private:
    struct Font {
        std::string name, shownAs;
        bool operator==(const Font&) const = default;
    };

    std::string text_;
    std::vector<LTextFormatCommand> commands_;
    std::vector<Font> fonts_;
    std::vector<LGuiColor> colors_;
};

// Iterates over the characters of a range, with the commands that take effect at each of them. Commands before the
// range are skipped. The text must not change meanwhile.
class LTextFormatIterator {
public:
    LTextFormatIterator(const LFormattedText& text, size_t from, size_t to);

    const LTextFormatCommand* Next();  // the next command at the current character, or null
    std::string_view Character() const;
    size_t Position() const { return position_; }

    bool InRange() const { return position_ < end_; }
    void Advance() { position_ += Character().size(); }

private:
    const LFormattedText& text_;
    size_t nextCommand_ = 0;
    size_t position_, end_;
};
