/*
 * Extends a platform text view by limits for typed text, clickable web addresses, and styled text
 * as LFormattedText or RTF. ShowText replays a list of commands as styles on ranges; CollectText
 * goes the other way, walking the runs of equal style and letting StyleWriter turn them into
 * commands. The view counts UTF-16 units while the strings are UTF-8, so byte offsets can't be
 * used as positions. The overrides for focus, keys and the mouse share keptSelection_ and
 * comesBack_, by which a selection survives the click that brings the keyboard back.
 */
#include "controls/text/edit_view.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "corelib/files/file.h"
#include "corelib/text/formatted_text.h"
#include "corelib/text/unicode.h"
#include "paint/brush.h"
#include "platform/desktop.h"
#include "platform/look.h"
#include "platform/text.h"
#include "platform/window.h"

using platform::ParaStyle;
using platform::Range;
using platform::TextStyle;
using platform::TextView;

namespace {

constexpr int kLongestLine = 32767;  // of a view with a single line

// The length as the view counts it: "é" has two bytes but is one unit.
int UnitsOf(std::string_view text) { return static_cast<int>(Utf8ToUtf16(text).size()); }

std::string OnlyDigits(std::string text) {
    std::erase_if(text, [](char c) { return c < '0' || c > '9'; });
    return text;
}

// A Windows line break gives one space, not two: "a\r\nb" becomes "a b".
std::string OneLine(std::string text) {
    std::replace(text.begin(), text.end(), '\n', ' ');
    std::erase(text, '\r');
    return text;
}

constexpr double kTwip = 1 / 20.0;  // points

// Applies the command to the style, and returns the part that it has changed.
unsigned Follow(const LTextFormatCommand& command, const LFormattedText& text, TextStyle& style) {
    // A negative value would turn into a huge index when cast, so it counts as 0.
    const auto index = static_cast<size_t>(std::max(0, command.value));
    switch (command.format) {
        case LTextFormat::Font: style.family = text.GetStoredFontName(index); return TextView::Family;
        case LTextFormat::Size: style.size = command.value / 2.0; return TextView::FontSize;
        case LTextFormat::Color: style.colour = ToNativeColor(text.GetColor(index)); return TextView::Fore;
        case LTextFormat::Bold: style.bold = command.value; return TextView::Bold;
        case LTextFormat::Italic: style.italic = command.value; return TextView::Italic;
        case LTextFormat::Underline: style.underline = command.value; return TextView::Underline;
        case LTextFormat::Strike: style.strike = command.value; return TextView::Strike;
        case LTextFormat::BackColor:
            style.back = index ? std::optional(ToNativeColor(text.GetColor(index))) : std::nullopt;
            return TextView::Back;
        default: return 0;
    }
}

// Takes the formats of paragraphs, as the other Follow takes those of letters. ShowText passes
// each command to both, and each ignores what isn't its own. A distance of 240 gives 12 points.
void Follow(const LTextFormatCommand& command, ParaStyle& paragraph) {
    switch (command.format) {
        case LTextFormat::Align: paragraph.align = command.value; break;
        case LTextFormat::FirstIndent: paragraph.firstIndent = command.value * kTwip; break;
        case LTextFormat::SpaceBefore: paragraph.before = command.value * kTwip; break;
        case LTextFormat::SpaceAfter: paragraph.after = command.value * kTwip; break;
        default: break;
    }
}

// Adds the commands that lead from the last style of a text to the next one.
class StyleWriter {
public:
    // Without paragraphs, lines through letters and colours behind them are left out, too.
    StyleWriter(LFormattedText& text, bool withParagraphs) : text_(text), withParagraphs_(withParagraphs) {
        if (withParagraphs) text.SetColor(0, {}), colors_.emplace_back();  // index 0 means "no colour"
    }

