// Drag and drop. What is dragged inside the program is a struct of its own for each kind; files come from anywhere.
//
//   struct DraggedEffects { int layer; std::vector<int> effects; };
//
//   void LEffectRow::OnMouseMove(platform::Point) { StartDrag(*GetView(), DraggedEffects{3, {1}}, picture); }
//
//   drops_.Accept<DraggedEffects>([this](const DraggedEffects& drag, platform::Point at) { ... });
//   drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point at) { ... });
//   drops_.AttachToWindow(*this);
//
// Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "platform/clipboard.h"
#include "platform/view.h"

class LWindow;

// Takes drops on a window, or on one of its controls. Where none takes it, the view around gets the drop.
class LDropTarget {
public:
    using FilesDropped = std::function<void(const std::vector<std::string>& paths, platform::Point at)>;

    LDropTarget() = default;
    ~LDropTarget() { DetachAll(); }
    LDropTarget(const LDropTarget&) = delete;
    LDropTarget& operator=(const LDropTarget&) = delete;

    // First what it takes ...
    template <class Data>
    void Accept(std::function<void(const Data&, platform::Point at)> dropped) {
        Add(FormatOf(typeid(Data)), [dropped = std::move(dropped)](const void* data, platform::Point at) {
            dropped(*static_cast<const Data*>(data), at);
        });
    }
    void AcceptFiles(FilesDropped dropped);  // sorted by name

    // ... then where. Places are points from the view's top left.
    void AttachToWindow(LWindow& window);
    void AttachToControl(LWindow& window, int id);
    void AttachToView(platform::View& view);
    void DetachAll();

    std::function<void(platform::Point)> onMove;  // a drag that it takes is over it
    std::function<void()> onLeave;                // without a drop

private:
    template <class Base>
    friend class LDropView;
    struct Kind {
        std::string format;
        std::function<void(const void*, platform::Point)> dropped;
    };

    static std::string FormatOf(const std::type_info& type);
    void Add(std::string format, std::function<void(const void*, platform::Point)> dropped);
    bool Drop(const platform::DragInfo& drag, platform::Point at);

    std::vector<Kind> kinds_;
    FilesDropped filesDropped_;
    std::vector<platform::Weak<platform::View>> views_;
};

// Drags `data` out of the view, with its picture at the pointer. Works only while the mouse is moved with the left
// button down, and returns after the drop; true when something took it.
template <class Data>
bool StartDrag(platform::View& source, const Data& data, const platform::Image& picture,
               std::function<void(platform::Point screen)> moved = {});
