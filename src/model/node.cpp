/*
 * Numbers the nodes of the project tree, and moves, copies and finds them. A parent owns its
 * children through unique pointers, and each child points back to it, so Adopt, TakeChild and
 * CopyChildren must keep both sides in step. Two counters give separate ranges of serial numbers,
 * which lets FindBySerial skip whole branches.
 */
#include "model/node.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr MVSerial kFirstPropertySerial = MVSerial{1} << 32;  // above all numbers of items and objects

std::atomic<int32_t> lastObjectSerial = 0;
std::atomic<MVSerial> nextPropertySerial = kFirstPropertySerial;

MVSerial NextSerial(MVNodeType type) {
    // Counts up before use for items and objects, so after SetLastObjectSerial(41) the next one
    // gets 42. Properties start at 2^32 itself.
    return IsItem(type) || IsObject(type) ? MVSerial{++lastObjectSerial} : nextPropertySerial++;
}

}  // namespace

int32_t LastObjectSerial() { return lastObjectSerial; }

void SetLastObjectSerial(int32_t serial) { lastObjectSerial = serial; }

MVModelNode::MVModelNode(MVNodeType type, MVPropertyId id) : type_(type), id_(id), serial_(NextSerial(type)) {}

// `type_` is declared before `serial_` and so is ready for NextSerial. The parent stays null until
// someone adopts the copy.
MVModelNode::MVModelNode(const MVModelNode& other, MVCopy copy)
    : type_(other.type_), id_(other.id_), serial_(copy == MVCopy::Exact ? other.serial_ : NextSerial(type_)) {
    CopyChildren(other, copy);
}

MVModelNode::~MVModelNode() = default;

size_t MVModelNode::IndexOfChild(const MVModelNode& child) const {
    const auto found = std::ranges::find(children_, &child, &std::unique_ptr<MVModelNode>::get);
    return static_cast<size_t>(found - children_.begin());
}

void MVModelNode::Adopt(size_t index, std::unique_ptr<MVModelNode> child) {
    child->parent_ = this;
    // `index` may equal the number of children, which appends.
    children_.insert(children_.begin() + static_cast<ptrdiff_t>(index), std::move(child));
}

std::unique_ptr<MVModelNode> MVModelNode::TakeChild(const MVModelNode& child) {
    const size_t index = IndexOfChild(child);
    if (index == children_.size()) return nullptr;
    std::unique_ptr<MVModelNode> taken = std::move(children_[index]);
    children_.erase(children_.begin() + static_cast<ptrdiff_t>(index));
    taken->parent_ = nullptr;
    return taken;
}

void MVModelNode::CopyChildren(const MVModelNode& from, MVCopy copy) {
    Children copies;
    copies.reserve(from.children_.size());
    for (const auto& child : from.children_) {
        copies.push_back(child->Clone(copy));
        copies.back()->parent_ = this;
    }
    // Its own children are destroyed only now, so `from` may even be a node below this one.
    children_ = std::move(copies);
}

MVModelNode* MVModelNode::FindById(MVPropertyId id) {
    if (id_ == id) return this;
    for (const auto& child : children_) {
        if (child->id_ == id) return child.get();
        // A child that isn't a group is compared by its id, but not entered.
        if (!IsGroup(child->type_)) continue;
        if (MVModelNode* found = child->FindById(id)) return found;
    }
    return nullptr;
}

MVModelNode* MVModelNode::FindBySerial(MVSerial serial) {
    if (serial_ == serial) return this;
    if (IsObject(type_) && serial < kFirstPropertySerial) return nullptr;  // below objects there are only properties
    for (const auto& child : children_) {
        if (MVModelNode* found = child->FindBySerial(serial)) return found;
    }
    return nullptr;
}