    void Write(const TextStyle& style) {
        // last_ is empty for the first style, so all parts passed to this function are written
        // then. Later, only differences are.
        const auto write = [&](auto TextStyle::*member, LTextFormat format, int32_t value) {
            if (!last_ || (*last_).*member != style.*member) text_.AddCommand(format, value);
        };
        write(&TextStyle::family, LTextFormat::Font, text_.FindOrAddFont(style.family));
        write(&TextStyle::size, LTextFormat::Size, static_cast<int32_t>(std::lround(style.size * 2)));
        write(&TextStyle::colour, LTextFormat::Color, IndexOf(style.colour));
        write(&TextStyle::bold, LTextFormat::Bold, style.bold);
        write(&TextStyle::italic, LTextFormat::Italic, style.italic);
        write(&TextStyle::underline, LTextFormat::Underline, style.underline);
        if (withParagraphs_) {
            // These two are compared with "off" and "none" at first, so a text without them gets
            // no command for them. ShowText starts from the same defaults.
            if (style.strike != (last_ && last_->strike)) text_.AddCommand(LTextFormat::Strike, style.strike);
            if (style.back != (last_ ? last_->back : std::nullopt)) {
                text_.AddCommand(LTextFormat::BackColor, style.back ? IndexOf(*style.back) : 0);
            }
        }
        last_ = style;
    }

    void Write(const ParaStyle& paragraph) {
        // The first paragraph is compared with a default ParaStyle. The value is rounded because a
        // division by kTwip may end just below a whole number, which a mere cast would cut down.
        const auto write = [&](auto ParaStyle::*member, LTextFormat format, double value) {
            if (lastParagraph_.*member == paragraph.*member) return;
            text_.AddCommand(format, static_cast<int32_t>(std::lround(value)));
        };
        write(&ParaStyle::align, LTextFormat::Align, paragraph.align);
        write(&ParaStyle::firstIndent, LTextFormat::FirstIndent, paragraph.firstIndent / kTwip);
        write(&ParaStyle::before, LTextFormat::SpaceBefore, paragraph.before / kTwip);
        write(&ParaStyle::after, LTextFormat::SpaceAfter, paragraph.after / kTwip);
        lastParagraph_ = paragraph;
    }

private:
    // Finds the colour's index in the text's table, or adds the colour. colors_ mirrors that
    // table, so its old size is the next free index. The empty entry 0 equals no real colour; the
    // first colour thus gets 1 with paragraphs, and 0 without.
    int32_t IndexOf(const platform::Colour& native) {
        const LGuiColor color = FromNativeColor(native);
        const auto known = std::find(colors_.begin(), colors_.end(), color);
        const auto index = static_cast<size_t>(known - colors_.begin());
        if (known == colors_.end()) text_.SetColor(index, *colors_.emplace_back(color));
        return static_cast<int32_t>(index);
    }

    LFormattedText& text_;
    const bool withParagraphs_;
    std::optional<TextStyle> last_;
    ParaStyle lastParagraph_;
    std::vector<std::optional<LGuiColor>> colors_;
};

}  // namespace

LEditView::LEditView(const LEditFlags& flags)
    : LTextControl(kUnplacedControl),
      maximumLength(flags.singleLine ? kLongestLine : std::numeric_limits<int>::max()),
      flags_(flags) {
    setWrap(flags.wrap && !flags.singleLine);
    setScrollable(!flags.singleLine);
    setEditable(!flags.readOnly);
    setBordered(flags.border);
    isRich = flags.richText;
    setPara({}, {.align = flags.align});
}

LEditView::~LEditView() = default;

void LEditView::SetText(const std::string& text) { setText(flags_.singleLine ? OneLine(text) : text); }

void LEditView::PasteText(const std::string& text) {
    const std::string pasted = flags_.singleLine ? OneLine(text) : text;
    // Noted before replace() can move the selection. Pasting "né" at 5 then selects {5, 2},
    // although the string has three bytes.
    const int start = selection().start;
    replace(selection(), pasted);
    select({start, UnitsOf(pasted)});
}

// Limits for typed text

