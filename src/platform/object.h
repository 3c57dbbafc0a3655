// What views, windows and menus have in common: counted ownership, weak links, and a bag in which other layers keep
// what belongs to the object. Main thread only.
#pragma once

#include <cstdint>
#include <memory>

#include "corelib/base/counted.h"
#include "corelib/base/notifier.h"

namespace platform {

template <class T>
using Ref = LCountedPtr<T>;

template <class... Args>
using Signal = LNotifier<Args...>;
using Connection = LConnection;

// Made by makeRef alone: only then may the last Ref delete it, so that constructors may hand out their object.
class Object : public LCounted {
public:
    // The bag. A key is any unique address, mostly that of a static variable.
    void setWord(const void* key, int64_t value);
    int64_t word(const void* key) const;                 // 0 when absent
    void setObject(const void* key, Ref<Object> value);  // let go together with this object
    Object* object(const void* key) const;

protected:
    Object();
    ~Object() override;
    void Destroy() const override;
    Object(const Object&) : Object() {}  // neither the bag nor weak links go along
    Object& operator=(const Object&) = delete;

private:
    template <class T>
    friend class Weak;
    template <class T, class... Args>
    friend Ref<T> makeRef(Args&&... args);
    struct Bag;
    std::unique_ptr<Bag> bag_;
    std::shared_ptr<Object*> self_;  // what weak links look through; emptied before the destructors run
    bool built_ = false;
};

template <class T, class... Args>
Ref<T> makeRef(Args&&... args) {
    const Ref<T> made = new T(std::forward<Args>(args)...);
    static_cast<Object&>(*made).built_ = true;
    return made;
}

// A link that doesn't own: null once the object's destruction has begun.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : link_(object ? static_cast<Object*>(object)->self_ : nullptr) {}
    Weak(const Ref<T>& object) : Weak(object.get()) {}

    T* get() const { return link_ ? static_cast<T*>(*link_) : nullptr; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    std::shared_ptr<Object*> link_;
};

}  // namespace platform
