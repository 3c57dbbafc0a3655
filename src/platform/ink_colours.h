// Files that are made for printing contain amounts of ink, and a profile that tells what these inks look like. Without
// it, prints would have the colours of neon signs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>

namespace platform {

class InkColours {
public:
    explicit InkColours(std::string_view profile);  // the ICC profile of the file
    // False if the profile is missing or damaged, or doesn't describe cyan, magenta, yellow and black ink.
    explicit operator bool() const { return transform_ != nullptr; }

    // `paper` has four bytes for each pixel, which tell what each ink leaves of the white paper: from 0 for all ink to
    // 255 for none. `pixels` are Bgra; their alpha doesn't change.
    void show(const uint8_t* paper, uint8_t* pixels, size_t count) const;
    // The same for files that store each ink separately. The red, green and blue of `pixels` are what cyan, magenta and
    // yellow leave. `black` has a byte for each pixel, at a distance of `step` bytes.
    void addBlack(const uint8_t* black, size_t step, uint8_t* pixels, size_t count) const;

private:
    struct Free {
        void operator()(void* transform) const;
    };
    std::unique_ptr<void, Free> transform_;
};

}  // namespace platform
