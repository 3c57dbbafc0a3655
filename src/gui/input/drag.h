// Drag and drop. Data dragged inside the program are structs, one for each kind. Files may come from other programs.
//
//   struct DraggedEffects { int layer; std::vector<int> effects; };
//
//   void LEffectRow::OnMouseMove(platform::Point) { StartDrag(*GetView(), DraggedEffects{3, {1}}, image); }
//
//   drops_.Accept<DraggedEffects>([this](const DraggedEffects& drag, platform::Point at) { ... });
//   drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point at) { ... });
//   drops_.AttachToWindow(*this);  // in Build
//
// Main thread only.
#pragma once

#include <functional>
#include <string>
#include <typeinfo>
#include <vector>

#include "corelib/threads/queued_notify.h"
#include "platform/clipboard.h"
#include "platform/view.h"

class LWindow;

// Accepts drops on a window, or on one of its controls. Other kinds of data go to the target around it.
class LDropTarget {
public:
    LDropTarget() = default;
    ~LDropTarget() { DetachAll(); }
    LDropTarget(const LDropTarget&) = delete;
    LDropTarget& operator=(const LDropTarget&) = delete;

    // First call these. `over` is called for each move of the drag, to show where it would be dropped.
    template <class Data>
    using Handler = std::function<void(const Data&, platform::Point at)>;
    template <class Data>
    void Accept(Handler<Data> dropped, Handler<Data> over = {}) {
        AcceptObject(typeid(Data), ForObject(std::move(dropped)), ForObject(std::move(over)));
    }
    // `dropped` is called after the drop has ended: dialogs about the files would block the program that they come
    // from.
    void AcceptFiles(std::function<void(const std::vector<std::string>& paths, platform::Point at)> dropped,
                     std::function<void(platform::Point at)> over = {});

    // Then call one of these. Positions are in points from the top left of that view.
    void AttachToWindow(LWindow& window);
    void AttachToControl(LWindow& window, int id);
    void DetachAll();

    std::function<void(platform::Point at)> onEnter;  // called before the first `over`
    std::function<void()> onLeave;                    // called when the drag leaves without a drop

private:
    template <class Base>
    friend class LDropView;
    using DragHandler = std::function<void(const platform::DragInfo&, platform::Point)>;
    using ObjectHandler = std::function<void(const void*, platform::Point)>;
    struct Kind {
        std::string format;
        DragHandler dropped, over;
    };

    template <class Data>
    static ObjectHandler ForObject(Handler<Data> handler) {
        if (!handler) return {};
        return [handler = std::move(handler)](const void* data, platform::Point at) {
            handler(*static_cast<const Data*>(data), at);
        };
    }

    static LDropTarget* Of(const platform::View& view);
    void AcceptObject(const std::type_info& type, ObjectHandler dropped, ObjectHandler over);
    const Kind* FindKind(const platform::DragInfo& drag) const;
    void AttachToView(platform::View& view);
    int Enter(const platform::DragInfo& drag, platform::Point at);
    int Move(const platform::DragInfo& drag, platform::Point at);
    void Leave();
    bool Drop(const platform::DragInfo& drag, platform::Point at);

    LQueuedNotifyDataHandler filesDropped_;
    std::vector<Kind> kinds_;
    std::vector<platform::Weak<platform::View>> views_;
};

// Views that an LDropTarget can be attached to.
template <class Base>
class LDropView : public Base {
public:
    using Base::Base;

protected:
    ~LDropView() override = default;

    int dragEntered(const platform::DragInfo& drag) override {
        LDropTarget* const target = LDropTarget::Of(*this);
        return target ? target->Enter(drag, this->fromWindow(drag.window)) : 0;
    }
    int dragMoved(const platform::DragInfo& drag) override {
        LDropTarget* const target = LDropTarget::Of(*this);
        return target ? target->Move(drag, this->fromWindow(drag.window)) : 0;
    }
    void dragLeft() override {
        if (LDropTarget* target = LDropTarget::Of(*this)) target->Leave();
    }
    bool drop(const platform::DragInfo& drag) override {
        LDropTarget* const target = LDropTarget::Of(*this);
        return target && target->Drop(drag, this->fromWindow(drag.window));
    }
};

// The image that moves with the pointer.
struct LDragImage {
    LDragImage() = default;
    explicit(false) LDragImage(const platform::Image& shown)  // above and to the left of the pointer
        : image(shown), pointer{shown.size().w, shown.size().h} {}
    LDragImage(const platform::Image& shown, platform::Point at) : image(shown), pointer(at) {}

    platform::Image image;
    platform::Point pointer;  // the place of the pointer in the image
};

// Starts to drag `data`. Call it when the mouse moves with the left button pressed. Returns after the drop: true if the
// data was accepted.
bool StartDragOfObject(platform::View& source, const std::type_info& type, const void* data, const LDragImage& shown,
                       std::function<void(platform::Point screen)> moved);
template <class Data>
bool StartDrag(platform::View& source, const Data& data, const LDragImage& shown = {},
               std::function<void(platform::Point screen)> moved = {}) {
    return StartDragOfObject(source, typeid(Data), &data, shown, std::move(moved));
}
