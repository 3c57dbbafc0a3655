// Reads our own RTF, and those parts of other programs' RTF that we can show: texts, fonts, colours, simple styles.
#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <utility>

#include "corelib/text/font_catalog.h"
#include "corelib/text/formatted_text.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"

namespace {

constexpr size_t kMaxWord = 29, kMaxDigits = 19, kMaxDepth = 1000, kMaxFontName = 259;
constexpr int kMaxFont = 32767;

enum class Destination : uint8_t { Text, FontTable, ColorTable, Skipped };

enum class Action : uint8_t {
    Format,  // `value` is the LTextFormat
    NewParagraph,
    Destination,  // `value` is the Destination for the rest of the group
    Character,    // `value` is the character
    Unicode,
    CodePage,
    FontCharacterSet,
    FallbackCount,
    Red,
    Green,
    Blue,
};

struct Keyword {
    std::string_view word;
    Action action;
    int value = 0;
    int parameter = 0;  // used if the text gives none
};

constexpr Keyword FormatWord(std::string_view word, LTextFormat which, int parameter) {
    return {word, Action::Format, static_cast<int>(which), parameter};
}
constexpr Keyword DestinationWord(std::string_view word, Destination which) {
    return {word, Action::Destination, static_cast<int>(which)};
}

constexpr Keyword kKeywords[] = {
    FormatWord("f", LTextFormat::Font, 0),
    FormatWord("fs", LTextFormat::Size, 10),
    FormatWord("cf", LTextFormat::Color, 0),
    FormatWord("b", LTextFormat::Bold, 1),
    FormatWord("i", LTextFormat::Italic, 1),
    FormatWord("ul", LTextFormat::Underline, 1),
    FormatWord("ulnone", LTextFormat::Underline, 0),
    FormatWord("strike", LTextFormat::Strike, 1),
    FormatWord("cb", LTextFormat::BackColor, 0),
    FormatWord("ql", LTextFormat::Align, 0),
    FormatWord("qc", LTextFormat::Align, 1),
    FormatWord("qr", LTextFormat::Align, 2),
    FormatWord("qj", LTextFormat::Align, 3),
    FormatWord("fi", LTextFormat::FirstIndent, 0),
    FormatWord("sb", LTextFormat::SpaceBefore, 0),
    FormatWord("sa", LTextFormat::SpaceAfter, 0),
    {"pard", Action::NewParagraph},
    {"u", Action::Unicode},
    {"uc", Action::FallbackCount, 0, 1},
    {"par", Action::Character, '\n'},
    {"line", Action::Character, '\n'},
    {"\n", Action::Character, '\n'},
    {"\r", Action::Character, '\r'},
    {"tab", Action::Character, '\t'},
    {"{", Action::Character, '{'},
    {"}", Action::Character, '}'},
    {"\\", Action::Character, '\\'},
    {"~", Action::Character, 0xA0},
    {"_", Action::Character, 0x2011},
    {"lquote", Action::Character, 0x2018},
    {"rquote", Action::Character, 0x2019},
    {"ldblquote", Action::Character, 0x201C},
    {"rdblquote", Action::Character, 0x201D},
    {"endash", Action::Character, 0x2013},
    {"emdash", Action::Character, 0x2014},
    {"bullet", Action::Character, 0x2022},
    {"ansicpg", Action::CodePage},
    {"fcharset", Action::FontCharacterSet},
    {"red", Action::Red},
    {"green", Action::Green},
    {"blue", Action::Blue},
    DestinationWord("fonttbl", Destination::FontTable),
    DestinationWord("colortbl", Destination::ColorTable),
    DestinationWord("*", Destination::Skipped),
    DestinationWord("stylesheet", Destination::Skipped),
    DestinationWord("pict", Destination::Skipped),
    DestinationWord("info", Destination::Skipped),
    DestinationWord("header", Destination::Skipped),
    DestinationWord("footer", Destination::Skipped),
};

constexpr struct {
    int characterSet, codePage;
} kCharacterSets[] = {
    {0, 1252},   {2, 42},     {77, 10000}, {78, 10001}, {79, 10003}, {80, 10008}, {81, 10002}, {83, 10005},
    {84, 10004}, {85, 10006}, {86, 10081}, {87, 10021}, {88, 10029}, {89, 10007}, {128, 932},  {129, 949},
    {130, 1361}, {134, 936},  {136, 950},  {161, 1253}, {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256},
    {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {254, 437},  {255, 850},
};

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

size_t CountLeading(std::string_view text, bool (*matches)(char)) {
    return static_cast<size_t>(std::find_if_not(text.begin(), text.end(), matches) - text.begin());
}

bool IsUtf8(std::string_view text) {
    while (!text.empty()) {
        if (!TakeCharacter(text)) return false;
    }
    return true;
}

class LRtfReader {
public:
    LRtfReader(std::string_view rtf, LFormattedText& out) : rest_(rtf.substr(0, rtf.find('\0'))), out_(out) {
        group_.style[LTextFormat::Size] = 10;
    }

    bool Read() {
        const bool whole = Parse();
        FinishHexBytes();
        FinishSurrogate();
        return whole;
    }

private:
    struct Group {
        Destination destination = Destination::Text;
        LTextStyle style;
        int fallbackCount = 1;  // number of replacement characters after each \u
    };

    bool Parse() {
        while (!rest_.empty()) {
            if (!rest_.starts_with("\\'")) FinishHexBytes();
            std::string_view plain = TakeUntil(rest_, "\\{}\r\n");
            if (!plain.empty()) {
                const size_t skipped = std::min(plain.size(), fallbackLeft_);
                fallbackLeft_ -= skipped;
                plain.remove_prefix(skipped);
                if (IsUtf8(plain)) {
                    PutText(plain);
                } else {  // written by a program that doesn't escape the characters of its code page
                    hexBytes_ = plain;
                    FinishHexBytes();
                }
                continue;
            }
            const char c = rest_.front();
            rest_.remove_prefix(1);
            if (c == '\\' && !ParseControl()) return false;
            if (c == '{' && !OpenGroup()) return false;
            if (c == '}' && !CloseGroup()) return false;
        }
        return true;
    }

    bool OpenGroup() {
        fallbackLeft_ = 0;
        if (outerGroups_.size() == kMaxDepth) return false;
        outerGroups_.push_back(group_);
        return true;
    }

    bool CloseGroup() {
        fallbackLeft_ = 0;
        if (outerGroups_.empty()) return false;
        const LTextStyle inner = group_.style;
        group_ = outerGroups_.back();
        outerGroups_.pop_back();
        for (size_t i = 0; i < kTextFormats; ++i) {
            const auto which = static_cast<LTextFormat>(i);
            if (group_.style[which] != inner[which]) out_.AddCommand(which, group_.style[which]);
        }
        return true;
    }

    // Reads a word of letters, a number and a space (both optional), or a single other character.
    bool ParseControl() {
        if (rest_.starts_with('\'')) return ParseHexByte();
        const size_t letters = CountLeading(rest_, IsLetter);
        if (rest_.empty() || letters > kMaxWord) return false;
        const std::string_view word = rest_.substr(0, std::max<size_t>(letters, 1));
        rest_.remove_prefix(word.size());

        std::optional<int> parameter;
        if (letters) {
            const size_t sign = rest_.starts_with('-');
            const size_t digits = CountLeading(rest_.substr(sign), IsDigit);
            if (digits > kMaxDigits) return false;
            if (digits) {
                constexpr int64_t kLargest = std::numeric_limits<int>::max();
                const int64_t number = ParseInt64(rest_.substr(0, sign + digits));
                parameter = static_cast<int>(std::clamp(number, -kLargest, kLargest));
                rest_.remove_prefix(sign + digits);
            }
            if (rest_.starts_with(' ')) rest_.remove_prefix(1);
        }
        const auto keyword = std::find_if(std::begin(kKeywords), std::end(kKeywords),
                                          [&](const Keyword& candidate) { return candidate.word == word; });
        if (keyword != std::end(kKeywords)) DoControl(*keyword, parameter.value_or(keyword->parameter));
        return true;
    }

    // Reads one byte in the font's code page. Characters may need several bytes.
    bool ParseHexByte() {
        if (rest_.size() < 3) return false;
        const int high = HexDigitValue(rest_[1]), low = HexDigitValue(rest_[2]);
        if (high < 0 || low < 0) return false;
        rest_.remove_prefix(3);
        if (fallbackLeft_) {
            --fallbackLeft_;
        } else {
            hexBytes_ += static_cast<char>(high << 4 | low);
        }
        return true;
    }

    void FinishHexBytes() {
        if (hexBytes_.empty()) return;
        const auto page = codePages_.find(
            group_.destination == Destination::FontTable ? tableFont_ : group_.style[LTextFormat::Font]);
        auto text = CodePageTextToUtf8(page == codePages_.end() ? ansiCodePage_ : page->second, hexBytes_);
        if (!text) text = CodePageTextToUtf8(1252, hexBytes_);
        hexBytes_.clear();
        PutText(*text);
    }

    void DoControl(const Keyword& keyword, int parameter) {
        if (keyword.action == Action::Character && fallbackLeft_) {
            --fallbackLeft_;
            return;
        }
        fallbackLeft_ = 0;  // a replacement ends here, even if it is shorter than announced
        switch (keyword.action) {
            case Action::Format: SetFormat(static_cast<LTextFormat>(keyword.value), parameter); break;
            case Action::NewParagraph:  // resets the format of paragraphs
                for (const auto which : {LTextFormat::Align, LTextFormat::FirstIndent, LTextFormat::SpaceBefore,
                                         LTextFormat::SpaceAfter}) {
                    if (group_.style[which]) SetFormat(which, 0);
                }
                break;
            case Action::Destination: group_.destination = static_cast<Destination>(keyword.value); break;
            case Action::Character: PutChar(static_cast<char32_t>(keyword.value)); break;
            case Action::Unicode:
                PutUtf16(static_cast<char16_t>(parameter));
                fallbackLeft_ = static_cast<size_t>(group_.fallbackCount);
                break;
            case Action::CodePage: ansiCodePage_ = parameter; break;
            case Action::FontCharacterSet:
                for (const auto& set : kCharacterSets) {
                    if (set.characterSet == parameter) codePages_[tableFont_] = set.codePage;
                }
                break;
            case Action::FallbackCount: group_.fallbackCount = std::max(parameter, 0); break;
            case Action::Red: color_.red = static_cast<uint8_t>(std::clamp(parameter, 0, 255)); break;
            case Action::Green: color_.green = static_cast<uint8_t>(std::clamp(parameter, 0, 255)); break;
            case Action::Blue: color_.blue = static_cast<uint8_t>(std::clamp(parameter, 0, 255)); break;
        }
    }

    void SetFormat(LTextFormat which, int value) {
        if (which == LTextFormat::Font && (value < 0 || value > kMaxFont)) return;
        if (group_.destination == Destination::FontTable && which == LTextFormat::Font) tableFont_ = value;
        if (group_.destination != Destination::Text) return;
        group_.style[which] = value;
        out_.AddCommand(which, value);
    }

    // Characters beyond 16 bits arrive in two halves.
    void PutUtf16(char16_t unit) {
        if (unit >= 0xD800 && unit < 0xDC00) {
            FinishSurrogate();
            highSurrogate_ = unit;
        } else if (highSurrogate_ && unit >= 0xDC00 && unit < 0xE000) {
            const char16_t pair[] = {highSurrogate_, unit};
            highSurrogate_ = 0;
            PutText(Utf16ToUtf8({pair, 2}));
        } else {
            PutChar(unit);
        }
    }

    void FinishSurrogate() {
        if (!highSurrogate_) return;
        highSurrogate_ = 0;
        PutChar(0xFFFD);
    }

    void PutChar(char32_t character) {
        std::string text;
        if (character) AppendUtf8(text, character);
        PutText(text);
    }

    void PutText(std::string_view text) {
        if (text.empty()) return;
        FinishSurrogate();
        switch (group_.destination) {
            case Destination::Text: out_.AppendText(text); break;
            case Destination::FontTable:
                for (const char c : text) {
                    if (c == ';') {
                        FinishFont();
                    } else {
                        fontName_ += c;
                    }
                }
                break;
            case Destination::ColorTable:
                for (const char c : text) {
                    if (c == ';') out_.SetColor(out_.GetColorCount(), std::exchange(color_, {}));
                }
                break;
            case Destination::Skipped: break;
        }
    }

    void FinishFont() {
        const std::string_view name = CutText(fontName_, kMaxFontName);
        const std::string family = catalog_->FindFamilyOfFont(name);
        if (name.empty() || !family.empty()) {
            out_.SetFontName(static_cast<size_t>(tableFont_), name.empty() ? "Arial" : family);
        } else {
            out_.SetFontName(static_cast<size_t>(tableFont_), name, "Arial");
        }
        fontName_.clear();
        tableFont_ = std::min(tableFont_ + 1, kMaxFont);
    }

    std::string_view rest_;
    LFormattedText& out_;
    const std::shared_ptr<const LFontFamilyCatalog> catalog_ = LFontFamilyCatalog::Get();

    Group group_;
    std::vector<Group> outerGroups_;
    size_t fallbackLeft_ = 0;
    std::string hexBytes_;
    char16_t highSurrogate_ = 0;

    int tableFont_ = 0;  // the font that the font table currently describes
    std::string fontName_;
    std::map<int, int> codePages_;  // the code page of each font
    int ansiCodePage_ = 1252;
    LGuiColor color_;
};

}  // namespace

bool LFormattedText::ReadRtf(std::string_view rtf) {
    *this = {};
    return LRtfReader(rtf, *this).Read();
}
