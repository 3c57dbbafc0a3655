/*
 * Lays one edit field over the numbers and names in the timeline and hands what was typed to the
 * commands that change the project. Create has to come first; then TypeNumber or TypeName opens
 * the field and notes in `line_` and `number_` what it stands for, and Commit relies on these two
 * to store the result. When Tab ends the typing of a number, Commit passes control to
 * TypeNextNumber, which opens the field again through TypeNumber.
 */
#include "timeline/rows/row_field.h"

#include <algorithm>
#include <cmath>

#include "editor/commands/selection_commands.h"
#include "timeline/rows/layer_panel.h"
#include "timeline/rows/property_numbers.h"
#include "timeline/rows/row_commands.h"
#include "timeline/rows/value_edits.h"

namespace {

constexpr int kName = -1;         // used in place of a number's index while a name is edited
constexpr int kPaintedText = -2;  // in place of a control id: the field lies over painted text

}  // namespace

void MVRowField::Create(int fieldId, int commitCommand, int cancelCommand) {
    edit_.Create(*panel_.GetWindow(), fieldId, commitCommand, cancelCommand);
}

// `index` must be that of a number the property has; it isn't checked here.
void MVRowField::TypeNumber(const MVTimelineLine& line, int index) {
    session_.GetPlayback().Stop();  // what is typed belongs to the time at which the field was opened
    const MVSourceComposition* const composition = session_.GetComposition();
    const MVObject* const object = session_.FindObject(line.row.object);
    const MVAnimationBase* const parameter = FindParameter(object, line);
    const auto& lines = panel_.GetLines();
    // The line is found by its parameter, not by position, because the panel may have listed its
    // lines again since `line` was copied. If the property isn't listed now, no field opens.
    const auto shown = std::ranges::find(lines, line.parameter, &MVTimelineLine::parameter);
    if (!parameter || shown == lines.end()) return;
    const auto numbers = ListPropertyNumbers(line.editor, *parameter, object->GetLocalTime(composition->currentTime));
    const MVPropertyNumber& number = numbers[static_cast<size_t>(index)];

    line_ = line;
    number_ = index;
    const MVLineSpot spot = index == 0 ? MVLineSpot::FirstNumber : MVLineSpot::SecondNumber;
    const platform::Rect place = panel_.GetFieldRect(static_cast<size_t>(shown - lines.begin()), spot);
    edit_.Begin(kPaintedText, number.typed, place, number.limits);
}

void MVRowField::TypeName(size_t line) {
    line_ = panel_.GetLines()[line];
    number_ = kName;
    edit_.Begin(kPaintedText, line_.caption, panel_.GetFieldRect(line, MVLineSpot::Name));
}

// Does nothing unless the field is open, so a repeated call is harmless.
void MVRowField::Commit() {
    if (!edit_.IsEditing()) return;
    if (number_ == kName) {
        // The click that ends the typing selects nothing.
        if (session_.GetComposition()) KeepSelected(session_);
        const std::string name = edit_.CommitText();
        // An empty or unchanged name is dropped without a command, so it leaves no undo step.
        if (!name.empty() && name != line_.caption) RenameRow(session_, line_.row, name);
        return;
    }
    // There is no key event when something else, such as a click, ends the typing; then the field
    // just closes.
    const platform::KeyEvent* const key = platform::currentKey();
    const bool goesOn = key && key->code == LKey(LKey::Tab).SpecialKey();
    const bool goesBack = goesOn && key->mods & platform::Shift;
    // Stays NaN if the field yields no number. The property is then left alone, but Tab still goes
    // on.
    double number = std::nan("");
    edit_.CommitNumber(number);
    // The `::` is needed: without it, the member function of the same name would hide the command.
    if (!std::isnan(number)) ::TypeNumber(session_, line_, number_, number);
    if (goesOn) TypeNextNumber(goesBack);
}

void MVRowField::TypeNextNumber(bool backwards) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    const auto& lines = panel_.GetLines();
    std::vector<std::pair<size_t, int>> numbers;  // line and index of each number
    std::optional<size_t> typed;
    for (size_t i = 0; i < lines.size(); ++i) {
        const MVObject* const object = composition->FindObject(lines[i].row.object);
        const MVAnimationBase* const parameter = FindParameter(object, lines[i]);
        if (!parameter) continue;
        const auto shown =
            ListPropertyNumbers(lines[i].editor, *parameter, object->GetLocalTime(composition->currentTime));
        for (int index = 0; index < std::ssize(shown); ++index) {
            if (lines[i].parameter == line_.parameter && index == number_) typed = numbers.size();
            numbers.emplace_back(i, index);
        }
    }
    // No wrapping round at either end. Once `typed` is set, the list isn't empty, so the
    // subtraction can't underflow.
    if (!typed || *typed == (backwards ? 0 : numbers.size() - 1)) return;

    const auto [line, index] = numbers[backwards ? *typed - 1 : *typed + 1];
    const MVTimelineLine next = lines[line];  // a copy, since the click lists the lines again
    // Scrolling comes before TypeNumber, which takes the place of the field from the panel.
    panel_.ScrollToLines(line, line + 1);
    ClickLine(session_, next, {});
    TypeNumber(next, index);
}
