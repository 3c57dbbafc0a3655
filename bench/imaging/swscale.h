// FFmpeg's video scaler as a yardstick.
#pragma once

#ifdef HAVE_SWSCALE

#include <memory>

extern "C" {
#include <libswscale/swscale.h>
}

#include "imaging/core/image_buffer.h"

// Indexed by the value of LPixelType, so the entries must follow the order of the enum.
// AV_PIX_FMT_NONE marks types to leave out. A new type without an entry would become 0, which is
// AV_PIX_FMT_YUV420P and not AV_PIX_FMT_NONE.
inline AVPixelFormat SwscaleFormat(LPixelType type) {
    constexpr AVPixelFormat formats[kPixelTypes] = {
        AV_PIX_FMT_BGRA, AV_PIX_FMT_BGR24, AV_PIX_FMT_RGB565LE, AV_PIX_FMT_NONE,    AV_PIX_FMT_RGB555LE,
        AV_PIX_FMT_RGBA, AV_PIX_FMT_RGB24, AV_PIX_FMT_YUYV422,  AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUVJ420P,
        AV_PIX_FMT_NV12, AV_PIX_FMT_NONE,  AV_PIX_FMT_GRAY8,
    };
    return formats[type];
}

// Can be handed to Compare as the yardstick. It keeps references, so both images must outlive it,
// and their sizes and types must stay as they were when the context was made.
class SwscaleYardstick {
public:
    // Sets the bicubic weights that we use. By default the scaler sharpens a little more.
    SwscaleYardstick(const LImageBuffer& from, LImageBuffer& to, int flags)
        : from_(from),
          to_(to),
          context_(sws_getContext(from.GetWidth(), from.GetHeight(), SwscaleFormat(from.GetType()), to.GetWidth(),
                                  to.GetHeight(), SwscaleFormat(to.GetType()), flags, nullptr, nullptr, kCatmullRom),
                   sws_freeContext) {}

    void operator()() {
        // swscale takes four planes. Those that a format doesn't have stay null with a stride of
        // 0.
        const uint8_t* sources[4] = {};
        uint8_t* targets[4] = {};
        int sourceStrides[4] = {}, targetStrides[4] = {};
        for (int plane = 0; plane < from_.GetFormat().PlaneCount(); ++plane) {
            sources[plane] = from_.Row(0, plane);
            sourceStrides[plane] = static_cast<int>(from_.GetStride(plane));
        }
        for (int plane = 0; plane < to_.GetFormat().PlaneCount(); ++plane) {
            targets[plane] = to_.Row(0, plane);
            targetStrides[plane] = static_cast<int>(to_.GetStride(plane));
        }
        // Passes the whole image as a single slice, from row 0 to the full height.
        sws_scale(context_.get(), sources, sourceStrides, 0, from_.GetHeight(), targets, targetStrides);
    }

private:
    // The first number is the curve's value at distance 1, the second sets its slope there. These
    // are the weights of Bicubic in the scaling benchmark.
    static constexpr double kCatmullRom[2] = {0, 0.5};

    const LImageBuffer& from_;
    LImageBuffer& to_;
    std::unique_ptr<SwsContext, void (*)(SwsContext*)> context_;
};

#endif
