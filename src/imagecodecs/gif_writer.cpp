/*
 * Turns images into the frames of a GIF and joins them into a file. EncodeFrame reduces an image
 * to indices, compresses them and produces the complete bytes of a frame. AddFrame appends these
 * behind the header, or keeps them back while the size of the whole image is unknown, in which
 * case Finish writes everything. SetDuration, SetAfterFrame and AddFrame work on encoded bytes at
 * fixed offsets, so they depend on the layout that EncodeFrame produces.
 */
#include "imagecodecs/gif_writer.h"

#include <algorithm>
#include <bit>

#include "corelib/files/bytes.h"
#include "corelib/files/lzw.h"
#include "imagecodecs/formats.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kLongestSide = 65535, kStillMilliseconds = 100;
// Offsets count from the start of a frame and match AppendControl: 3 bytes of introduction, 1 of
// flags, 2 of duration, 1 for the transparent index and a closing 0 make 8.
constexpr size_t kBlockBytes = 255, kControlBytes = 8, kFlagsAt = 3, kDurationAt = 4;
constexpr uint32_t kHasColors = 0x80;

// Bits for the largest index: 5 colours need 3 bits, 256 need 8, and a single colour still gets 1.
// The palette must not be empty, as the size minus 1 would wrap around.
int BitsFor(const LImagePalette& palette) { return std::max<int>(1, std::bit_width(palette.entries.size() - 1)); }

// Fractions are dropped, so 45 ms become 4 hundredths. The upper limit is what two bytes can hold.
uint32_t ToHundredths(int milliseconds) { return static_cast<uint32_t>(std::clamp(milliseconds / 10, 0, 65535)); }

void AppendControl(std::string& file, const LImagePalette& palette, int milliseconds, LGifWriter::AfterFrame after) {
    const bool transparent = palette.transparentIndex >= 0;
    file += "\x21\xF9\x04";
    // The lowest bit says whether the transparent index counts; without one, 0 is written in its
    // place. AfterFrame goes into the file as a number, so the order of its values matters.
    AppendLittle(file, static_cast<uint32_t>(after) << 2 | (transparent ? 1 : 0), 1);
    AppendLittle(file, ToHundredths(milliseconds), 2);
    AppendLittle(file, static_cast<uint32_t>(std::max(palette.transparentIndex, 0)), 1);
    file += '\0';
}

void AppendColorTable(std::string& file, const LImagePalette& palette, int bits) {
    for (const auto& [red, green, blue] : palette.entries) {
        file += static_cast<char>(red);
        file += static_cast<char>(green);
        file += static_cast<char>(blue);
    }
    // A table in the file always has a power of two as its size. Five colours with 3 bits are
    // followed by three black ones, 9 bytes.
    file.append(((size_t{1} << bits) - palette.entries.size()) * 3, '\0');
}

// Pixels of a GIF are opaque or transparent. Soft shadows would become solid if faint pixels were opaque.
bool CopyWithoutFaintPixels(const LImageBuffer& image, LImageBuffer& copy) {
    if (!copy.CopyFrom(image)) return false;
    for (int y = 0; y < copy.GetHeight(); ++y) {
        auto* const row = copy.Row<uint32_t>(y);
        // Less than half of the full alpha becomes fully transparent. The work is done on a copy,
        // as the source belongs to the caller.
        std::replace_if(
            row, row + copy.GetWidth(), [](uint32_t pixel) { return pixel >> 24 < 128; }, 0);
    }
    return true;
}

}  // namespace

void LGifWriter::AppendHeader(std::string& file, LSize size) const {
    file += isPlain ? "GIF87a" : "GIF89a";
    AppendLittle(file, static_cast<uint32_t>(size.width), 2);
    AppendLittle(file, static_cast<uint32_t>(size.height), 2);
    // The number of bits stands here twice: for the colours of the original image, and for those of the palette.
    AppendLittle(file, palette ? kHasColors | static_cast<uint32_t>(BitsFor(*palette) - 1) * 0x11 : 0, 1);
    AppendLittle(file, 0, 2);
    if (palette) AppendColorTable(file, *palette, BitsFor(*palette));
    // Repeating needs an extension block, which the plain version of the format doesn't have.
    if (loops_ < 0 || isPlain) return;
    file += "\x21\xFF\x0BNETSCAPE2.0\x03\x01";
    AppendLittle(file, static_cast<uint32_t>(std::min(loops_, 65535)), 2);
    file += '\0';
}

LResult LGifWriter::WriteFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& file,
                               LPoint at) {
    // Encoding into a separate string leaves `file` untouched if the task fails or is cancelled.
    std::string frame;
    const LResult result = EncodeFrame(task, image, milliseconds, frame, at);
    if (result == LResult::Done) AddFrame(frame, file);
    return result;
}