bool LEditView::accepts(Range replaced, std::string& replacement) {
    // The text is altered before it is measured below, since a change of case may change its
    // length, and removed characters must not count.
    if (flags_.singleLine) replacement = OneLine(std::move(replacement));
    if (flags_.upperCase) {
        replacement = platform::upper(replacement);
    } else if (flags_.lowerCase) {
        replacement = platform::lower(replacement);
    } else if (flags_.digitsOnly && !replacement.empty()) {
        // When "62.5" is typed, the point at 2 is refused, but fractionStart_ becomes 2. The 5
        // then comes for {2, 0} and is refused, as are more digits there, because this return
        // skips the reset below. An accepted change, such as a deletion, sets it back to -1.
        const bool isFraction = replaced == Range{fractionStart_, 0};  // "62.5" would become 625
        const bool isPoint = replacement == "." || replacement == ",";
        replacement = OnlyDigits(std::move(replacement));
        if (isPoint && replaced.length == 0) fractionStart_ = replaced.start;
        if (isFraction || replacement.empty()) return false;  // a letter must not delete the selected digits
    }
    fractionStart_ = -1;
    const int added = UnitsOf(replacement) - replaced.length;
    if (added <= 0 || length() < maximumLength - added) return true;
    Send(LControlEvent::TextTooLong);
    return false;
}

// Links

Range LEditView::FindLink(int position) const {
    const std::u16string units = Utf8ToUtf16(text());
    // A negative position becomes a huge number here, which the size check refuses.
    const auto at = static_cast<size_t>(position);
    constexpr std::u16string_view kSpaces = u" \t\n";
    if (at >= units.size() || kSpaces.find(units[at]) != std::u16string_view::npos) return {};
    const size_t before = units.find_last_of(kSpaces, at), start = before == std::u16string::npos ? 0 : before + 1;
    const std::u16string_view word = std::u16string_view(units).substr(start, units.find_first_of(kSpaces, at) - start);
    const bool isLink = word.starts_with(u"http://") || word.starts_with(u"https://") || word.starts_with(u"www.");
    return isLink ? Range{static_cast<int>(start), static_cast<int>(word.size())} : Range();
}

// An address is complete when a blank or a line break follows.
void LEditView::changed() {
    const int caret = selection().start;
    if (flags_.detectsLinks && caret > 1 && !FindLink(caret - 1).length) {
        const Range link = FindLink(caret - 2);
        const TextStyle style{.underline = true, .colour = platform::look::kAccent};
        if (link.end() == caret - 1 && styleAt(link.start).colour != style.colour) {
            setStyle(link, TextView::Underline | TextView::Fore, style);
        }
    }
    // Set before the command is sent, so that its receiver already sees it.
    isChanged = true;
    Send(LControlEvent::Action);
}

// Shift+Tab always moves the focus. Tab does so only in a single line; in other texts it is typed.
bool LEditView::command(CommandKey key) {
    if (key == BackTab || (key == Tab && flags_.singleLine)) {
        window()->moveFocus(key == Tab);
        return true;
    }
    // In a single line, the other command keys count as handled, too. In longer texts, they are
    // left to the view.
    return flags_.singleLine;
}

// Rich text

void LEditView::SetFormattedText(const LFormattedText& text) { ShowText(text, false); }
LFormattedText LEditView::GetFormattedText() const { return CollectText(false); }

void LEditView::ShowText(const LFormattedText& text, bool withParagraphs) {
    SetText(text.GetText());
    asOne([&] {
        TextStyle style;
        ParaStyle paragraph;
        // Collects the parts that commands have named so far. Parts that are not in it aren't
        // applied, so the view's own font or colour stays until a command names one.
        unsigned known = TextView::Strike | TextView::Back;  // texts tell of them only where they have them
        int at = 0;
        size_t byte = 0;
        // Styles the stretch from the last position up to `to`, and moves on. Positions in bytes
        // are turned into units by adding up the stretches, so the commands must be sorted by
        // position.
        const auto styleUntil = [&](size_t to) {
            const int start = at;
            at += UnitsOf(std::string_view(text.GetText()).substr(byte, to - byte));
            byte = to;
            if (known) setStyle({start, at - start}, known, style);
            if (withParagraphs && at > start) setPara({start, at - start}, paragraph);
        };
        for (const LTextFormatCommand& command : text.GetCommands()) {
            // A command applies from its position onwards, so the stretch before it is styled
            // before Follow changes the style.
            styleUntil(std::min(command.position, text.GetText().size()));
            known |= Follow(command, text, style);
            Follow(command, paragraph);
        }
        styleUntil(text.GetText().size());
    });
    forgetUndo();
}

