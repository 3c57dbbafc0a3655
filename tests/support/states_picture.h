// A picture of a window with controls in several states. There is only one pointer and one focus, so each state is
// captured alone and then added to the picture.
#pragma once

#include <string>
#include <vector>

#include "corelib/files/file.h"
#include "platform/image.h"
#include "platform/paint.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

class StatesPicture {
public:
    StatesPicture(platform::Driver& user, double scale) : user_(user), scale_(scale) {
        const platform::Image whole = Grab({});
        const platform::PixelView all = whole.pixels();
        bytes_.assign(all.data, all.data + all.stride * all.height);
        pixels_ = {bytes_.data(), all.width, all.height, all.stride, all.layout};
    }

    // Copies the present look of the view with this tag into the picture. `place` is in the window.
    void Take(int64_t tag, platform::Rect place) {
        platform::Painter painter(pixels_);
        painter.setTransform({.a = scale_, .d = scale_});
        painter.draw(Grab({.tag = tag}), place);
    }

    bool Save(const std::string& path) const {
        std::string png;
        return encodeImage(pixels_, platform::FileKind::Png, -1, 0, png) && WriteWholeFile(path, png);
    }

private:
    platform::Image Grab(const platform::Target& target) {
        const std::string file = ScratchFolder() + "/part.png";
        return user_.grab(target, file) ? platform::Image::load(file) : platform::Image();
    }

    platform::Driver& user_;
    const double scale_;
    std::vector<uint8_t> bytes_;
    platform::PixelView pixels_;
};
