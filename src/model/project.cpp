#include "model/project.h"

#include <algorithm>
#include <map>

#include "model/source_object.h"
#include "model/text_object.h"

namespace {

// Undo replaces the whole project, though most objects stay as they were. So each object takes over what the old one
// with its serial number has kept for painting. Whoever paints it checks whether that still fits.
void KeepLooks(const MVProject& old, const MVProject& replacement) {
    std::map<MVSerial, MVObject*> objects;
    for (const auto& composition : old.compositions) {
        for (MVObject& object : composition->Objects()) objects[object.Serial()] = &object;
    }
    for (const auto& composition : replacement.compositions) {
        for (MVObject& object : composition->Objects()) {
            const auto found = objects.find(object.Serial());
            if (found == objects.end() || found->second->Type() != object.Type()) continue;
            std::swap(object.look, found->second->look);
            if (auto* const text = As<MVObjectText>(&object)) text->SwapDrawing(*As<MVObjectText>(found->second));
        }
    }
}

}  // namespace

MVSourceComposition* MVProject::FindComposition(MVSerial serial) const {
    const auto found = std::ranges::find(compositions, serial, [](const auto& each) { return each->Serial(); });
    return found == compositions.end() ? nullptr : found->get();
}

MVObject* MVProject::FindObject(MVSerial serial) const {
    for (const auto& composition : compositions) {
        if (MVObject* object = composition->FindObject(serial)) return object;
    }
    return nullptr;
}

void MVProject::RestoreCompositionLinks(const MVSourceComposition& copies) const {
    for (MVObject& object : copies.Objects()) {
        if (object.Type() != MVNodeType::CompositionObject) continue;
        auto& shown = static_cast<MVObjectComposition&>(object);
        // If it is missing, the serial number is kept: redo may bring the composition back.
        if (MVSourceComposition* source = FindComposition(shown.GetSourceSerial())) shown.SetSource(source);
    }
}

void MVProject::ReplaceWith(MVProject& other) {
    willBeReplaced.Notify();
    KeepLooks(*this, other);
    compositions = std::move(other.compositions);
    activeComposition = other.activeComposition;
    mediaBin = std::move(other.mediaBin);
    if (other.lastSerial) SetLastObjectSerial(other.lastSerial);  // undo restores the last serial number, too
}

std::unique_ptr<MVProject> MVProject::MakePrivateCopy() const {
    auto copy = std::make_unique<MVProject>();
    copy->activeComposition = activeComposition;
    copy->mediaBin = mediaBin;
    for (const auto& composition : compositions) {
        copy->compositions.push_back(CloneNode(*composition, MVCopy::Exact));
    }
    for (const auto& composition : copy->compositions) {
        for (MVObject& object : composition->Objects()) {
            if (auto* const text = As<MVObjectText>(&object)) text->layoutTimeLock = false;  // nobody edits the copy
            if (object.Type() != MVNodeType::CompositionObject) continue;
            auto& shown = static_cast<MVObjectComposition&>(object);
            shown.SetSource(copy->FindComposition(shown.GetSourceSerial()));
        }
    }
    return copy;
}
