// Writes the subset of RTF that projects use: only ASCII characters, and no line breaks.
#include <algorithm>

#include "corelib/text/font_catalog.h"
#include "corelib/text/format.h"
#include "corelib/text/formatted_text.h"
#include "corelib/text/unicode.h"

namespace {

constexpr std::string_view kHeader = "\\rtf1\\ansi\\ansicpg1252\\cocoartf1348\\cocoasubrtf170\\cocoascreenfonts1";

constexpr const char* kNoFallbacks = "\\uc0";  // announces that no replacement characters follow a \u

constexpr const char* kFormatNames[kTextFormats] = {"f",      "fs", "cf",    "b",  "i",  "ul",
                                                    "strike", "cb", "align", "fi", "sb", "sa"};
constexpr std::string_view kAlignNames[] = {"\\ql", "\\qc", "\\qr", "\\qj"};

void WriteFormat(std::string& rtf, const LTextFormatCommand& command) {
    if (command.format == LTextFormat::Align) {
        rtf += kAlignNames[std::clamp<size_t>(static_cast<size_t>(command.value), 0, std::size(kAlignNames) - 1)];
    } else {
        AppendFormat(rtf, "\\%s%d", kFormatNames[static_cast<size_t>(command.format)], command.value);
    }
}

void WriteEscapedChar(std::string& rtf, char32_t character) {
    if (character < 0x80) {
        if (character == '\\' || character == '{' || character == '}') rtf += '\\';
        if (character) rtf += static_cast<char>(character);
        return;
    }
    for (const char16_t unit : Utf8ToUtf16(Utf32ToUtf8({&character, 1}))) AppendFormat(rtf, "\\u%d ", unit);
}

bool IsAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

void WriteText(std::string& rtf, std::string_view text) {
    while (!text.empty()) WriteEscapedChar(rtf, TakeCharacter(text).value_or(0xFFFD));
}

// Returns the name of a font instead of its family, since other programs look for fonts by that name.
std::string StoredFont(const std::string& family) {
    const auto catalog = LFontFamilyCatalog::Get();
    const std::string font = catalog->GetFirstFontOfFamily(family);
    return catalog->FindFamilyOfFont(font) == family ? font : family;
}

void WriteFontTable(std::string& rtf, const LFormattedText& text) {
    rtf += "{\\fonttbl";
    for (size_t i = 0; i < text.GetFontCount(); ++i) {
        rtf += '{';
        const std::string font = StoredFont(text.GetStoredFontName(i));
        if (!font.empty()) {
            AppendFormat(rtf, IsAscii(font) ? "\\f%d " : "\\f%d%s ", i, kNoFallbacks);
            WriteText(rtf, font);
            rtf += ';';
        }
        rtf += '}';
    }
    rtf += '}';
}

void WriteColorTable(std::string& rtf, const LFormattedText& text) {
    rtf += "{\\colortbl ";
    for (size_t i = 0; i < text.GetColorCount(); ++i) {
        const LGuiColor color = text.GetColor(i);
        AppendFormat(rtf, "\\red%d\\green%d\\blue%d;", color.red, color.green, color.blue);
    }
    rtf += '}';
}

bool IsLineBreak(char c) { return c == '\r' || c == '\n'; }

void WriteRuns(std::string& rtf, const LFormattedText& text) {
    bool fallbacksOff = false;
    char firstBreak = 0;  // the previous byte, if it began a line break
    for (LTextFormatIterator at(text, 0, text.GetText().size()); at.InRange(); at.Advance()) {
        bool needsSpace = false;
        while (const LTextFormatCommand* command = at.Next()) {
            WriteFormat(rtf, *command);
            needsSpace = true;
        }
        const std::string_view character = at.Character();
        if (!fallbacksOff && !IsAscii(character)) {
            rtf += kNoFallbacks;
            fallbacksOff = true;
        }
        if (needsSpace) rtf += ' ';

        const char c = character.front();
        if (!IsLineBreak(c)) {
            WriteText(rtf, character);
            firstBreak = 0;
        } else if (firstBreak && firstBreak != c) {
            firstBreak = 0;  // the second half of CR LF or LF CR
        } else {
            rtf += "\\par ";
            firstBreak = c;
        }
    }
}

}  // namespace

std::string LFormattedText::WriteRtf() const {
    std::string rtf = "{";
    rtf += kHeader;
    if (!fonts_.empty()) WriteFontTable(rtf, *this);
    if (!colors_.empty()) WriteColorTable(rtf, *this);
    if (fonts_.empty() && colors_.empty()) rtf += ' ';  // separates the header from digits and spaces of the text
    WriteRuns(rtf, *this);
    rtf += '}';
    return rtf;
}
