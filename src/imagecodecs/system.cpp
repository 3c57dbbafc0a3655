// Formats that the platform reads and writes.
#include <cmath>

#include "corelib/threads/main_thread.h"
#include "corelib/threads/thread.h"
#include "imagecodecs/formats.h"
#include "imaging/core/pixel_view.h"
#include "imaging/ops/argb.h"
#include "platform/smaller_image.h"
#include "platform/strong_colours.h"

namespace {

// Connects the platform's decoder to a task and an image. It holds only references, so both must
// outlive the decoding. The decoder writes straight into the memory that allocate() hands out,
// without a copy in between.
class Target : public platform::DecodeTarget {
public:
    Target(LTaskContext& task, LImageBuffer& image) : task_(task), image_(image) {}
    bool stop() override { return task_.ShouldStop(); }
    platform::PixelView allocate(int width, int height) override {
        image_.Create(PixelBGRA32, width, height);
        return ViewPixels(image_);
    }
    void info(int, double x, double y) override {
        // Resolutions are stored as whole numbers, so 71.9 becomes 72.
        image_.SetResolution(static_cast<uint32_t>(std::lround(x)), static_cast<uint32_t>(std::lround(y)));
    }

private:
    LTaskContext& task_;
    LImageBuffer& image_;
};

// Developing a photo takes seconds. The main thread leaves it to another one, so that windows stay responsive.
LResult DecodeImageOnCodecThread(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LResult result = LResult::Failed;
    LThread thread;
    // The lambda refers to `result`, `file` and `image` of the caller, so this function must not
    // return before the thread has finished. It calls DecodeImageData directly, and the thread's
    // own task lets Target::stop() end the work.
    const auto decode = [&](LTaskContext& own) { result = DecodeImageData(own, file, image); };
    if (!thread.StartThread(decode, GetThreadPriority())) return result;
    if (task.WaitSignal(thread.Finished()) == LWait::Stopped) {
        // Asking the thread to stop does not end it at once, which is why the loop below keeps
        // waiting, in short steps.
        thread.SignalStop();
        task.SetStatusLine("Ожидание остановки процесса");
        while (!thread.Finished().Wait(10)) task.ShouldStop();  // handles events
        // Replaces whatever the thread reported, even if it finished decoding in the meantime.
        result = LResult::Cancelled;
    }
    return result;
}

LResult EncodeWithSystem(const LImageBuffer& image, platform::FileKind kind, int quality, std::string& file) {
    // Has to live until the encoder is done, since `pixels` may point into it.
    LImageBuffer converted;
    platform::PixelView pixels = ViewPixels(image);
    // A view without data means that the pixels cannot be passed on as they are. They are then
    // converted to a packed type, with alpha only if the image has it.
    if (!pixels.data && ConvertToPacked(image, HasAlpha(image.GetType()) ? PixelBGRA32 : PixelBGR24, converted))
        pixels = ViewPixels(converted);
    const double dots = image.GetFormat().GetResolutionX();
    return platform::encodeImage(pixels, kind, quality, dots, file) ? LResult::Done : LResult::Failed;
}

}  // namespace

void ApplyColorProfile(LImageBuffer& image, std::string_view profile) {
    if (!profile.empty()) platform::convertStrongColours(ViewPixels(image), profile);
}

LResult DecodeImageData(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    Target target(task, image);
    return platform::decodeImage(file, target);
}

LResult DecodeSmallerImageData(LTaskContext& task, std::string_view file, LImageBuffer& image, LSize shown,
                               LSize& whole) {
    Target target(task, image);
    return platform::decodeSmallerImage(file, target, shown, whole);
}

LResult DecodeRawImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    // Other threads decode in place, as only the main one has windows to keep responsive.
    return IsMainThread() ? DecodeImageOnCodecThread(task, file, image) : DecodeImageData(task, file, image);
}

// The encoders here do not use the task: once started, they run to the end without checking for a
// stop.
LResult EncodeJpeg(LTaskContext&, const LImageBuffer& image, const LImageSaveSettings& settings, std::string& file) {
    return EncodeWithSystem(image, platform::FileKind::Jpeg, settings.jpegQuality, file);
}

LResult EncodeJpeg2000(LTaskContext&, const LImageBuffer& image, const LImageSaveSettings& settings,
                       std::string& file) {
    // Lossless files are requested as quality 100, and the quality setting counts only for lossy
    // ones.
    const int quality = settings.jpeg2000Lossy ? settings.jpeg2000Quality : 100;
    return EncodeWithSystem(image, platform::FileKind::Jpeg2000, quality, file);
}

LResult EncodePng(LTaskContext&, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    return EncodeWithSystem(image, platform::FileKind::Png, -1, file);
}

LResult EncodeTiff(LTaskContext&, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    return EncodeWithSystem(image, platform::FileKind::Tiff, -1, file);
}
