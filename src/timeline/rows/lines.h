// The timeline as a list of lines: one for each object and, below unfolded objects, lines for their properties, sound,
// effects and masks. Painting, mouse handling, drags and the stored state all use this list. It is built again after
// each change.
//
//   for (const MVTimelineLine& line : ListTimelineLines(composition, unfolded)) ...
#pragma once

#include <compare>
#include <set>
#include <string>
#include <vector>

#include "model/composition.h"

// Identifies a row.
struct MVRowId {
    enum Kind { Object, Sound, Effects, Effect, Masks, Mask };  // Effects and Masks are the rows above the single ones
    MVSerial object = 0;
    Kind kind = Object;
    MVSerial part = 0;  // the effect or mask; undo gives it a new number, unlike the object

    auto operator<=>(const MVRowId&) const = default;
};

// How the value of a property is shown and edited.
enum class MVPropertyEditor {
    None,
    Point,
    Scale,
    Rotation,
    Value,
    Percent,
    Volume,  // in dB
    Effect,  // a value of an effect
    Integer,
    Colour,
    Fill,  // the fill of a shape: a colour, a gradient or none
    Outline,
    Gradient,
    Path,
    SourceText,
};

struct MVTimelineLine {
    MVRowId row;    // the row to which the line belongs
    int level = 1;  // depth of the caption: 1 for objects, 2 for their parts, 3 for parts of those
    std::string caption;
    MVPropertyEditor editor = MVPropertyEditor::None;  // None for the first line of a row
    MVSerial parameter = 0;                            // the property that the line shows
    int height = 1;                                    // as a multiple of kTimelineLineHeight

    bool IsRow() const { return editor == MVPropertyEditor::None; }
    // True if the line shows the object's bar.
    bool IsObjectRow() const { return IsRow() && row.kind == MVRowId::Object; }
};

inline bool IsNumber(MVPropertyEditor editor) {
    return editor >= MVPropertyEditor::Point && editor <= MVPropertyEditor::Integer;
}

using MVUnfoldedRows = std::set<MVRowId>;  // all other rows are folded

std::vector<MVTimelineLine> ListTimelineLines(const MVSourceComposition& composition, const MVUnfoldedRows& unfolded);

// Returns the object, effect or mask of the row, or the list of effects or masks. Null if it no longer exists.
MVModelNode* FindRowNode(const MVSourceComposition& composition, const MVRowId& row);
MVAnimationBase* FindParameter(const MVObject* object, const MVTimelineLine& line);  // null if it no longer exists

bool IsClip(const MVObject& object);  // true if it plays a source, which can be longer than the object
bool IsRowSelected(const MVSourceComposition& composition, const MVRowId& row);
