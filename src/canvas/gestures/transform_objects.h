// Drags that move, rotate or scale the selected objects, or their anchor points. Children of selected objects follow
// their parents; locked objects stay.
#pragma once

#include <optional>

#include "canvas/handles.h"
#include "canvas/snapping.h"
#include "editor/drag_start.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVTransformDrag : public MVGesture {
public:
    void Move(const MVPointer& pointer) final;
    void Finish(const MVPointer& pointer) override;

protected:
    struct Dragged {
        MVSerial object;
        std::unique_ptr<MVTransform> before;  // the transform when the mouse was pressed
        MVQuad corners;                       // the object's bounds, in its own units
        // The bounds from which scaling takes the point that stays in place. Of several lines of text, most may not
        // have come in yet: they go by where they come to rest, and so stay in line.
        MVQuad kept;
    };

    MVTransformDrag(const MVCanvasView& view, platform::Point pressedAt, const char* name);

    virtual void DragTo(const MVPointer& pointer) = 0;
    MVPoint GetOffset(platform::Point at) const { return view_.ViewToComposition(at) - pressedAt_; }

    // Calls `action` for each dragged object that still exists, with its original state and the time for its keys.
    template <class Action>
    void ForEach(Action action) {
        MVSourceComposition& composition = *view_.session.GetComposition();
        for (const Dragged& dragged : dragged_) {
            MVObject* const object = composition.FindObject(dragged.object);
            if (object) action(*object, dragged, object->GetLocalTime(composition.currentTime));
        }
    }
    template <class Parameter, class T>
    void Write(MVObject& object, Parameter& parameter, const T& value);

    const MVCanvasView& view_;
    const MVPoint pressedAt_;  // in composition units, since the wheel zooms during a drag, too
    MVDragStart start_;
    MVEdit edit_;
    std::vector<Dragged> dragged_;

private:
    void OfferKeys();  // asks whether to animate changed properties that have no keys
};

// Selects an object by a click, and with `adds` keeps the others selected.
void SelectObject(const MVCanvasView& view, MVObject& object, bool adds);

// Moves the selected objects. A click without dragging selects `clicked`. If that is selected already, its text, masks
// or path are opened.
class MVMoveObjects : public MVTransformDrag {
public:
    MVMoveObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed,
                  const MVObject* clicked);
    void OpenByClick() { clicked_ = pressed_; }  // for a double click
    void Finish(const MVPointer& pointer) override;
    bool IsSelecting() const override;

private:
    void DragTo(const MVPointer& pointer) override;

    MVQuad outline_;  // the outline of the object under the pointer, which snaps to others
    std::optional<MVCanvasSnapping> snapping_;
    const MVSerial pressed_;
    MVSerial clicked_;
};

// Rotates objects. With the handle, the pressed object follows the pointer. Without it, all objects turn by the same
// angle as the pointer.
class MVTurnObjects : public MVTransformDrag {
public:
    MVTurnObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed, bool byHandle);
    platform::Cursor GetCursor() const override;

private:
    void DragTo(const MVPointer& pointer) override;
    double GetAngle(platform::Point at) const;  // in degrees, clockwise around the centre

    MVMatrix toCentre_;
    const bool byHandle_;
    double last_ = 0, turned_ = 0;
};

inline constexpr char kProportionsHint[] =
    "Удерживайте Shift при изменении масштаба, чтобы сохранить текущие пропорции объекта.";

// Scales objects. The opposite handle stays in place. With Shift, the proportions are kept.
class MVScaleObjects : public MVTransformDrag {
public:
    MVScaleObjects(const MVCanvasView& view, platform::Point pressedAt, const MVHandle& handle);
    platform::Cursor GetCursor() const override { return cursor_; }
    const char* GetHint() const override { return kProportionsHint; }
    void Finish(const MVPointer& pointer) override;

private:
    void DragTo(const MVPointer& pointer) override;
    // How far the object's position moves at a time, so that the opposite handle stays in place.
    MVPoint GetWay(const Dragged& dragged, double time, MVPoint scale) const;
    void ScaleBy(MVObject& object, const Dragged& dragged, double time, MVPoint factor);

    const MVSerial pulled_;  // the object whose handle is dragged
    const int grip_;
    const platform::Cursor cursor_;
};

// Moves the anchor point. The object stays in place.
class MVMoveAnchor : public MVTransformDrag {
public:
    MVMoveAnchor(const MVCanvasView& view, platform::Point pressedAt, MVObject& object);
    // Doesn't offer keys: with keys for the position alone, the object would jump.
    void Finish(const MVPointer&) override {}
    platform::Cursor GetCursor() const override;

private:
    void DragTo(const MVPointer& pointer) override;
};

// Moves the selected objects or vertices by points of the canvas, for the arrow keys. While a key is held, this is a
// single edit. False if nothing is selected.
bool NudgeSelection(const MVCanvasView& view, int x, int y);
