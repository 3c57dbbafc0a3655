// Loads and saves image files. Their extension decides the format, or else their content; the codecs are in
// imagecodecs/.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// The user's settings for saving images. Each format uses only its own settings.
struct LImageSaveSettings {
    int jpegQuality = 100;     // qualities go from 0 to 100
    int jpeg2000Quality = 90;  // for lossy compression
    bool jpeg2000Lossy = true;
    int webpQuality = 90;
    bool bmpHasAlpha = true;  // if false, the file has 24 bits, and the image lies on bmpBackground
    LGuiColor bmpBackground = {255, 255, 255};
    int pnmType = 5;        // 0 to 5 for P1 to P6
    int pnmThreshold = 32;  // in bitmaps, darker pixels become black

    void Read(std::string_view section);
    void Write(std::string_view section) const;
    bool operator==(const LImageSaveSettings&) const = default;
};

// The image gets a packed RGB type and is straight. After a failure it is empty. The task receives status texts and
// error messages.
LResult LoadImageFileWithTask(LTaskContext& task, LImageBuffer& image, const std::string& path);
bool LoadImageFile(LImageBuffer& image, const std::string& path);

// For images that are shown small: photos are decoded much faster to a smaller image, which is at least as large as
// `shown`, or as large as the file's. `whole` gets the size of the image in the file.
LResult LoadSmallerImageFile(LTaskContext& task, LImageBuffer& image, const std::string& path, LSize shown,
                             LSize& whole);

// An existing file is only replaced when the new one is complete.
LResult SaveImageFileWithTask(LTaskContext& task, const LImageBuffer& image, const std::string& path,
                              const LImageSaveSettings& settings = {});
[[nodiscard]] bool SaveImageFile(const LImageBuffer& image, const std::string& path,
                                 const LImageSaveSettings& settings = {});

// These read and write files in memory. `extension` tells the format, such as "png".
bool DecodeImageMemory(LImageBuffer& image, std::string_view file, std::string_view extension);
bool EncodeImageMemory(const LImageBuffer& image, std::string& file, std::string_view extension,
                       const LImageSaveSettings& settings = {});

// Loads one of the program's own images.
bool LoadResourceImage(LImageBuffer& image, int number, std::string_view extension = "png");

// The functions of a codec. Decoders get a whole file; if they fail, the image may hold anything. Encoders get an image
// that has a packed RGB type and is straight, and an empty `file`.
using LDecodeImage = LResult(LTaskContext& task, std::string_view file, LImageBuffer& image);
using LDecodeSmallerImage = LResult(LTaskContext& task, std::string_view file, LImageBuffer& image, LSize shown,
                                    LSize& whole);
using LEncodeImage = LResult(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                             std::string& file);

struct LImageCodec {
    std::string_view name;                         // shown to the user; if empty, the codec sets the status text itself
    std::string_view extensions;                   // separated by blanks: "jpg jpeg"
    LDecodeImage* decode;                          // null if the format can't be read
    LEncodeImage* encode;                          // null if the format can't be written
    LDecodeSmallerImage* decodeSmaller = nullptr;  // null if that isn't faster
};
// Accepts "png" and ".PNG"; null if the extension is unknown.
const LImageCodec* FileTypeFromExtension(std::string_view extension);
// The same for a file, which is judged by its content if the extension is unknown or missing.
const LImageCodec* FindImageCodec(const std::string& path);
void SetImageCodecs(std::span<const LImageCodec> codecs);  // call it at the start of the program; `codecs` isn't copied
