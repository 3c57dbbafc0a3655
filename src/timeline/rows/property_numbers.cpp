/*
 * Converts between the stored values of properties and the numbers that a row shows and lets the
 * user type. ListPropertyNumbers reads the value at a time and has MakeNumber or MakeRotation add
 * text, limits and drag step; ChangePropertyNumber takes a shown number back to the stored value.
 * Both directions share GetFactor and CountTurns, so a change to either affects reading and
 * writing alike. A scale stored as 0.5 is shown as 50%, and typing 75 stores 0.75.
 */
#include "timeline/rows/property_numbers.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "model/time_math.h"

namespace {

constexpr double kTurn = 360;  // in degrees

// Never returns "-0.0".
std::string Fixed(double number, int decimals) {
    const double unit = std::pow(10, decimals);
    // Rounding comes before formatting, and adding 0.0 turns a negative zero into a positive one.
    // With one decimal, -0.04 becomes -0.0, then 0.0; formatted directly it would keep its minus.
    number = std::round(number * unit) / unit + 0.0;
    return decimals == 0   ? FormatString("%.0f", number)
           : decimals == 1 ? FormatString("%.1f", number)
                           : FormatString("%.2f", number);
}

// Negative text has its minus already, so just the plus is added, for zero too.
std::string WithSign(double number, const std::string& text) { return number >= 0 ? "+" + text : text; }

// The factor between a stored value and the one that is shown.
double GetFactor(MVPropertyEditor editor, const MVAnimationBase::Range& range) {
    switch (editor) {
        case MVPropertyEditor::Scale:
        case MVPropertyEditor::Percent: return 100;
        case MVPropertyEditor::Point:
        case MVPropertyEditor::Value: return range.displayScale;
        default: return 1;
    }
}

MVPropertyNumber MakeNumber(MVPropertyEditor editor, const MVAnimationBase::Range& range, double stored) {
    const double factor = GetFactor(editor, range), value = stored * factor;
    // The limits get the same factor as the value, since the input field compares them with what
    // is typed.
    MVPropertyNumber number{
        .value = value, .typed = Fixed(value, 1), .limits = {range.minimum * factor, range.maximum * factor}};
    number.text = number.typed;
    switch (editor) {
        // A scale of 1 is shown as "100%", while the input field starts with "100.0".
        case MVPropertyEditor::Scale: number.text = TrimTrailingZeros(number.typed) + "%"; break;
        case MVPropertyEditor::Percent:
            number.typed = Fixed(value, 0);
            number.text = number.typed + "%";
            break;
        case MVPropertyEditor::Volume:
            number.typed = Fixed(value, 2);
            number.text = WithSign(value, number.typed) + "dB";
            number.dragStep = 0.1;
            break;
        case MVPropertyEditor::Effect:
            // A wide range keeps one decimal and steps of 1. A range of up to 10, such as 0 to 1,
            // gets two decimals and steps of 0.01.
            if (range.maximum - range.minimum > 10) break;
            number.text = number.typed = Fixed(value, 2);
            number.dragStep = 0.01;
            break;
        case MVPropertyEditor::Integer: number.text = number.typed = Fixed(value, 0); break;
        // Points and plain values end here; they have one decimal and no unit.
        default: number.dragStep = 0.1;
    }
    return number;
}

// Whole ones, of the number that is shown
double CountTurns(double rotation) { return std::trunc(std::round(rotation * 10) / 10 / kTurn); }

std::vector<MVPropertyNumber> MakeRotation(const MVAnimationBase::Range& range, double rotation) {
    // Turns are cut toward zero, so degrees keep the sign: -400 becomes -1 turn and -40 degrees.
    // Counting from the rounded number makes 359.97 one turn and "0.0" degrees, where it would
    // otherwise read "360.0".
    const double turns = CountTurns(rotation), degrees = rotation - turns * kTurn;
    // The field for turns is symmetric and follows the maximum: 3600 degrees allow -10 to 10
    // turns.
    const double mostTurns = std::trunc(range.maximum / kTurn);
    const std::string turnsText = Fixed(turns, 0), degreesText = Fixed(degrees, 1);
    return {{turns, turnsText + "x", turnsText, {-mostTurns, mostTurns}, 1},
            {degrees, WithSign(rotation, degreesText) + "°", degreesText, {range.minimum, range.maximum}, 1}};
}

}  // namespace

std::string TrimTrailingZeros(std::string number) {
    // "100.0" loses its last zero here and its point below. A number without decimals would lose
    // digits that count: "100" would become "1".
    number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.')) number.pop_back();
    return number;
}

// The type of the stored constant decides: a point gives both numbers, a plain number goes to x
// with 0 as y, and anything else, such as a colour, gives an empty point.
MVPoint GetNumbersAtTime(const MVAnimationBase& parameter, double time) {
    return VisitParameter(parameter, [&](const auto& typed) -> MVPoint {
        using T = decltype(typed.constant);
        if constexpr (std::is_same_v<T, MVPoint>) {
            return typed.GetValueAtTime(time);
        } else if constexpr (std::is_arithmetic_v<T>) {
            return {static_cast<double>(typed.GetValueAtTime(time)), 0};
        } else {
            return {};
        }
    });
}

// The position in the result is the `index` that ChangePropertyNumber expects: x before y, or
// turns before degrees.
std::vector<MVPropertyNumber> ListPropertyNumbers(MVPropertyEditor editor, const MVAnimationBase& parameter,
                                                  double time) {
    const MVPoint value = GetNumbersAtTime(parameter, time);
    switch (editor) {
        case MVPropertyEditor::Rotation: return MakeRotation(parameter.range, value.x);
        case MVPropertyEditor::Point:
        case MVPropertyEditor::Scale:
            return {MakeNumber(editor, parameter.range, value.x), MakeNumber(editor, parameter.range, value.y)};
        case MVPropertyEditor::Value:
        case MVPropertyEditor::Percent:
        case MVPropertyEditor::Volume:
        case MVPropertyEditor::Effect:
        case MVPropertyEditor::Integer: return {MakeNumber(editor, parameter.range, value.x)};
        default: return {};
    }
}

MVPoint ChangePropertyNumber(MVPropertyEditor editor, const MVAnimationBase::Range& range, MVPoint before, int index,
                             double number, bool keepsProportions) {
    MVPoint after = before;
    if (editor == MVPropertyEditor::Rotation) {
        const double turns = CountTurns(before.x);
        // A new number of turns keeps the degrees, and new degrees keep the turns. From 400, which
        // is 1 turn and 40 degrees, 3 turns give 400 + (3 - 1) * 360 = 1120, and 90 degrees give
        // 360 + 90 = 450.
        after.x = index == 0 ? before.x + (std::round(number) - turns) * kTurn : turns * kTurn + number;
    } else {
        double &changed = index == 0 ? after.x : after.y, &other = index == 0 ? after.y : after.x;
        // The old value is needed for the ratio below, after `changed` has been overwritten.
        const double was = changed;
        changed = number / GetFactor(editor, range);
        if (editor == MVPropertyEditor::Scale && keepsProportions) {
            // From (0.5, 1), a width of 75% gives a height of 0.75 / 0.5 * 1 = 1.5. If either old
            // part is about zero there is no useful ratio, so both parts become equal.
            other = IsNearZero(was) || IsNearZero(other) ? changed : changed / was * other;
        }
    }
    // Each part is limited by itself, so at a limit a locked scale can lose its proportions.
    return {std::clamp(after.x, range.minimum, range.maximum), std::clamp(after.y, range.minimum, range.maximum)};
}
