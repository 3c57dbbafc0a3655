// Identities: the numbers by which records of a file refer to each other.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "model/node.h"

// Gives out the identities while a project is written. Those within an object follow from its serial number, so its
// record doesn't depend on other objects, and equal projects give equal files.
class MVIdentityWriter {
public:
    // `node` is an item, an object, a transform, or the one other property to which a composition refers. Ask for that
    // before it is written. 0 for null.
    int64_t IdentityOf(const MVModelNode* node);

    void BeginObject(const MVModelNode& object) { last_ = IdentityOf(&object) + Others; }
    int64_t IdentityOfRecord(const MVModelNode& parameter) {
        return &parameter == referred_ ? IdentityOf(referred_) : ++last_;
    }

private:
    enum : int64_t { Transform = 1, Referred, Others };  // added to the number of the object

    const MVModelNode* referred_ = nullptr;
    int64_t last_ = 0;
};

// For reading. Records register their own identity and references to others. The references are resolved after all
// nodes are in the tree, since later records may replace nodes.
class MVIdentityReader {
public:
    // References: from a transform to its parent, from a composition object to its composition, from a composition to
    // the edited object and property, from the project to the active composition.
    enum Reference { Node, Property, References };

    void RegisterIdentity(int64_t identity, const MVModelNode& node) { registered_.push_back({&node, identity}); }
    void AddReference(const MVModelNode* from, int64_t identity, Reference reference = Node) {  // null: the project
        references_[from].identities[reference] = identity;
    }

    void Append(MVIdentityReader other) {  // adds the identities of another reader
        registered_.insert(registered_.end(), other.registered_.begin(), other.registered_.end());
        references_.merge(other.references_);
    }

    // Searches the trees; of equal identities the first one counts.
    void FindNodes(const std::vector<MVModelNode*>& roots);
    // Null if it is missing or of another type.
    template <class Target>
    Target* Find(const MVModelNode* from, Reference reference = Node) const {
        const auto found = references_.find(from);
        if (found == references_.end()) return nullptr;
        const auto node = nodes_.find(found->second.identities[reference]);
        return node == nodes_.end() ? nullptr : dynamic_cast<Target*>(node->second);
    }

private:
    struct Registered {
        const MVModelNode* node;  // may have been destroyed
        int64_t identity;
    };
    struct StoredReferences {
        int64_t identities[References] = {};
    };
    std::vector<Registered> registered_;
    std::unordered_map<const MVModelNode*, StoredReferences> references_;
    std::unordered_map<int64_t, MVModelNode*> nodes_;  // the nodes that are referred to; null: not found
};
