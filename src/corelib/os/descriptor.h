// Owns a file descriptor.
#pragma once

#include <utility>

#include <unistd.h>

class LDescriptor {
public:
    LDescriptor() = default;
    explicit LDescriptor(int descriptor) : descriptor_(descriptor) {}
    LDescriptor(LDescriptor&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    LDescriptor& operator=(LDescriptor&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        other.Close();
        return *this;
    }
    ~LDescriptor() { Close(); }

    void Close() {
        if (descriptor_ >= 0) close(descriptor_);
        descriptor_ = -1;
    }

    int Get() const { return descriptor_; }
    explicit operator bool() const { return descriptor_ >= 0; }

private:
    int descriptor_ = -1;
};
