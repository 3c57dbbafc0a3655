#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBRAW

#include <cerrno>
#include <csignal>
#include <memory>

#include <libraw/libraw.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

namespace {

// LibRaw takes a pointer to data that can be changed, but it doesn't change the file.
int open(LibRaw& raw, FileBytes file) {
    raw.set_dataerror_handler(nullptr, nullptr);  // the usual handler prints errors
    return raw.open_buffer(const_cast<uint8_t*>(file.data()), file.size());
}

int shouldStop(void* target, LibRaw_progress, int, int) { return static_cast<DecodeTarget*>(target)->stop(); }

struct Free {
    void operator()(libraw_processed_image_t* image) const { LibRaw::dcraw_clear_mem(image); }
};

constexpr unsigned kLongestHeader = 10;  // in seconds

}  // namespace

// On some damaged files, LibRaw crashes while it reads the header. So a copy of this process, which may crash, reads
// the header first. It takes some milliseconds.
bool isCameraRaw(FileBytes file) {
    const pid_t copy = fork();
    if (copy == 0) {
        for (const int number : {SIGSEGV, SIGBUS, SIGFPE, SIGABRT, SIGALRM}) signal(number, SIG_DFL);
        prctl(PR_SET_DUMPABLE, 0);  // a crash here is nobody's concern
        alarm(kLongestHeader);
        const auto raw = std::make_unique<LibRaw>();  // too large for the stack of a worker thread
        _exit(open(*raw, file) == LIBRAW_SUCCESS ? 0 : 1);
    }
    int status = 0;
    while (copy > 0 && waitpid(copy, &status, 0) < 0 && errno == EINTR) {
    }
    return copy > 0 && status == 0;
}

LResult decodeRaw(FileBytes file, DecodeTarget* stop, Decoded& to) {
    if (!isCameraRaw(file)) return LResult::Failed;
    const auto raw = std::make_unique<LibRaw>();
    raw->imgdata.params.use_camera_wb = 1;
    raw->imgdata.params.output_bps = 8;
    if (stop) raw->set_progress_handler(shouldStop, stop);
    int result = open(*raw, file);
    const uint64_t pixels = uint64_t{raw->imgdata.sizes.raw_width} * raw->imgdata.sizes.raw_height;
    if (result == LIBRAW_SUCCESS && !hasMemoryForImage(pixels, 20)) return LResult::NoMemory;
    if (result == LIBRAW_SUCCESS) result = raw->unpack();
    if (result == LIBRAW_SUCCESS) result = raw->dcraw_process();
    std::unique_ptr<libraw_processed_image_t, Free> image;
    if (result == LIBRAW_SUCCESS) image.reset(raw->dcraw_make_mem_image(&result));
    if (result == LIBRAW_CANCELLED_BY_CALLBACK) return LResult::Cancelled;
    if (result == LIBRAW_UNSUFFICIENT_MEMORY) return LResult::NoMemory;
    if (!image || image->type != LIBRAW_IMAGE_BITMAP || image->bits != 8) return LResult::Failed;

    const auto format = image->colors == 1 ? QImage::Format_Grayscale8 : QImage::Format_RGB888;
    if (image->colors != 1 && image->colors != 3) return LResult::Failed;
    to.image = QImage(image->data, image->width, image->height, image->width * image->colors, format).copy();
    to.bits = 24;
    return to.image.isNull() ? LResult::NoMemory : LResult::Done;
}

}  // namespace platform

#else

namespace platform {

bool isCameraRaw(FileBytes) { return false; }
LResult decodeRaw(FileBytes, DecodeTarget*, Decoded&) { return LResult::Failed; }

}  // namespace platform

#endif
