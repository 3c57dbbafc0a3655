/*
 * Builds the property tree of a mask and carries out edits on a list of masks. Selection has two
 * levels: the flag of a mask, and the selected vertices within its path. Selecting all vertices
 * and moving them reach only masks with the flag, while deselecting reaches each mask. The results
 * tell callers whether the selection has changed.
 */
#include "model/mask.h"

#include <algorithm>

#include "corelib/text/format.h"

MVMask::MVMask() : MVModelNode(MVNodeType::Mask, MVPropertyId::Mask) {
    using Range = MVAnimationBase::Range;
    // The order sets the places 0 to 3 by which the getters fetch these children without a search.
    AppendChild(std::make_unique<MVVertexPath>(MVPropertyId::MaskPath));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::MaskOpacity, Range{0, 1}, 1));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::MaskFeather, Range{0, 100}));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::MaskExpansion, Range{-100, 100}));
}

MVMask::MVMask(const MVMask& other, MVCopy copy)
    : MVModelNode(other, copy),
      name(other.name),
      selected(copy == MVCopy::Exact && other.selected),
      enabled(other.enabled) {}

std::unique_ptr<MVModelNode> MVMask::Clone(MVCopy copy) const { return std::make_unique<MVMask>(*this, copy); }

std::unique_ptr<MVMask> MVMask::CreateRectangular(const MVRectangle& area, std::string name) {
    auto mask = std::make_unique<MVMask>();
    mask->name = std::move(name);
    mask->GetVertexPath().SetRectangle(area.left, area.top, area.width(), area.height());
    return mask;
}

std::unique_ptr<MVModelNode> MVMaskList::Clone(MVCopy copy) const { return std::make_unique<MVMaskList>(*this, copy); }

std::string MVMaskList::MakeDefaultMaskName() const { return FormatString("Маска %d", GetChildren().size() + 1); }

void MVMaskList::DeleteSelectedMasks() {
    // Runs backwards, since TakeChild moves the later masks down by one. The pointer it returns is
    // dropped, which destroys the mask.
    for (size_t i = GetChildren().size(); i-- > 0;) {
        if (Masks()[i].selected) TakeChild(Masks()[i]);
    }
}

bool MVMaskList::DeselectAllVertices() {
    bool changed = false;
    for (MVMask& mask : Masks()) changed |= mask.GetVertexPath().SelectAllVertices(false);
    return changed;
}

bool MVMaskList::SelectAllVertices() {
    bool changed = false;
    // The operator |= doesn't short-circuit, so the path of each selected mask is handled even
    // after an earlier one has changed.
    for (MVMask& mask : Masks()) changed |= mask.selected && mask.GetVertexPath().SelectAllVertices(true);
    return changed;
}

bool MVMaskList::AreAllVerticesSelected() const {
    return std::ranges::all_of(
        Masks(), [](const MVMask& mask) { return !mask.selected || mask.GetVertexPath().AreAllVerticesSelected(); });
}

bool MVMaskList::SelectVertex(size_t mask, size_t vertex, bool exclusive) {
    if (mask >= GetChildren().size()) return false;
    MVVertexPath& path = Masks()[mask].GetVertexPath();
    // A vertex that is selected already leaves the others selected too, even if `exclusive` is
    // set.
    if (vertex >= path.GetVertexCount() || path.IsVertexSelected(vertex)) return false;
    if (exclusive) DeselectAllVertices();
    path.SelectVertex(vertex);
    return true;
}

void MVMaskList::MoveSelectedVertices(MVPoint offset, double time) {
    for (MVMask& mask : Masks()) {
        if (mask.selected) mask.GetVertexPath().MoveSelectedVertices(offset, time);
    }
}
