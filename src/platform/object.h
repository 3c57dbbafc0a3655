// The base class of views, windows and menus: with a reference count, weak links, and a bag in which other parts of the
// program store their data about the object. Main thread only.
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

// Create objects only with makeRef. Until it has finished, releasing a Ref doesn't delete the object, so constructors
// can pass Refs to their own object.
class Object : public LCounted {
public:
    // The bag. A key is any unique address, usually that of a static variable.
    void setWord(const void* key, int64_t value);
    int64_t word(const void* key) const;                 // 0 if it is missing
    void setObject(const void* key, Ref<Object> value);  // released together with this object
    Object* object(const void* key) const;

protected:
    Object();
    ~Object() override;
    void Destroy() const override;
    Object(const Object&) : Object() {}  // a copy gets neither the bag nor the weak links
    Object& operator=(const Object&) = delete;

private:
    template <class T>
    friend class Weak;
    template <class T, class... Args>
    friend Ref<T> makeRef(Args&&... args);
    struct Bag;
    std::unique_ptr<Bag> bag_;
    std::shared_ptr<Object*> self_;  // weak links point to this pointer, which becomes null before the destructors run
    bool built_ = false;
};

template <class T, class... Args>
Ref<T> makeRef(Args&&... args) {
    const Ref<T> made = new T(std::forward<Args>(args)...);
    static_cast<Object&>(*made).built_ = true;
    return made;
}

// A link that doesn't keep the object alive. It becomes null before the object is destroyed.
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
