/*
 * Checks what the user types into one-line fields, and gives windows access to their texts by
 * control id. A change goes to LInputField::Accept, which first compares it with the last refused
 * decimal point and then asks LInputRules::Accept about length, kind and filter. Window functions
 * that also serve an LEditView look for that first and then call FindTextField. If neither is
 * found, the setters do nothing.
 */
#include "controls/text/text_input.h"

#include <algorithm>
#include <limits>

#include "controls/text/edit_view.h"
#include "controls/text/up_down_input.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "gui/windows/window_controls.h"

using platform::Rect;

namespace {

constexpr const char* kOnlyNumbers = "Здесь можно указать только число.";

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// True for a number, or for the beginning of one, such as "-" or "1,".
bool IsNumber(std::string_view text, LInputRules::Kind kind) {
    // Digits allows no spaces and no sign. The other kinds ignore spaces around the number and one
    // minus before it.
    if (kind != LInputRules::Digits) {
        text = TrimWhitespace(text);
        if (!text.empty() && text.front() == '-') text.remove_prefix(1);
    }
    // Starting with true makes whole numbers refuse every point. For Decimal the first point sets
    // it, so "1,5" passes and "1,5." doesn't. An empty text passes too, as all_of is true for it.
    bool hasPoint = kind != LInputRules::Decimal;
    return std::all_of(text.begin(), text.end(), [&](char c) {
        return IsDigit(c) || ((c == '.' || c == ',') && !std::exchange(hasPoint, true));
    });
}

}  // namespace

bool LInputRules::Accept(platform::TextField::Change& change) const {
    // After typing, the caret is behind the place where the old selection began; after deleting,
    // it is there or before it. Replacing characters 3 to 5 with one letter ends at 4, which is
    // more than 3. Deletions therefore skip the checks of length and kind.
    const bool inserts = change.selectionAfter.end() > change.selectionBefore.start;
    // No error is set here, unlike in the other refusals, so there is no text for a tip.
    if (inserts && maximumLength && UTF8CharacterCount(change.after) > maximumLength) return false;
    if (inserts && kind != AnyText && !IsNumber(change.after, kind)) {
        change.error = kOnlyNumbers;
        return false;
    }
    if (!filter || filter(change.after)) return true;
    change.error = kOnlyNumbers;
    return false;
}

bool LInputField::Accept(platform::TextField::Change& change) {
    // Sizes are in bytes, so this finds a single ASCII character typed without a selection. The
    // new text is longer than the old one, so mismatch stops at a character that exists.
    const bool isTyped = change.after.size() == change.before.size() + 1 && change.selectionBefore.length == 0;
    const char typed = isTyped ? *std::ranges::mismatch(change.after, change.before).in1 : '\0';
    const int place = change.selectionBefore.start;
    if (place == refusedPoint_ && IsDigit(typed)) {  // "12,5" would become 125
        change.error = kOnlyNumbers;
        return false;
    }
    const bool isAccepted = rules.Accept(change);
    // If a comma is refused at place 2 of "12", 2 is remembered and a digit typed there is refused
    // as well. That refusal returns early and keeps the place. The next change that gets as far as
    // the rules forgets it, unless it is another refused point.
    refusedPoint_ = !isAccepted && (typed == '.' || typed == ',') ? place : -1;
    return isAccepted;
}

LTextInput::~LTextInput() = default;

// Functions of LWindowControls

platform::TextField* FindTextField(const LWindowControls& window, int id) {
    // A number with arrows has the id itself, so its inner field must be fetched from it.
    auto* const number = window.FindControl<LUpDownInput>(id);
    return number ? &number->Field() : window.FindControl<platform::TextField>(id);
}

void LWindowControls::CreateEdit(int id, const LInputFlags& flags, Rect at) {
    const auto field = platform::makeRef<LTextInput>(kUnplacedControl, flags.password);
    field->setAlign(flags.align);
    field->setEditable(!flags.readOnly);
    if (flags.numberOnly) field->rules.kind = LInputRules::WholeNumber;
    AddControl(id, field, at);
}

void LWindowControls::SetControlText(int id, const std::string& text) {
    if (LEditView* view = GetEditView(id)) return view->SetText(text);
    if (platform::TextField* field = FindTextField(*this, id)) field->setText(text);
}

std::string LWindowControls::GetEditText(int id) const {
    if (const LEditView* view = GetEditView(id)) return view->text();
    const platform::TextField* const field = FindTextField(*this, id);
    return field ? field->text() : std::string();
}

bool LWindowControls::IsTextInput(int id) const { return GetEditView(id) || FindTextField(*this, id); }

int LWindowControls::GetEditNumber(int id) const { return ParseInt(GetEditText(id)); }

void LWindowControls::SetInputPrompt(int id, const std::string& text) {
    if (LEditView* view = GetEditView(id)) return view->setPrompt(text);
    if (platform::TextField* field = FindTextField(*this, id)) field->setPrompt(text);
}

void LWindowControls::SetMaxTextLength(int id, int characters) {
    if (LEditView* view = GetEditView(id)) {
        view->maximumLength = characters;
    } else if (auto* field = dynamic_cast<LInputField*>(FindTextField(*this, id))) {
        // A negative limit becomes 0, which means no limit.
        field->rules.maximumLength = static_cast<size_t>(std::max(0, characters));
    }
}

void LWindowControls::SetEditFilter(int id, std::function<bool(const std::string&)> accepts) {
    if (auto* field = dynamic_cast<LInputField*>(FindTextField(*this, id))) field->rules.filter = std::move(accepts);
}

void LWindowControls::SelectAllText(int id) {
    constexpr platform::Range all{0, std::numeric_limits<int>::max()};
    if (LEditView* view = GetEditView(id)) return view->select(all);
    if (platform::TextField* field = FindTextField(*this, id)) field->select(all);
}

void LWindowControls::SelectEditText(int id, int first, int last) {
    // The last character is included: 2 to 4 gives a length of 3.
    const platform::Range range{first, last - first + 1};
    if (LEditView* view = GetEditView(id)) return view->select(range);
    if (platform::TextField* field = FindTextField(*this, id)) field->select(range);
}

void LWindowControls::PasteEditText(int id, const std::string& text) {
    if (LEditView* view = GetEditView(id)) return view->PasteText(text);
    platform::TextField* const field = FindTextField(*this, id);
    if (!field) return;
    // The start is read before the replacement, which changes the selection. The pasted text is
    // then selected. Its length is counted in UTF-16 units, not bytes: a Cyrillic letter is one
    // unit but two bytes in UTF-8.
    const int start = field->selection().start;
    field->replaceSelection(text);
    field->select({start, static_cast<int>(Utf8ToUtf16(text).size())});
}
