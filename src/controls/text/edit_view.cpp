#include "controls/text/edit_view.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "corelib/text/formatted_text.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "paint/brush.h"
#include "platform/text.h"
#include "platform/window.h"

using platform::Range;
using platform::TextStyle;
using platform::TextView;

namespace {

constexpr int kLongestLine = 32767;  // of a view with a single one

int UnitsOf(std::string_view text) { return static_cast<int>(Utf8ToUtf16(text).size()); }

std::string OnlyDigits(std::string text) {
    std::erase_if(text, [](char c) { return c < '0' || c > '9'; });
    return text;
}

std::string OneLine(std::string text) {
    std::replace(text.begin(), text.end(), '\n', ' ');
    std::erase(text, '\r');
    return text;
}

// Which part of the style the command has set.
unsigned Follow(const LTextFormatCommand& command, const LFormattedText& text, TextStyle& style) {
    const auto index = static_cast<size_t>(std::max(0, command.value));
    switch (command.format) {
        case LTextFormat::Font: style.family = text.GetStoredFontName(index); return TextView::Family;
        case LTextFormat::Size: style.size = command.value / 2.0; return TextView::FontSize;
        case LTextFormat::Color: style.colour = ToNativeColor(text.GetColor(index)); return TextView::Fore;
        case LTextFormat::Bold: style.bold = command.value; return TextView::Bold;
        case LTextFormat::Italic: style.italic = command.value; return TextView::Italic;
        case LTextFormat::Underline: style.underline = command.value; return TextView::Underline;
    }
    return 0;
}

}  // namespace

LEditView::LEditView(const LEditFlags& flags)
    : LTextControl(kUnplacedControl),
      maximumLength(flags.singleLine ? kLongestLine : std::numeric_limits<int>::max()),
      flags_(flags) {
    setWrap(flags.wrap && !flags.singleLine);
    setEditable(!flags.readOnly);
    setBordered(flags.border);
    setPara({}, {.align = flags.align});
}

LEditView::~LEditView() = default;

void LEditView::SetText(const std::string& text) { setText(flags_.singleLine ? OneLine(text) : text); }

void LEditView::PasteText(const std::string& text) {
    const std::string pasted = flags_.singleLine ? OneLine(text) : text;
    const int start = selection().start;
    replace(selection(), pasted);
    select({start, UnitsOf(pasted)});
}

// What may be typed

bool LEditView::accepts(Range replaced, std::string& replacement) {
    if (flags_.singleLine) replacement = OneLine(std::move(replacement));
    if (flags_.upperCase) {
        replacement = platform::upper(replacement);
    } else if (flags_.lowerCase) {
        replacement = platform::lower(replacement);
    } else if (flags_.digitsOnly) {
        replacement = OnlyDigits(std::move(replacement));
    }
    const int added = UnitsOf(replacement) - replaced.length;
    if (added <= 0 || length() < maximumLength - added) return true;
    Send(LControlEvent::TextTooLong);
    return false;
}

// Shift+Tab leads out of every text, Tab only out of a line: elsewhere it is a part of the text.
bool LEditView::command(CommandKey key) {
    if (key == BackTab || (key == Tab && flags_.singleLine)) {
        window()->moveFocus(key == Tab);
        return true;
    }
    return flags_.singleLine;
}

// Rich text

void LEditView::SetFormattedText(const LFormattedText& text) {
    SetText(text.GetText());
    asOne([&] {
        TextStyle style;
        unsigned known = 0;
        int at = 0;
        size_t byte = 0;
        const auto styleUntil = [&](size_t to) {
            const int start = at;
            at += UnitsOf(std::string_view(text.GetText()).substr(byte, to - byte));
            byte = to;
            if (known) setStyle({start, at - start}, known, style);
        };
        for (const LTextFormatCommand& command : text.GetCommands()) {
            styleUntil(std::min(command.position, text.GetText().size()));
            known |= Follow(command, text, style);
        }
        styleUntil(text.GetText().size());
    });
    forgetUndo();
}

