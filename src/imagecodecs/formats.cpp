/*
 * Provides the steps that readers and writers of single formats have in common. A reader first
 * gets its image from CreateDecodedImage, then passes a callback to ReadRows, which chooses the
 * target row for each call. WriteRows does the reverse with rows taken from the image. Both use
 * Progress after each row to report and to notice a cancelled task.
 */
#include "imagecodecs/formats.h"

#include <limits>
#include <vector>

#include "corelib/os/memory.h"
#include "imaging/core/pixel_iterator.h"

namespace {

class Progress {
public:
    Progress(LTaskContext& task, int rows) : task_(task), rows_(rows) {}

    // Asks at most a hundred times for an image, since a window may handle events each time.
    bool IsStoppedAfterRow() {
        if (++done_ < next_) return false;
        // Rounds the step up: with 250 rows it is 3, so the task is asked after rows 1, 4, 7 and
        // so on, 84 times in all.
        next_ = done_ + (rows_ + 99) / 100;
        task_.SetProgress(static_cast<double>(done_) / rows_);
        return task_.ShouldStop();
    }

private:
    LTaskContext& task_;
    const int rows_;
    int done_ = 0, next_ = 1;
};

}  // namespace

bool CreateDecodedImage(LImageBuffer& image, uint64_t width, uint64_t height, uint64_t bytesLeft,
                        uint64_t pixelsPerByte) {
    constexpr uint64_t most = std::numeric_limits<int>::max();
    // The order matters: once both sides fit into an int, their product times 4 fits into 64 bits.
    // Size and memory are checked before anything is allocated.
    return width <= most && height <= most && width * height / pixelsPerByte <= bytesLeft &&
           HasMemoryFor(width * height * 4) &&
           image.Create(PixelBGRA32, static_cast<int>(width), static_cast<int>(height));
}

// Treats the image as one block that starts at its first row, so it needs 32 bits in a pixel and
// no gaps between rows.
std::span<uint32_t> DecodedPixels(LImageBuffer& image) {
    return {image.Row<uint32_t>(0), static_cast<size_t>(image.GetWidth()) * static_cast<size_t>(image.GetHeight())};
}

void MakeOpaqueUnlessAlpha(LImageBuffer& image) {
    // Collects the bits of all pixels. The highest byte stays 0 only if no pixel has any alpha.
    uint32_t all = 0;
    for (const uint32_t color : DecodedPixels(image)) all |= color;
    if (all >> 24 != 0) return;
    for (uint32_t& color : DecodedPixels(image)) color |= 0xFF000000;
}

LResult ReadRows(LTaskContext& task, LImageBuffer& image, const std::function<bool(uint32_t* row)>& read,
                 bool upwards) {
    Progress progress(task, image.GetHeight());
    const int last = image.GetHeight() - 1;
    for (int y = 0; y <= last; ++y) {
        // Calls follow the order of the file. With `upwards`, the first one fills the last row of
        // the image.
        if (!read(image.Row<uint32_t>(upwards ? last - y : y))) return LResult::Failed;
        if (progress.IsStoppedAfterRow()) return LResult::Cancelled;
    }
    return LResult::Done;
}

LResult WriteRows(LTaskContext& task, const LImageBuffer& image, const std::function<void(const uint32_t* row)>& write,
                  bool upwards) {
    Progress progress(task, image.GetHeight());
    LPixelIterator pixels(image, upwards ? LOrientation::RightUp : LOrientation::RightDown);
    std::vector<uint32_t> row(static_cast<size_t>(image.GetWidth()));
    while (pixels.ReadRun(row.data(), image.GetWidth()) > 0) {
        write(row.data());
        if (progress.IsStoppedAfterRow()) return LResult::Cancelled;
    }
    return LResult::Done;
}

void BitsToRow(const uint8_t* bits, uint32_t* row, int width, uint32_t clear, uint32_t set) {
    // The shift binds tighter than the mask: pixel 10 is tested with 0x20 in byte 1.
    for (int x = 0; x < width; ++x) row[x] = bits[x / 8] & 0x80 >> x % 8 ? set : clear;
}

void AppendBits(std::string& to, int width, const std::function<bool(int x)>& isSet) {
    for (int x = 0; x < width; ++x) {
        // Each call starts a new byte, so rows don't share one. Ten pixels add two bytes, and the
        // last six bits stay 0.
        if (x % 8 == 0) to += '\0';
        if (isSet(x)) to.back() = static_cast<char>(to.back() | 0x80 >> x % 8);
    }
}

bool IndicesToRow(const uint8_t* indices, uint32_t* row, int width, std::span<const uint32_t> palette) {
    for (int x = 0; x < width; ++x) {
        // Stops at the first bad index, with the pixels before it already written.
        if (indices[x] >= palette.size()) return false;
        row[x] = palette[indices[x]];
    }
    return true;
}
