// Reference counting for objects with several owners, also on several threads. The object is deleted together with its
// last LCountedPtr. For a single owner use std::unique_ptr.
#pragma once

#include <atomic>
#include <concepts>
#include <cstddef>
#include <utility>

class LCounted {
public:
    // The count belongs to the object and not to its contents: a copy starts without owners, and
    // an assignment leaves the count alone.
    LCounted(const LCounted&) : LCounted() {}
    LCounted& operator=(const LCounted&) { return *this; }

    void Retain() const { count_.fetch_add(1, std::memory_order_relaxed); }
    void Release() const {
        // fetch_sub returns the count before the subtraction, so 1 means that this was the last
        // owner. The memory order makes what other threads wrote to the object visible before it
        // is deleted.
        if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) Destroy();
    }

protected:
    LCounted() = default;
    virtual ~LCounted() = default;
    virtual void Destroy() const { delete this; }  // called when the last owner releases the object

private:
    // Starts at 0, since the first LCountedPtr adds itself.
    mutable std::atomic<int> count_ = 0;
};

template <class T>
class LCountedPtr {
public:
    LCountedPtr(std::nullptr_t = nullptr) {}
    // The count is inside the object, so a plain pointer such as `this` may be wrapped again while
    // other owners exist.
    explicit(false) LCountedPtr(T* object) : object_(object) {
        if (object_) object_->Retain();
    }
    LCountedPtr(const LCountedPtr& other) : LCountedPtr(other.object_) {}
    LCountedPtr(LCountedPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class Derived>
    requires std::convertible_to<Derived*, T*> LCountedPtr(const LCountedPtr<Derived>& other)
        : LCountedPtr(other.get()) {}
    ~LCountedPtr() {
        if (object_) object_->Release();
    }

    // The parameter is already a copy or a moved pointer. After the swap it releases the old
    // object, which makes self-assignment harmless too.
    LCountedPtr& operator=(LCountedPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    bool operator==(const LCountedPtr& other) const { return object_ == other.object_; }
    bool operator==(const T* other) const { return object_ == other; }

private:
    T* object_ = nullptr;
};

template <class T, class... Args>
LCountedPtr<T> MakeCounted(Args&&... args) {
    return LCountedPtr<T>(new T(std::forward<Args>(args)...));
}
