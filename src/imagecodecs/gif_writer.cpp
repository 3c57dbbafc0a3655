#include "imagecodecs/gif_writer.h"

#include <algorithm>
#include <bit>

#include "corelib/files/bytes.h"
#include "corelib/files/lzw.h"
#include "imagecodecs/formats.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kLongestSide = 65535, kStillMilliseconds = 100;
constexpr size_t kBlockBytes = 255;

int BitsFor(const LImagePalette& palette) { return std::bit_width(palette.entries.size() - 1); }

void AppendControl(std::string& file, const LImagePalette& palette, int milliseconds, bool cleared) {
    const bool transparent = palette.transparentIndex >= 0;
    file += "\x21\xF9\x04";
    AppendLittle(file, (cleared ? 2u << 2 : 0) | (transparent ? 1 : 0), 1);
    AppendLittle(file, static_cast<uint32_t>(std::clamp(milliseconds / 10, 0, 65535)), 2);
    AppendLittle(file, static_cast<uint32_t>(std::max(palette.transparentIndex, 0)), 1);
    file += '\0';
}

void AppendColourTable(std::string& file, const LImagePalette& palette, int bits) {
    for (const auto& [red, green, blue] : palette.entries) {
        file += static_cast<char>(red);
        file += static_cast<char>(green);
        file += static_cast<char>(blue);
    }
    file.append(((size_t{1} << bits) - palette.entries.size()) * 3, '\0');
}

}  // namespace

void LGifWriter::AppendHeader(std::string& file) const {
    file += "GIF89a";
    AppendLittle(file, static_cast<uint32_t>(size_.width), 2);
    AppendLittle(file, static_cast<uint32_t>(size_.height), 2);
    AppendLittle(file, 0, 3);  // no colours for all frames
    if (loops_ < 0) return;
    file += "\x21\xFF\x0BNETSCAPE2.0\x03\x01";
    AppendLittle(file, static_cast<uint32_t>(std::min(loops_, 65535)), 2);
    file += '\0';
}

LResult LGifWriter::WriteFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& file,
                               LPoint at) {
    std::string frame;
    const LResult result = EncodeFrame(task, image, milliseconds, frame, at);
    if (result == LResult::Done) AddFrame(frame, file);
    return result;
}

void LGifWriter::AddFrame(const std::string& frame, std::string& file) {
    if (!started_) AppendHeader(file);
    started_ = true;
    file += frame;
}

LResult LGifWriter::EncodeFrame(LTaskContext& task, const LImageBuffer& image, int milliseconds, std::string& frame,
                                LPoint at) const {
    const int width = image.GetWidth(), height = image.GetHeight();
    const auto fits = [](int start, int length) { return start >= 0 && length <= kLongestSide - start; };
    if (!fits(at.x, width) || !fits(at.y, height)) return LResult::Failed;

    LRangeTaskContext choosing(task, 0, 0.5), applying(task, 0.5, 0.25), packing(task, 0.75, 0.25);
    LImagePalette palette;
    LResult result = GeneratePalette(choosing, image, 256, palette, paletteMethod, IsOpaque(image));
    if (result != LResult::Done) return result;
    LImageBuffer indexed;
    result = ConvertToIndexedImage(applying, image, palette, indexing, indexed);
    if (result != LResult::Done) return result;
    std::string indices, packed;
    for (int y = 0; y < height; ++y) indices.append(indexed.Row<char>(y), static_cast<size_t>(width));
    const int bits = std::max(1, BitsFor(palette)), codeBits = std::max(2, bits);
    result = LzwCompress(packing, indices, codeBits, packed);
    if (result != LResult::Done) return result;

    AppendControl(frame, palette, milliseconds, clearsFrames);
    frame += ',';
    for (const int number : {at.x, at.y, width, height}) AppendLittle(frame, static_cast<uint32_t>(number), 2);
    AppendLittle(frame, 0x80 | static_cast<uint32_t>(bits - 1), 1);
    AppendColourTable(frame, palette, bits);
    frame += static_cast<char>(codeBits);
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
