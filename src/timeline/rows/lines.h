// What the timeline shows of a composition, line by line: objects, and below an unfolded one its properties, its sound,
// its effects and its masks. Painting, the mouse, drags and the stored state all read this list; it is made anew after
// each change.
//
//   for (const MVTimelineLine& line : ListTimelineLines(composition, unfolded)) ...
#pragma once

#include <compare>
#include <set>
#include <string>
#include <vector>

#include "model/composition.h"

// Names a row by its place in the composition: undo makes objects anew, but their places stay.
struct MVRowId {
    enum Kind { Object, Sound, Effects, Effect, Masks, Mask };  // Effects, Masks: the row above them all
    MVSerial object = 0;
    Kind kind = Object;
    int index = 0;  // of the effect or mask in its object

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
    Volume,  // dB
    Effect,  // a value of an effect; some hide while another one makes them useless
    Integer,
    Colour,
    Fill,  // the colour of a shape, which may have a gradient or nothing in its place
    Outline,
    Gradient,
    Path,
    SourceText,
};

struct MVTimelineLine {
    MVRowId row;    // that it belongs to
    int level = 1;  // of its caption: 1 an object, 2 what it has, 3 one of these
    std::string caption;
    MVPropertyEditor editor = MVPropertyEditor::None;  // None: it is the row's own line
    MVSerial parameter = 0;                            // of a property
    int height = 1;                                    // in lines

    bool IsRow() const { return editor == MVPropertyEditor::None; }
    bool IsObjectRow() const { return IsRow() && row.kind == MVRowId::Object; }  // with its bar in the track
};

inline bool IsNumber(MVPropertyEditor editor) {
    return editor >= MVPropertyEditor::Point && editor <= MVPropertyEditor::Integer;
}

using MVUnfoldedRows = std::set<MVRowId>;  // rows begin folded; a locked object stays so

std::vector<MVTimelineLine> ListTimelineLines(const MVSourceComposition& composition, const MVUnfoldedRows& unfolded);

// Null when it is gone. Effects and masks: the effect or mask; the row above them: their list.
MVModelNode* FindRowNode(const MVSourceComposition& composition, const MVRowId& row);
MVAnimationBase* FindParameter(const MVObject* object, const MVTimelineLine& line);  // of a property; likewise

bool IsClip(const MVObject& object);  // it plays a source, which can be longer than the object
bool IsRowSelected(const MVSourceComposition& composition, const MVRowId& row);
