// Image files. Their format follows from the extension; the codecs themselves are those of imagecodecs/.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// What users choose for the files that they save; each format reads its own part.
struct LImageSaveSettings {
    int jpegQuality = 100;     // 0 to 100, as all of them
    int jpeg2000Quality = 90;  // when it may lose something
    bool jpeg2000Lossy = true;
    int webpQuality = 90;
    bool bmpHasAlpha = true;  // else 24 bits, over the background
    LGuiColor bmpBackground = {255, 255, 255};
    int pnmType = 5;        // P1 to P6: 0 to 5
    int pnmThreshold = 32;  // darker pixels of a bitmap become black

    void Read(std::string_view section);
    void Write(std::string_view section) const;
    bool operator==(const LImageSaveSettings&) const = default;
};

// The pixels come back as a packed RGB type, straight. After a failure the image is empty. The task is told what goes
// on and what went wrong.
LResult LoadImageFileWithTask(LTaskContext& task, LImageBuffer& image, const std::string& path);
bool LoadImageFile(LImageBuffer& image, const std::string& path);

// The file that was there stays until the new one is complete.
LResult SaveImageFileWithTask(LTaskContext& task, const LImageBuffer& image, const std::string& path,
                              const LImageSaveSettings& settings = {});
[[nodiscard]] bool SaveImageFile(const LImageBuffer& image, const std::string& path,
                                 const LImageSaveSettings& settings = {});

// Files in memory, by the extension that they would have: "png".
bool DecodeImageMemory(LImageBuffer& image, std::string_view file, std::string_view extension);
bool EncodeImageMemory(const LImageBuffer& image, std::string& file, std::string_view extension,
                       const LImageSaveSettings& settings = {});

// One of the program's own images.
bool LoadResourceImage(LImageBuffer& image, int number, std::string_view extension = "png");

// Both are given whole files. What a decoder leaves behind when it fails doesn't matter; an encoder gets a packed RGB
// type, straight, and an empty file.
using LDecodeImage = LResult(LTaskContext& task, std::string_view file, LImageBuffer& image);
using LEncodeImage = LResult(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                             std::string& file);

struct LImageCodec {
    std::string_view name;        // as users see it; empty: it tells of itself
    std::string_view extensions;  // "jpg jpeg"
    LDecodeImage* decode;         // null: it can't
    LEncodeImage* encode;
};
const LImageCodec* FileTypeFromExtension(std::string_view extension);  // "png", ".PNG"; null: not an image's
void SetImageCodecs(std::span<const LImageCodec> codecs);              // at the start of the program; they have to stay
