#include "model/project.h"

#include <algorithm>

#include "model/source_object.h"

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

void MVProject::ReplaceWith(MVProject& other) {
    willBeReplaced.Notify();
    compositions = std::move(other.compositions);
    activeComposition = other.activeComposition;
    if (other.lastSerial) SetLastObjectSerial(other.lastSerial);  // undo restores the last serial number, too
}

std::unique_ptr<MVProject> MVProject::MakePrivateCopy() const {
    auto copy = std::make_unique<MVProject>();
    copy->activeComposition = activeComposition;
    for (const auto& composition : compositions) {
        copy->compositions.push_back(CloneNode(*composition, MVCopy::Exact));
    }
    for (const auto& composition : copy->compositions) {
        for (MVObject& object : composition->Objects()) {
            if (object.Type() != MVNodeType::CompositionObject) continue;
            auto& shown = static_cast<MVObjectComposition&>(object);
            shown.SetSource(copy->FindComposition(shown.GetSourceSerial()));
        }
    }
    return copy;
}
