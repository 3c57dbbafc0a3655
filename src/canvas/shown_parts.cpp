/*
 * Lists what an object shows by replacing compositions with their parts, level by level, in one
 * growing list that is also the queue. Each entry carries the time and matrix of the composition
 * around it, so GetFrame needs nothing else.
 */
#include "canvas/shown_parts.h"

#include <algorithm>

#include "canvas/canvas_view.h"
#include "model/source_object.h"

namespace {

constexpr size_t kMostParts = 100'000;  // their number may double with each level of a damaged project

void AddPartsOf(const MVShownPart& shown, std::vector<MVShownPart>& parts) {
    const MVObject& object = *shown.object;
    const auto* const inside = static_cast<const MVObjectComposition&>(object).GetSource();
    if (!inside || !IsDrawn(object, shown.time)) return;
    const double time = object.GetLocalTime(shown.time), end = static_cast<double>(inside->duration);
    // With a speed of -1 and a duration of 100, the local time 10 gives 90.
    const auto moment = static_cast<int64_t>(std::clamp(object.speed * time + (object.speed < 0 ? end : 0), 0.0, end));
    // Shrinks wide compositions to a width of 1; an aspect of 2 gives 0.5.
    const double scale = std::min(1 / inside->GetAspect(), 1.0);
    const MVMatrix matrix =
        MVMatrix{.a = scale, .d = scale} * object.GetTransform().GetWorldMatrix(time) * shown.matrix;
    for (const MVObject* part : inside->GetVisibleObjectsAt(moment)) {
        if (part->Type() != MVNodeType::NullObject) parts.push_back({part, moment, matrix});
    }
}

bool IsComposition(const MVShownPart& part) { return part.object->Type() == MVNodeType::CompositionObject; }

}  // namespace

MVQuad MVShownPart::GetFrame() const {
    return TransformQuad(matrix, object->GetQuadAtTime(object->GetLocalTime(time)));
}

std::vector<MVShownPart> ListShownParts(const MVObject& object, int64_t time, const MVMatrix& matrix) {
    std::vector<MVShownPart> parts = {{&object, time, matrix}};
    for (size_t i = 0; i < parts.size() && parts.size() < kMostParts; ++i) {
        // Passes a copy, since growing the list may move its entries.
        if (IsComposition(parts[i])) AddPartsOf(MVShownPart(parts[i]), parts);
    }
    // Compositions still in the list, expanded or past the limit, go out.
    std::erase_if(parts,
                  [](const MVShownPart& part) { return IsComposition(part) || !IsDrawn(*part.object, part.time); });
    return parts;
}
