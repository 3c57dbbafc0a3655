/*
 * Walks the tree from parent to children, so that an earlier node keeps its number.
 */
#include "model/identities.h"

void MVIdentityReader::FindNodesBelow(MVModelNode& root) {
    if (const auto found = identities_.find(&root); found != identities_.end())
        nodes_.try_emplace(found->second, &root);
    for (const auto& child : root.GetChildren()) FindNodesBelow(*child);
}
