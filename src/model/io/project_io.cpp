/*
 * Writes the compositions of a project, and rebuilds them in two passes. ReadProjectRecord first
 * creates the nodes, while references are collected as stored identities; only when the lists are
 * in place does it look for the nodes behind them. A Linker then connects parents, images,
 * selections and nested compositions, and duplicate serials are replaced. The order matters: the
 * project keeps its active composition by serial, so this is taken after the serials are final.
 */
#include "model/io/project_io.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "model/io/field_io.h"
#include "model/io/node_io.h"
#include "model/source_object.h"

namespace {

enum Tag : uint16_t {
    kElement = 4,
    kOldItems = 7,  // the list of media files in old projects
    kCompositions = 26,
    kActiveComposition = 27,
    kLastSerial = 28,
};

constexpr int kDeepestNesting = 100;  // of nested compositions, since drawing is recursive

bool IsComposition(MVNodeType type) { return type == MVNodeType::CompositionItem; }
bool IsMedia(MVNodeType type) { return IsItem(type) && !IsComposition(type); }

// Collects the nodes of a list. The cast to Node relies on the check by accepts, so the two must
// match.
template <class Node>
std::vector<std::unique_ptr<Node>> ReadNodes(MVModelReader& reader, const LChunk& chunk, bool (*accepts)(MVNodeType)) {
    std::vector<std::unique_ptr<Node>> nodes;
    for (const LChunk& element : chunk) {
        if (auto node = ReadObject(reader, element, accepts)) {
            nodes.emplace_back(static_cast<Node*>(node.release()));
        } else if (chunk.tag == kCompositions) {  // old lists of media files may have other items
            *chunk.damaged = true;
        }
    }
    return nodes;
}

// Resolves the references between nodes.
class Linker {
public:
    explicit Linker(const MVIdentityReader& identities) : identities_(identities) {}

    void LinkObjects(MVSourceComposition& composition) const {
        for (MVObject& object : composition.Objects()) {
            MVTransform& transform = object.GetTransform();
            auto* parent = identities_.Find<MVTransform>(&transform);
            // The parent of a transform is its object, and the parent of that is the composition.
            // A reference into another composition is therefore dropped.
            const bool isHere = parent && parent->Parent()->Parent() == &composition;
            transform.LinkParent(isHere ? parent : nullptr);
            transform.parentDelay = transform.GetParentLead();  // until now it held the stored lead

            if (object.Type() != MVNodeType::ImageObject) continue;
            const auto* item = identities_.Find<MVImageSource>(&object);
            if (item) static_cast<MVObjectImage&>(object).SetSource(*item);
        }
        // Kept across SetEditedObject, so that the value from the file survives the call.
        const int32_t details = composition.selectionDetails;
        composition.SetEditedObject(identities_.Find<MVObject>(&composition), composition.GetSelectionMode());
        composition.selectionDetails = details;
        // The composition is the key of two references; Property selects this second one.
        composition.SetEditedProperty(identities_.Find<MVModelNode>(&composition, MVIdentityReader::Property));
    }

    // Returns the depth of nested compositions.
    int LinkShownCompositions(MVSourceComposition& composition, int depth = 0) {
        // Until a composition is finished, it counts as too deep, which prevents cycles.
        const auto [known, isNew] = nesting_.try_emplace(&composition, kDeepestNesting);
        // A finished composition returns its known depth, so one that is shown in several places
        // is walked once. If A shows B and B shows A, the inner visit of A returns 100: B's object
        // stays unlinked, B gets 0 and A gets 1.
        if (!isNew) return known->second;
        int nesting = 0;
        for (MVObject& object : composition.Objects()) {
            if (object.Type() != MVNodeType::CompositionObject) continue;
            auto* shown = identities_.Find<MVSourceComposition>(&object);
            if (!shown || depth == kDeepestNesting) continue;
            const int below = LinkShownCompositions(*shown, depth + 1);
            // A composition with 99 levels below it can still be shown. The one that shows it gets
            // 100, and can't be shown itself.
            if (below == kDeepestNesting) continue;
            static_cast<MVObjectComposition&>(object).SetSource(shown);
            nesting = std::max(nesting, below + 1);
        }
        // Looks the entry up again, because the recursive calls may have added entries, which can
        // invalidate the iterator in known.
        return nesting_[&composition] = nesting;
    }

private:
    const MVIdentityReader& identities_;
    // Shared by the calls for all compositions, so one Linker must serve the whole project.
    std::unordered_map<const MVSourceComposition*, int> nesting_;
};

// Damaged files may contain duplicate serial numbers. The later nodes get new ones.
void MakeSerialsUnique(MVProject& project, int32_t& highest) {
    std::unordered_set<MVSerial> taken;
    const auto check = [&](MVModelNode& node) {
        if (taken.insert(node.Serial()).second) return;
        do {
            // With a highest of 7 and a last serial of 9, the next try is 10. The caller's
            // variable is raised too, so lastSerial takes the new numbers into account.
            highest = std::max(highest, LastObjectSerial()) + 1;
        } while (!taken.insert(highest).second);
        node.SetSerial(highest);
    };
    for (const auto& composition : project.compositions) {
        check(*composition);
        for (MVObject& object : composition->Objects()) check(object);
    }
}

}  // namespace

bool WriteProjectRecord(MVModelWriter& writer, const MVProject& project) {
    writer.file.WriteContainer(kCompositions, [&] {
        for (const auto& composition : project.compositions) WriteNodeRecord(writer, kElement, *composition);
    });
    writer.file.WriteInt64(kActiveComposition, writer.identities.IdentityOf(project.GetActiveComposition()));
    writer.file.WriteInt32(kLastSerial, LastObjectSerial());
    return !writer.failed;
}

void ReadProjectRecord(MVModelReader& reader, const LChunk& chunk, MVProject& project) {
    int32_t lastSerial = 0;
    std::vector<std::unique_ptr<MVProjectItem>> oldItems;
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kOldItems: oldItems = ReadNodes<MVProjectItem>(reader, field, IsMedia); break;
            case kCompositions:
                project.compositions = ReadNodes<MVSourceComposition>(reader, field, IsComposition);
                break;
            // This reference belongs to no node, so null is its key, here and in the lookup below.
            case kActiveComposition: reader.identities.AddReference(nullptr, field.Integer()); break;
            case kLastSerial: lastSerial = ReadSerial(field); break;
        }
    }

    // The old items exist only until this function returns, so image objects must be linked to
    // them before that.
    std::vector<MVModelNode*> roots;
    for (const auto& item : oldItems) roots.push_back(item.get());
    for (const auto& composition : project.compositions) roots.push_back(composition.get());
    reader.identities.FindNodes(roots);
    Linker linker(reader.identities);
    for (const auto& composition : project.compositions) {
        linker.LinkObjects(*composition);
        linker.LinkShownCompositions(*composition);
    }
    MakeSerialsUnique(project, reader.highestSerial);
    const auto* activeComposition = reader.identities.Find<MVSourceComposition>(nullptr);
    project.activeComposition = activeComposition ? activeComposition->Serial() : 0;
    // With a stored 40 and a highest serial of 42, the result is 42. If none was stored,
    // LastObjectSerial takes its place.
    project.lastSerial = std::max(lastSerial ? lastSerial : LastObjectSerial(), reader.highestSerial);
}