LFormattedText LEditView::CollectText(bool withParagraphs) const {
    LFormattedText text;
    const std::u16string units = Utf8ToUtf16(this->text());
    StyleWriter styles(text, withParagraphs);
    Range run, line;
    for (int at = 0, end; at < length(); at = end) {
        styles.Write(styleAt(at, &run));
        // A piece ends where its run or its line ends, whichever comes first. With runs ending at
        // 5 and 9 and a line ending at 7, the pieces are 0 to 5, 5 to 7, and 7 to 9.
        end = run.end();
        if (withParagraphs) {
            styles.Write(paraAt(at, &line));
            end = std::min(end, line.end());
        }
        // Appended after the commands: AddCommand gets no position, so the order of these calls
        // decides which text a style applies to.
        text.AppendText(
            Utf16ToUtf8(std::u16string_view(units).substr(static_cast<size_t>(at), static_cast<size_t>(end - at))));
    }
    return text;
}

bool LEditView::SetRtfText(const std::string& rtf) {
    LFormattedText text;
    const bool whole = text.ReadRtf(rtf);
    ShowText(text, true);
    return whole;
}

std::string LEditView::GetRtfText() const { return CollectText(true).WriteRtf(); }

bool LEditView::LoadText(const std::string& path) {
    const std::optional<std::string> text = ReadWholeFile(path);
    if (text) SetText(*text);
    return text.has_value();
}

bool LEditView::LoadRtfText(const std::string& path) {
    const std::optional<std::string> rtf = ReadWholeFile(path);
    return rtf && SetRtfText(*rtf);
}

TextStyle LEditView::GetSelectionStyle() const {
    const Range chosen = selection();
    if (!chosen.length) return typing();
    Range run;
    TextStyle common = styleAt(chosen.start, &run);
    while (run.end() < chosen.end()) {
        // The end of the old run is read before styleAt overwrites it with the next run. Colours
        // aren't compared: the result has those of the first run.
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

bool LEditView::IsSelectionSameCharProperties() const {
    Range run;
    styleAt(selection().start, &run);
    return run.end() >= selection().end();
}

void LEditView::SetAlignment(int align) {
    // Starts from the present style, since setPara takes a whole ParaStyle and a new one would
    // lose the indent and the spacing.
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

// If a click into the selection brings the keyboard back, the selection stays.
Range LEditView::selecting(Range from, Range to) {
    // With {4, 6} kept, a click at 7 asks for {7, 0}, and the old selection is returned instead. A
    // click at either edge, 4 or 10, moves the caret as usual.
    const bool isInside = keptSelection_ && to.start > keptSelection_->start && to.end() < keptSelection_->end();
    return isInside && from == *keptSelection_ && platform::currentMouse() ? from : to;
}

void LEditView::focusGained() {
    // Remembers that a click brought the focus, so that mouse() doesn't drop the kept selection at
    // that same click.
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
    // Only a press uses up comesBack_. The press that brought the focus leaves keptSelection_
    // alone; the next one clears it, and can then put the caret inside the selection.
    if (event.kind == platform::MouseEvent::Down && !std::exchange(comesBack_, false)) keptSelection_.reset();
    const bool taken = LTextControl::mouse(event);
    // Read after the base class has handled the event, so it is where the click has put the caret.
    // A drag over an address leaves a selection, and doesn't open it.
    const Range caret = selection();
    if (flags_.detectsLinks && event.kind == platform::MouseEvent::Up && event.button == 0 && !caret.length) {
        const Range link = FindLink(caret.start);
        const auto address =
            Utf8ToUtf16(text()).substr(static_cast<size_t>(link.start), static_cast<size_t>(link.length));
        if (link.length) platform::openUrl(Utf16ToUtf8(address));
    }
    return taken;
}

// Functions of LWindowControls

void LWindowControls::CreateEditView(int id, const LEditFlags& flags, platform::Rect at) {
    AddControl(id, platform::makeRef<LEditView>(flags), at);
}

LEditView* LWindowControls::GetEditView(int id) const { return FindControl<LEditView>(id); }

bool LWindowControls::IsFocusRichText() const {
    const platform::Window* const window = view_ ? view_->window() : nullptr;
    // Other kinds of TextView count as well, not just LEditView. Without a view, a window, or the
    // keyboard in that window, the answer is false.
    const auto* const text = window && window->isKey() ? dynamic_cast<const TextView*>(window->focus()) : nullptr;
    return text && text->isRich;
}
