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
    Font,   // index into the text's fonts
    Size,   // in half points
    Color,  // index into the text's colours
    Bold,
    Italic,
    Underline,
    Strike,
    BackColor,    // index into the text's colours; 0: none
    Align,        // of the whole paragraph, as all below: left, centre, right, both
    FirstIndent,  // in twentieths of a point, as the others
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

// What is in force at a place of the text.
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
    void SetText(std::string_view text) { text_ = text; }  // the commands stay, also beyond a shorter text
    void AppendText(std::string_view text) { text_ += text; }

    // Ordered by their places.
    const std::vector<LTextFormatCommand>& GetCommands() const { return commands_; }
    void AddCommand(LTextFormat format, int32_t value);  // for the text that is appended next
    void RemoveCommandsFrom(size_t position);

    // A font is a family. A text from elsewhere may name one that this machine lacks: it is then shown in another, but
    // saved by its own name. Use that one, too, when you carry the text on to another.
    size_t GetFontCount() const { return fonts_.size(); }
    std::string GetFontName(size_t index) const;        // to show; "" when there is no such font
    std::string GetStoredFontName(size_t index) const;  // to save
    void SetFontName(size_t index, std::string_view name, std::string_view shownAs = {});
    int32_t FindOrAddFont(std::string_view name);

    size_t GetColorCount() const { return colors_.size(); }
    LGuiColor GetColor(size_t index) const;  // black when there is no such colour
    void SetColor(size_t index, LGuiColor color);

    // RTF is the stored form, and the way to other programs. Of damaged RTF the part before the damage is kept, and the
    // answer is false.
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

// Walks a range of a text, character by character, with the commands that take effect on the way. Those before the
// range are passed over. The text must stay as it is meanwhile.
class LTextFormatIterator {
public:
    LTextFormatIterator(const LFormattedText& text, size_t from, size_t to);

    const LTextFormatCommand* Next();  // the next command for the current character; null when there is none left
    std::string_view Character() const;
    size_t Position() const { return position_; }

    bool InRange() const { return position_ < end_; }
    void Advance() { position_ += Character().size(); }

private:
    const LFormattedText& text_;
    size_t nextCommand_ = 0;
    size_t position_, end_;
};
