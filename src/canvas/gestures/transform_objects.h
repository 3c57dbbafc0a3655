// Drags that move, turn or scale the selected objects of the active composition, and their anchor points. Children of a
// selected object come along by themselves, locked ones stay.
#pragma once

#include "canvas/handles.h"
#include "canvas/snapping.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVTransformDrag : public MVGesture {
public:
    void Move(const MVPointer& pointer) final;
    void Finish(const MVPointer& pointer) override;

protected:
    struct Dragged {
        MVSerial object;
        std::unique_ptr<MVTransform> before;  // as it stood at the press
        MVQuad corners;                       // its bounds, in its own units
    };

    MVTransformDrag(const MVCanvasView& view, platform::Point pressedAt, const char* name);

    virtual void DragTo(const MVPointer& pointer) = 0;
    MVPoint GetOffset(platform::Point at) const {
        return view_.ViewToComposition(at) - view_.ViewToComposition(pressedAt_);
    }

    // Calls the action with each object that is still there, how it was dragged, and the time that keys count in.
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
    const platform::Point pressedAt_;
    MVEdit edit_;
    std::vector<Dragged> dragged_;

private:
    void OfferKeys();  // for the changed values that have none
};

// A click may open the masks or the path of the object.
class MVMoveObjects : public MVTransformDrag {
public:
    MVMoveObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed, bool clickOpens);
    void Finish(const MVPointer& pointer) override;

private:
    void DragTo(const MVPointer& pointer) override;

    MVQuad outline_;  // of the object under the pointer: it is the one that snaps
    const MVCanvasSnapping snapping_;
    const MVSerial clicked_;
};

// With the handle the object follows the pointer; without it, all turn by as much as the pointer does.
class MVTurnObjects : public MVTransformDrag {
public:
    MVTurnObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed, bool byHandle);
    platform::Cursor GetCursor() const override;

private:
    void DragTo(const MVPointer& pointer) override;
    double GetAngle(platform::Point at) const;  // degrees, clockwise around the centre

    MVMatrix toCentre_;
    const bool byHandle_;
    double last_ = 0, turned_ = 0;
};

inline constexpr char kProportionsHint[] =
    "Удерживайте Shift при изменении масштаба, чтобы сохранить текущие пропорции объекта.";

// The opposite handle stays where it is. With Shift the proportions are kept.
class MVScaleObjects : public MVTransformDrag {
public:
    MVScaleObjects(const MVCanvasView& view, platform::Point pressedAt, const MVHandle& handle);
    platform::Cursor GetCursor() const override { return cursor_; }
    const char* GetHint() const override { return kProportionsHint; }

private:
    void DragTo(const MVPointer& pointer) override;
    void ScaleAround(MVObject& object, const Dragged& dragged, double time, MVPoint scale);

    const MVSerial pulled_;  // the object of the handle
    const int grip_;
    const platform::Cursor cursor_;
    const MVPoint toHandle_;  // from the pointer to its middle
};

// The object stays where it is.
class MVMoveAnchor : public MVTransformDrag {
public:
    MVMoveAnchor(const MVCanvasView& view, platform::Point pressedAt, MVObject& object);
    void Finish(const MVPointer&) override {}  // keys of the position alone would make the object jump
    platform::Cursor GetCursor() const override;

private:
    void DragTo(const MVPointer& pointer) override;
};

bool HasSelectedParent(const MVSourceComposition& composition,
                       const MVObject& object);  // however far up: it comes along

// The selected objects, or vertices, by points of the canvas: for the arrow keys. While one is held, that is one edit.
// False: nothing is selected.
bool NudgeSelection(const MVCanvasView& view, int x, int y);
