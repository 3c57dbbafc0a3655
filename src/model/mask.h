// Masks: an object is visible only inside their outlines.
#pragma once

#include <ranges>
#include <string>

#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"
#include "model/values/vertex_path.h"

class MVMask : public MVModelNode {
public:
    std::string name = "Маска";
    bool selected = false;
    bool enabled = true;

    MVMask();
    MVMask(const MVMask& other, MVCopy copy);  // a copy for the user isn't selected
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    static std::unique_ptr<MVMask> CreateRectangular(const MVRectangle& area, std::string name);

    MVVertexPath& GetVertexPath() { return GetProperty<MVVertexPath>(MVPropertyId::MaskPath, 0); }
    MVNumberParameter& GetOpacity() { return GetProperty<MVNumberParameter>(MVPropertyId::MaskOpacity, 1); }
    MVNumberParameter& GetFeather() { return GetProperty<MVNumberParameter>(MVPropertyId::MaskFeather, 2); }
    MVNumberParameter& GetExpansion() { return GetProperty<MVNumberParameter>(MVPropertyId::MaskExpansion, 3); }
    const MVVertexPath& GetVertexPath() const { return GetProperty<MVVertexPath>(MVPropertyId::MaskPath, 0); }
    const MVNumberParameter& GetOpacity() const { return GetProperty<MVNumberParameter>(MVPropertyId::MaskOpacity, 1); }
    const MVNumberParameter& GetFeather() const { return GetProperty<MVNumberParameter>(MVPropertyId::MaskFeather, 2); }
    const MVNumberParameter& GetExpansion() const {
        return GetProperty<MVNumberParameter>(MVPropertyId::MaskExpansion, 3);
    }

    // By how much its expansion widens it, on both sides together, in pixels. Less than 0: makes it narrower.
    double GetGrowth(double time, double pixelScale) const;
    // Paints the mask into a 32-bit image: black hides, white shows. `matrix` maps the object to pixels. Feather and
    // expansion are in 1/2048 of `pixelScale`. False: stopped, or out of memory.
    bool Render(LTaskContext& task, LImageBuffer& image, const MVMatrix& matrix, double time, double pixelScale) const;
};

class MVMaskList : public MVModelNode {
public:
    MVMaskList() : MVModelNode(MVNodeType::MaskList, MVPropertyId::MaskList) {}
    MVMaskList(const MVMaskList& other, MVCopy copy) : MVModelNode(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    auto Masks() const {  // for (MVMask& mask : list.Masks()) ...
        return std::views::transform(GetChildren(),
                                     [](const auto& child) -> MVMask& { return static_cast<MVMask&>(*child); });
    }
    std::string MakeDefaultMaskName() const;  // "Маска 3" for the third one
    bool HasAnimation() const { return HasKeysBelow(*this); }
    void DeleteSelectedMasks();

    bool DeselectAllVertices();                                     // false when none was selected
    bool SelectAllVertices();                                       // of the selected masks; false if nothing changed
    bool AreAllVerticesSelected() const;                            // of the selected masks
    bool SelectVertex(size_t mask, size_t vertex, bool exclusive);  // false if nothing changed
    void MoveSelectedVertices(MVPoint offset, double time);         // of the selected masks
};
