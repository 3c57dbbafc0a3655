#include "platform/object.h"

#include <map>

namespace platform {

struct Object::Bag {
    std::map<const void*, int64_t> words;
    std::map<const void*, Ref<Object>> objects;
};

Object::Object() : self_(std::make_shared<Object*>(this)) {}
Object::~Object() = default;

void Object::Destroy() const {
    if (!built_) return;
    *self_ = nullptr;
    Retain();  // destructors may create Refs to the object again, whose release mustn't delete it a second time
    LCounted::Destroy();
}

void Object::setWord(const void* key, int64_t value) {
    if (!bag_) bag_ = std::make_unique<Bag>();
    bag_->words[key] = value;
}

int64_t Object::word(const void* key) const {
    if (!bag_) return 0;
    const auto found = bag_->words.find(key);
    return found == bag_->words.end() ? 0 : found->second;
}

void Object::setObject(const void* key, Ref<Object> value) {
    if (!bag_) bag_ = std::make_unique<Bag>();
    std::swap(bag_->objects[key], value);  // the old value is released last, since its destructor may use the bag
}

Object* Object::object(const void* key) const {
    if (!bag_) return nullptr;
    const auto found = bag_->objects.find(key);
    return found == bag_->objects.end() ? nullptr : found->second.get();
}

}  // namespace platform
