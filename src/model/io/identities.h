// The numbers by which the records of one file refer to each other.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "model/node.h"

// While writing: the serial number of an object tells those of all that belongs to it, so that its record stays the
// same whatever happens to the others. Equal projects make equal files.
class MVIdentityWriter {
public:
    // Of an item, an object, a transform, or the one other property to which a composition refers, before that is
    // written. 0 for null.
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

// While reading: records tell their own numbers and those of others. Once all nodes are in their tree, the ones
// referred to are looked up there; a later record may have replaced them meanwhile, and then they aren't found.
class MVIdentityReader {
public:
    // A transform refers to its parent, a composition object to what it shows, a composition to the object that is
    // being edited and to a property of it, the project to its active composition.
    enum Reference { Node, Property, References };

    void RegisterIdentity(int64_t identity, const MVModelNode& node) { registered_.push_back({&node, identity}); }
    void AddReference(const MVModelNode* from, int64_t identity, Reference reference = Node) {  // null: the project
        references_[from].identities[reference] = identity;
    }

    void Append(MVIdentityReader other) {  // what was read beside it, behind what it has
        registered_.insert(registered_.end(), other.registered_.begin(), other.registered_.end());
        references_.merge(other.references_);
    }

    void FindNodes(const std::vector<MVModelNode*>& roots);  // there and below; of equal numbers the first one holds
    template <class Target>
    Target* Find(const MVModelNode* from, Reference reference = Node) const {  // null also for a node of another kind
        const auto found = references_.find(from);
        if (found == references_.end()) return nullptr;
        const auto node = nodes_.find(found->second.identities[reference]);
        return node == nodes_.end() ? nullptr : dynamic_cast<Target*>(node->second);
    }

private:
    struct Registered {
        const MVModelNode* node;  // may be gone
        int64_t identity;
    };
    struct StoredReferences {
        int64_t identities[References] = {};
    };
    std::vector<Registered> registered_;
    std::unordered_map<const MVModelNode*, StoredReferences> references_;
    std::unordered_map<int64_t, MVModelNode*> nodes_;  // those referred to; null: not found
};
