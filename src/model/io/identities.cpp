/*
 * Builds identities with the serial number of an item or object in the upper 32 bits and a small
 * number for the part below. On reading, FindNodes matches the registered identities with the
 * nodes that are really in the trees.
 */
#include "model/io/identities.h"

namespace {

template <class Action>
void ForEachNode(MVModelNode& root, Action action) {
    action(root);
    for (const auto& child : root.GetChildren()) ForEachNode(*child, action);
}

}  // namespace

int64_t MVIdentityWriter::IdentityOf(const MVModelNode* node) {
    if (!node) return 0;
    // Serial 5 gives 21474836480, and the transform of that object 21474836481.
    if (IsItem(node->Type()) || IsObject(node->Type())) return node->Serial() << 32;
    if (node->Type() == MVNodeType::Transform) return IdentityOf(node->Parent()) + Transform;
    // IdentityOfRecord recognises the property by this pointer later. Only one is remembered.
    referred_ = node;
    while (node && !IsObject(node->Type())) node = node->Parent();
    return IdentityOf(node) + Referred;
}

void MVIdentityReader::FindNodes(const std::vector<MVModelNode*>& roots) {
    for (const auto& [from, references] : references_) {
        for (const int64_t identity : references.identities) {
            if (identity) nodes_[identity] = nullptr;
        }
    }
    std::unordered_map<const MVModelNode*, int64_t> wanted;
    // These pointers may dangle, so they serve as keys for comparison and aren't followed.
    for (const auto& [node, identity] : registered_) {
        if (nodes_.contains(identity)) wanted[node] = identity;
    }
    for (MVModelNode* root : roots) {
        ForEachNode(*root, [&](MVModelNode& node) {
            const auto found = wanted.find(&node);
            if (found == wanted.end()) return;
            if (MVModelNode*& first = nodes_[found->second]; !first) first = &node;
        });
    }
}