void LGifWriter::AddFrame(const std::string& frame, std::string& file) {
    if (size_ == LSize()) {
        LByteReader in(frame);
        // Skips the control block, if there is one, and the comma, to get at the position and size
        // of the frame. Therefore `isPlain` must be the same as when the frame was encoded.
        in.Skip(isPlain ? 1 : kControlBytes + 1);
        const auto x = in.Little(2), y = in.Little(2), width = in.Little(2), height = in.Little(2);
        extent_.width = std::max(extent_.width, static_cast<int>(x + width));
        extent_.height = std::max(extent_.height, static_cast<int>(y + height));
        waiting_ += frame;
        return;
    }
    // The header contains the shared palette, if any, so `palette` must not change after the first
    // frame.
    if (!started_) AppendHeader(file, size_);
    started_ = true;
    file += frame;
}

// Needs a frame with a control block. In a plain frame, these bytes belong to its position and
// size.
void LGifWriter::SetDuration(std::string& frame, int milliseconds) {
    std::string duration;
    AppendLittle(duration, ToHundredths(milliseconds), 2);
    frame.replace(kDurationAt, duration.size(), duration);
}

void LGifWriter::SetAfterFrame(std::string& frame, AfterFrame after) {
    // Keeps the bit for transparency and replaces the rest: Cleared gives 8, or 9 with a
    // transparent colour.
    frame[kFlagsAt] = static_cast<char>((frame[kFlagsAt] & 1) | after << 2);
}

void LGifWriter::Finish(std::string& file) {
    // Only now is the extent of all frames final, so the header can precede the waiting ones.
    if (size_ == LSize()) AppendHeader(file, extent_);
    file += waiting_;
    file += ';';
    waiting_.clear();
}

LResult LGifWriter::EncodeFrame(LTaskContext& task, const LImageBuffer& source, int milliseconds, std::string& frame,
                                LPoint at) const {
    const int width = source.GetWidth(), height = source.GetHeight();
    // Comparing with the difference avoids an overflow of start + length. It also guarantees that
    // an extent computed by AddFrame fits into the two bytes of the header.
    const auto fits = [](int start, int length) { return start >= 0 && length <= kLongestSide - start; };
    if (!fits(at.x, width) || !fits(at.y, height)) return LResult::Failed;

    const bool isOpaque = isPlain || IsOpaque(source);
    LImageBuffer clear;
    const bool hasFaintPixels = !isOpaque && BitsPerPixel(source.GetType()) == 32;
    if (hasFaintPixels && !CopyWithoutFaintPixels(source, clear)) return LResult::Failed;
    const LImageBuffer& image = hasFaintPixels ? clear : source;

    LRangeTaskContext choosing(task, 0, 0.5), applying(task, 0.5, 0.25), packing(task, 0.75, 0.25);
    LImagePalette own;
    LResult result = LResult::Done;
    if (!palette) {
        const int most = std::clamp(colors, 2, 256);
        result = GeneratePalette(choosing, image, most, own, paletteMethod, isOpaque);
    }
    if (result != LResult::Done) return result;
    const LImagePalette& used = palette ? *palette : own;
    LImageBuffer indexed;
    result = ConvertToIndexedImage(applying, image, used, indexing, indexed);
    if (result != LResult::Done) return result;
    std::string indices, packed;
    for (int y = 0; y < height; ++y) indices.append(indexed.Row<char>(y), static_cast<size_t>(width));
    // LZW codes in a GIF start with at least 2 bits, even for two colours. The colour table keeps
    // its own, smaller number.
    const int bits = BitsFor(used), codeBits = std::max(2, bits);
    result = LzwCompress(packing, indices, codeBits, packed);
    if (result != LResult::Done) return result;

    // `frame` should be empty at the start, because the control block must lie at its very
    // beginning for the fixed offsets.
    if (!isPlain) AppendControl(frame, used, milliseconds, afterFrame);
    frame += ',';
    for (const int number : {at.x, at.y, width, height}) AppendLittle(frame, static_cast<uint32_t>(number), 2);
    // Frames with their own table store its bits minus 1, so 256 colours give 0x87. With a shared
    // palette, the 0 refers to the table in the header.
    AppendLittle(frame, palette ? 0 : kHasColors | static_cast<uint32_t>(bits - 1), 1);
    if (!palette) AppendColorTable(frame, own, bits);
    frame += static_cast<char>(codeBits);
    // Each block is preceded by its length in one byte: 600 bytes are split into 255, 255 and 90.
    // The 0 after the loop ends the sequence.
    for (std::string_view rest = packed; !rest.empty(); rest.remove_prefix(std::min(rest.size(), kBlockBytes))) {
        const std::string_view block = rest.substr(0, kBlockBytes);
        frame += static_cast<char>(block.size());
        frame += block;
    }
    frame += '\0';
    return result;
}

LResult EncodeGif(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    LGifWriter writer(image.GetSize());
    const LResult result = writer.WriteFrame(task, image, kStillMilliseconds, file);
    writer.Finish(file);
    return result;
}
