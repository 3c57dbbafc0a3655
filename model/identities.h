// The numbers by which the records of one file refer to each other.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "model/node.h"

// While writing: a node gets the next number when somebody first asks for it, so that equal projects make equal files.
class MVIdentityWriter {
public:
    int64_t IdentityOf(const MVModelNode* node) {  // 0 for null
        return node ? numbers_.try_emplace(node, static_cast<int64_t>(numbers_.size()) + 1).first->second : 0;
    }
    int64_t FindIdentity(const MVModelNode* node) const {  // 0 also for one that has no number yet
        const auto found = numbers_.find(node);
        return found == numbers_.end() ? 0 : found->second;
    }

private:
    std::unordered_map<const MVModelNode*, int64_t> numbers_;
};

// What a node refers to, as it stands in its record: a transform to its parent, a composition object to what it shows,
// a composition to what is being edited.
struct MVStoredReferences {
    int64_t node = 0, property = 0;
};

// While reading: nodes are registered as their numbers come along, and looked up once all of them are in their tree. A
// later record may have replaced some of them meanwhile: these aren't found.
class MVIdentityReader {
public:
    void RegisterIdentity(int64_t identity, const MVModelNode& node) {
        if (identity) identities_[&node] = identity;
    }

    void FindNodesBelow(MVModelNode& root);  // of equal numbers the first one holds
    template <class Node>
    Node* Find(int64_t identity) const {  // null also for a node of another kind
        const auto found = nodes_.find(identity);
        return found == nodes_.end() ? nullptr : dynamic_cast<Node*>(found->second);
    }

private:
    std::unordered_map<const MVModelNode*, int64_t> identities_;  // some of these nodes may be gone
    std::unordered_map<int64_t, MVModelNode*> nodes_;
};