LFormattedText LEditView::GetFormattedText() const {
    LFormattedText text;
    const std::u16string units = Utf8ToUtf16(this->text());
    std::optional<TextStyle> before;
    std::vector<LGuiColor> colors;
    for (Range run; run.end() < length();) {
        const TextStyle style = styleAt(run.end(), &run);
        const auto tell = [&](auto TextStyle::*member, LTextFormat format, int32_t value) {
            if (!before || (*before).*member != style.*member) text.AddCommand(format, value);
        };
        const LGuiColor color = FromNativeColor(style.colour);
        auto known = std::find(colors.begin(), colors.end(), color);
        const auto index = static_cast<size_t>(known - colors.begin());
        if (known == colors.end()) text.SetColor(index, colors.emplace_back(color));
        tell(&TextStyle::family, LTextFormat::Font, text.FindOrAddFont(style.family));
        tell(&TextStyle::size, LTextFormat::Size, static_cast<int32_t>(std::lround(style.size * 2)));
        tell(&TextStyle::colour, LTextFormat::Color, static_cast<int32_t>(index));
        tell(&TextStyle::bold, LTextFormat::Bold, style.bold);
        tell(&TextStyle::italic, LTextFormat::Italic, style.italic);
        tell(&TextStyle::underline, LTextFormat::Underline, style.underline);
        text.AppendText(Utf16ToUtf8(
            std::u16string_view(units).substr(static_cast<size_t>(run.start), static_cast<size_t>(run.length))));
        before = style;
    }
    return text;
}

bool LEditView::SetRtfText(const std::string& rtf) {
    LFormattedText text;
    const bool whole = text.ReadRtf(rtf);
    SetFormattedText(text);
    return whole;
}

std::string LEditView::GetRtfText() const { return GetFormattedText().WriteRtf(); }

TextStyle LEditView::GetSelectionStyle() const {
    const Range chosen = selection();
    if (!chosen.length) return typing();
    Range run;
    TextStyle common = styleAt(chosen.start, &run);
    while (run.end() < chosen.end()) {
        const TextStyle style = styleAt(run.end(), &run);
        if (style.family != common.family) common.family.clear();
        if (style.size != common.size) common.size = 0;
        common.bold &= style.bold;
        common.italic &= style.italic;
        common.underline &= style.underline;
        common.strike &= style.strike;
    }
    return common;
}

void LEditView::SetSelectionStyle(unsigned parts, const TextStyle& style) {
    if (selection().length) {
        setStyle(selection(), parts, style);
    } else {
        setTyping(parts, style);
    }
}

void LEditView::SetAlignment(int align) {
    platform::ParaStyle style = paraAt(selection().start);
    style.align = align;
    setPara(selection(), style);
}

int LEditView::GetLineCount() const { return std::max(1, lineCount(false)); }

int LEditView::GetLineLength(int position) const {
    Range line;
    paraAt(position, &line);
    return line.length;
}

void LEditView::SetBackgroundColor(LGuiColor color) {
    const auto opposite = [](uint8_t channel) { return static_cast<uint8_t>(255 - channel); };
    setColours(ToNativeColor(color),
               ToNativeColor(LGuiColor{opposite(color.red), opposite(color.green), opposite(color.blue)}));
}

// The mouse and the keyboard

// Who comes back by a click into what was selected finds it selected still.
Range LEditView::selecting(Range from, Range to) {
    const bool isInside = keptSelection_ && to.start >= keptSelection_->start && to.end() <= keptSelection_->end();
    return isInside && from == *keptSelection_ && platform::currentMouse() ? from : to;
}

void LEditView::focusGained() {
    comesBack_ = platform::currentMouse();
    LTextControl::focusGained();
}

void LEditView::focusLost() {
    keptSelection_ = selection();
    LTextControl::focusLost();
    Send(LControlEvent::FocusLost);
}

bool LEditView::key(const platform::KeyEvent& event) {
    keptSelection_.reset();
    return LTextControl::key(event);
}

bool LEditView::mouse(const platform::MouseEvent& event) {
    if (event.kind == platform::MouseEvent::Down && !std::exchange(comesBack_, false)) keptSelection_.reset();
    return LTextControl::mouse(event);
}

// By id

void LWindowControls::CreateEditView(int id, const LEditFlags& flags, platform::Rect at) {
    AddControl(id, platform::makeRef<LEditView>(flags), at);
}

LEditView* LWindowControls::GetEditView(int id) const { return FindControl<LEditView>(id); }
