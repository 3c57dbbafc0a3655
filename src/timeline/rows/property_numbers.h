// The numbers of a property as its row shows them: in percent, in turns and degrees, or in dB. A property with a single
// number uses the x of an MVPoint.
#pragma once

#include <string>
#include <vector>

#include "editor_dialogs/inline_value_edit.h"
#include "model/values/parameter.h"
#include "timeline/rows/lines.h"

struct MVPropertyNumber {
    double value = 0;      // in the unit that is shown
    std::string text;      // the number with its unit
    std::string typed;     // the initial text of the input field
    MVValueLimits limits;  // the limits of the input field
    double dragStep = 1;   // by how much the value changes for each point of a drag
};

// Returns one or two numbers, or none if the property isn't numeric.
std::vector<MVPropertyNumber> ListPropertyNumbers(MVPropertyEditor editor, const MVAnimationBase& parameter,
                                                  double time);

std::string TrimTrailingZeros(std::string number);  // "2.50" becomes "2.5"; one with decimal places

MVPoint GetNumbersAtTime(const MVAnimationBase& parameter, double time);

// Returns `before` with its first (`index` 0) or second (1) number changed. With `keepsProportions`, both parts of a
// scale change by the same factor.
MVPoint ChangePropertyNumber(MVPropertyEditor editor, const MVAnimationBase::Range& range, MVPoint before, int index,
                             double number, bool keepsProportions = false);
