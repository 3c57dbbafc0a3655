// A picture that is stored within the project, as a PNG. It never changes, so copies share it; what it is made from,
// pixels or a PNG, is turned into the other when somebody first asks for it. [any thread]
#pragma once

#include <mutex>
#include <string>

#include "imaging/core/image_buffer.h"

class MVEmbeddedImage {
public:
    explicit MVEmbeddedImage(const LImageBuffer& pixels);
    explicit MVEmbeddedImage(std::string png);

    const LImageBuffer& GetPixels() const;  // none when the PNG is damaged
    const std::string& GetPng() const;      // empty when it can't be made

private:
    mutable std::once_flag decoded_, encoded_;
    mutable LImageBuffer pixels_;
    mutable std::string png_;
};
