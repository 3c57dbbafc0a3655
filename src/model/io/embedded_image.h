// An image that is stored within the project, as a PNG. It is immutable, so copies share it. Pixels and PNG are
// converted into each other on first use. [any thread]
#pragma once

#include <mutex>
#include <string>

#include "imaging/core/image_buffer.h"

class MVEmbeddedImage {
public:
    explicit MVEmbeddedImage(const LImageBuffer& pixels);
    explicit MVEmbeddedImage(std::string png);

    const LImageBuffer& GetPixels() const;  // empty if the PNG is damaged
    const std::string& GetPng() const;      // empty on failure

private:
    mutable std::once_flag decoded_, encoded_;
    mutable LImageBuffer pixels_;
    mutable std::string png_;
};
