// The numbers of a property as its row shows them: in percent, in turns and degrees, in dB. What is a single number is
// the x of the points here.
#pragma once

#include <string>
#include <vector>

#include "editor_dialogs/inline_value_edit.h"
#include "model/values/parameter.h"
#include "timeline/rows/lines.h"

struct MVPropertyNumber {
    double value = 0;      // as it is shown
    std::string text;      // with its unit
    std::string typed;     // what its field begins with
    MVValueLimits limits;  // of that field
    double dragStep = 1;   // the change of the value by each point of a drag
};

// One or two; none for what isn't a number.
std::vector<MVPropertyNumber> ListPropertyNumbers(MVPropertyEditor editor, const MVAnimationBase& parameter,
                                                  double time);

MVPoint GetNumbersAtTime(const MVAnimationBase& parameter, double time);

// `before` with the first or second number of the property (0, 1) changed. With `keepsProportions` the other part of a
// scale follows.
MVPoint ChangePropertyNumber(MVPropertyEditor editor, const MVAnimationBase::Range& range, MVPoint before, int index,
                             double number, bool keepsProportions = false);
