// The tree of a project: items hold objects, objects hold their properties, and some properties are groups of others.
// A node owns its children and knows its parent.
//
// Undo, reloading and deletion destroy nodes. Panes, caches and drags that last longer than a pass of the event loop
// must keep a node's serial number and look it up again.
#pragma once

#include <cassert>
#include <memory>
#include <utility>
#include <vector>

#include "model/ids.h"

// Serial numbers of items and objects are saved with the project and fit into 32 bits. All others are valid for this
// run only.
using MVSerial = int64_t;

enum class MVCopy {
    New,    // an independent copy for the user, with new serial numbers
    Exact,  // an identical copy for rendering and the like, with the same serial numbers
};

class MVModelNode {
public:
    using Children = std::vector<std::unique_ptr<MVModelNode>>;

    virtual ~MVModelNode();
    MVModelNode(const MVModelNode&) = delete;
    MVModelNode& operator=(const MVModelNode&) = delete;

    MVNodeType Type() const { return type_; }
    MVPropertyId Id() const { return id_; }
    void SetId(MVPropertyId id) { id_ = id; }
    MVSerial Serial() const { return serial_; }
    void SetSerial(MVSerial serial) { serial_ = serial; }

    // Copies the node with everything below it. The copy has no parent. CloneNode keeps the static type.
    virtual std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const = 0;

    MVModelNode* Parent() const { return parent_; }
    const Children& GetChildren() const { return children_; }
    size_t IndexOfChild(const MVModelNode& child) const;  // the number of children if it isn't one

    template <class Node>
    Node& AppendChild(std::unique_ptr<Node> child) {
        return InsertChild(children_.size(), std::move(child));
    }
    template <class Node>
    Node& InsertChild(size_t index, std::unique_ptr<Node> child) {
        Node& node = *child;
        Adopt(index, std::move(child));
        return node;
    }
    std::unique_ptr<MVModelNode> TakeChild(const MVModelNode& child);  // null if it isn't a child
    void RemoveChildren() { children_.clear(); }
    void CopyChildren(const MVModelNode& from, MVCopy copy);  // in place of its own

    // False for a property without effect in the current state; its keys are ignored.
    virtual bool UsesProperty(MVPropertyId) const { return true; }

    // The first node with that id, starting with this one. Groups are searched in depth, other children aren't.
    MVModelNode* FindById(MVPropertyId id);
    const MVModelNode* FindById(MVPropertyId id) const { return const_cast<MVModelNode*>(this)->FindById(id); }

    MVModelNode* FindBySerial(MVSerial serial);  // this node or any below it
    const MVModelNode* FindBySerial(MVSerial serial) const {
        return const_cast<MVModelNode*>(this)->FindBySerial(serial);
    }

protected:
    explicit MVModelNode(MVNodeType type, MVPropertyId id = MVPropertyId::None);
    MVModelNode(const MVModelNode& other, MVCopy copy);  // with its children

    // A property that the constructor has created. Its place among them is known: a search would wait
    // for the memory of every property on its way.
    template <class Property>
    Property& GetProperty(MVPropertyId id, size_t place) {
        return const_cast<Property&>(std::as_const(*this).template GetProperty<Property>(id, place));
    }
    template <class Property>
    const Property& GetProperty([[maybe_unused]] MVPropertyId id, size_t place) const {
        assert(children_[place]->id_ == id);
        return static_cast<const Property&>(*children_[place]);
    }

private:
    void Adopt(size_t index, std::unique_ptr<MVModelNode> child);

    MVNodeType type_;
    MVPropertyId id_;
    MVSerial serial_;
    MVModelNode* parent_ = nullptr;
    Children children_;
};

// Casts a node to its type. Null if it has another type, or if the node is null.
//
//   if (auto* shape = As<MVObjectShape>(object)) shape->GetVertexPath() ...
template <class Node>
Node* As(MVModelNode* node) {
    return dynamic_cast<Node*>(node);
}
template <class Node>
const Node* As(const MVModelNode* node) {
    return dynamic_cast<const Node*>(node);
}

template <class Node>
std::unique_ptr<Node> CloneNode(const Node& node, MVCopy copy = MVCopy::New) {
    return std::unique_ptr<Node>(static_cast<Node*>(node.Clone(copy).release()));
}

// The highest serial number given to an item or object so far. It is saved and loaded with the project.
int32_t LastObjectSerial();
void SetLastObjectSerial(int32_t serial);
