/*
 * Turns files or bytes in memory into images and back, leaving the formats to the table of codecs
 * given to SetImageCodecs. Loading picks a codec by the extension, or else by the first bytes,
 * reads the whole file into one block and decodes it; if the chosen decoder fails, the content is
 * asked for another codec. Saving converts the image to what encoders accept, encodes it in memory
 * and then writes the file. The functions that take a task report status and errors through it,
 * and the bool ones follow the same path with a task of their own.
 */
#include "imaging/files/image_file.h"

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/blocks.h"
#include "corelib/os/folders.h"
#include "corelib/os/memory.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/failure.h"
#include "imaging/ops/argb.h"

namespace {

using namespace std::string_view_literals;

constexpr size_t kShownName = 31;  // in characters
constexpr double kOpened = 0.1;    // progress when the file has been read
constexpr int kReadLockMs = 5000;  // how long to wait for a program that writes the file
constexpr const char* kUnknownType = "Не удалось распознать тип файла.";

// Refers to the caller's array. Lookups return pointers into it, which DecodeImageByCodec compares
// by address, so the array has to stay where it is. No lock protects the span: set it before other
// threads load images.
std::span<const LImageCodec> codecs;

// `at` skips leading bytes that vary, such as the size in front of "ftyp". The TIFF entries
// contain a zero byte and need the sv suffix, as a plain literal would end there.
constexpr struct {
    size_t at;
    std::string_view bytes, extension;
} kSignatures[] = {{0, "\x89PNG\r\n", "png"}, {0, "\xFF\xD8\xFF", "jpg"}, {0, "GIF8", "gif"},
                   {8, "WEBPVP8", "webp"},    {4, "ftypavif", "avif"},    {4, "ftypheic", "heic"},
                   {4, "jP  \r\n", "jp2"},    {0, "8BPS", "psd"},         {0, "\x59\xA6\x6A\x95", "ras"},
                   {0, "II*\0"sv, "tif"},     {0, "MM\0*"sv, "tif"}};
// Has to cover the signature that reaches furthest: WEBPVP8 ends at 8 + 7 = 15. Raise it when
// adding a longer one.
constexpr size_t kSignatureBytes = 16;  // at the start of a file

const LImageCodec* FindCodecByContent(std::string_view file) {
    // The offset is limited to the file size because substr throws beyond the end. A matching
    // signature still gives null if no codec is registered for its extension.
    for (const auto& [at, bytes, extension] : kSignatures) {
        if (file.substr(std::min(at, file.size())).starts_with(bytes)) return FileTypeFromExtension(extension);
    }
    return nullptr;
}

// Photos take many megabytes each, so they are read into memory that is used again for the next one. Without an owner
// after a failure.
LSharedBytes ReadPhoto(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return {};
    file.Lock(false, kReadLockMs);
    const uint64_t size = file.Size();  // 0 for devices, which may have no end
    // The memory is checked before allocating, so a huge file ends as an ordinary failure. A file
    // that delivers fewer bytes than its size is refused as well.
    std::shared_ptr<void> block = HasMemoryFor(size) ? NewBlock(size) : nullptr;
    if (!block || file.ReadBytes(block.get(), size) != size) return {};
    return {std::move(block), size};
}

// `shown` goes to the decoder, and `whole` comes back from it.
struct Sizes {
    LSize shown, whole;
};

// With `sizes`, a smaller image may be enough.
LResult DecodeImageByCodec(LTaskContext& task, const LImageCodec& codec, std::string_view file, LImageBuffer& image,
                           Sizes* sizes = nullptr) {
    if (!codec.name.empty()) task.SetStatusLine(FormatString("Декодирование образа %s", codec.name));
    // Decoders may leave anything in their image when they fail, so they work on a local one, and
    // the caller's image changes only on success.
    LImageBuffer decoded;
    LResult result = LResult::Failed;
    if (sizes && codec.decodeSmaller) {
        result = codec.decodeSmaller(task, file, decoded, sizes->shown, sizes->whole);
    } else if (codec.decode) {
        result = codec.decode(task, file, decoded);
        // This decoder doesn't shrink, so the size of its result is the size in the file.
        if (sizes) sizes->whole = decoded.GetSize();
    }
    // Tested first, so that a cancelled task neither tries another codec nor reports an error.
    if (result == LResult::Cancelled) return result;
    // A decoder that reports success without pixels counts as failed. So does a codec that can't
    // decode at all, as the result is still Failed then.
    if (result != LResult::Done || !decoded.HasPixels()) {
        // Downloaded images often have the extension of another format.
        const LImageCodec* real = FindCodecByContent(file);
        // This repeats at most once: the second call finds the same codec by content, sees that it
        // is the current one, and fails. A PNG file named photo.jpg is thus tried as JPEG, then as
        // PNG.
        if (real && real != &codec) return DecodeImageByCodec(task, *real, file, image, sizes);
        return Fail(task, "Не удалось загрузить изображение.");
    }
    image = std::move(decoded);
    return result;
}

LResult Load(LTaskContext& task, LImageBuffer& image, const std::string& path, Sizes* sizes) {
    // Cleared before the first return, so that the image is empty after each failure or
    // cancellation below.
    image.Clear();
    if (task.ShouldStop()) return LResult::Cancelled;
    task.SetStatusLine(FormatString("Загрузка %s", EllipsizeMiddle(GetFileName(path), kShownName)));
    // Tested before looking for the codec, which also gives null for a file it can't open: a
    // missing file would otherwise be reported as an unknown type.
    if (!FileExists(path)) return Fail(task, "Файл не найден.");
    const LImageCodec* codec = FindImageCodec(path);
    if (!codec) return Fail(task, kUnknownType);
    // `file` owns the block that the decoder reads through `file.bytes`, so it has to live until
    // decoding is finished.
    const LSharedBytes file = ReadPhoto(path);
    if (!file.owner) return Fail(task, "Не удалось открыть файл.");
    if (task.ShouldStop()) return LResult::Cancelled;
    task.SetProgress(kOpened);
    LRangeTaskContext decoding(task, kOpened, 1 - kOpened);
    return DecodeImageByCodec(decoding, *codec, file.bytes, image, sizes);
}

// The codec must have an encoder: both callers test that first.
LResult EncodeImageByCodec(LTaskContext& task, const LImageCodec& codec, const LImageBuffer& image,
                           const LImageSaveSettings& settings, std::string& file) {
    if (!codec.name.empty()) task.SetStatusLine(FormatString("Кодирование образа %s", codec.name));
    LImageBuffer converted;
    const bool asItIs = IsPackedRgb(image.GetType()) && !image.IsPremultiplied();
    // The conversion keeps an alpha channel if there is one; other images, such as YUV, become
    // 24-bit.
    const LPixelType type = HasAlpha(image.GetType()) ? PixelBGRA32 : PixelBGR24;
    LResult result = LResult::Failed;
    if (image.HasPixels() && (asItIs || ConvertToPacked(image, type, converted)))
        result = codec.encode(task, asItIs ? image : converted, settings, file);
    if (result == LResult::Done || result == LResult::Cancelled) return result;
    return Fail(task, "Не удалось сохранить изображение");
}

}  // namespace

void LImageSaveSettings::Read(std::string_view section) {
    // Values out of range are replaced by the standard and not clamped: a PNMBinThreshold of 300
    // becomes 32, not 255.
    const auto read = [&](std::string_view key, int last, int standard) {
        const int value = ReadSettingInt(section, key, standard);
        return value >= 0 && value <= last ? value : standard;
    };
    *this = {
        .jpegQuality = read("JPEGQuality", 100, 100),
        .jpeg2000Quality = read("JPEG2000Quality", 100, 90),
        .jpeg2000Lossy = read("JPEG2000Mode", 1, 1) != 0,
        .webpQuality = read("WebPQuality", 100, 90),
        .bmpHasAlpha = read("BMPPixelFormat", 1, 1) != 0,
        .pnmType = read("PNMType", 5, 5),
        .pnmThreshold = read("PNMBinThreshold", 255, 32),
    };
}

// The keys have to match those in Read. Flags are stored as 0 or 1. bmpBackground isn't stored,
// and Read sets it back to white.
void LImageSaveSettings::Write(std::string_view section) const {
    LParamMap values;
    values.SetInt("JPEGQuality", jpegQuality);
    values.SetInt("JPEG2000Mode", jpeg2000Lossy);
    values.SetInt("JPEG2000Quality", jpeg2000Quality);
    values.SetInt("BMPPixelFormat", bmpHasAlpha);
    values.SetInt("PNMType", pnmType);
    values.SetInt("PNMBinThreshold", pnmThreshold);
    values.SetInt("WebPQuality", webpQuality);
    WriteSettings(section, values);
}

LResult LoadImageFileWithTask(LTaskContext& task, LImageBuffer& image, const std::string& path) {
    return Load(task, image, path, nullptr);
}

LResult LoadSmallerImageFile(LTaskContext& task, LImageBuffer& image, const std::string& path, LSize shown,
                             LSize& whole) {
    Sizes sizes = {shown, {}};
    const LResult result = Load(task, image, path, &sizes);
    // Also assigned after a failure, so check the result before using it.
    whole = sizes.whole;
    return result;
}

bool LoadImageFile(LImageBuffer& image, const std::string& path) {
    LPlainTaskContext task;
    return LoadImageFileWithTask(task, image, path) == LResult::Done;
}

LResult SaveImageFileWithTask(LTaskContext& task, const LImageBuffer& image, const std::string& path,
                              const LImageSaveSettings& settings) {
    task.SetStatusLine(FormatString("Сохранение %s", GetFileName(path)));
    // The format is checked before the file is opened, so an unsupported one leaves nothing on the
    // disk.
    const LImageCodec* codec = FileTypeFromExtension(PathExtension(path));
    if (!codec) return Fail(task, kUnknownType);
    if (!codec->encode) return Fail(task, "Формат файла не поддерживается.");
    LSaveFile file;
    if (!file.Open(path)) return Fail(task, "Не удалось открыть файл.");

    LRangeTaskContext encoding(task, 0, 1);
    std::string bytes;
    // The file is encoded completely in memory first. Returning without Commit leaves an existing
    // file as it was.
    const LResult result = EncodeImageByCodec(encoding, *codec, image, settings, bytes);
    if (result != LResult::Done) return result;
    return file.Write(bytes) && file.Commit() ? result : Fail(task, "Не удалось записать файл.");
}

bool SaveImageFile(const LImageBuffer& image, const std::string& path, const LImageSaveSettings& settings) {
    LPlainTaskContext task;
    return SaveImageFileWithTask(task, image, path, settings) == LResult::Done;
}

bool DecodeImageMemory(LImageBuffer& image, std::string_view file, std::string_view extension) {
    image.Clear();
    const LImageCodec* codec = FileTypeFromExtension(extension);
    LPlainTaskContext task;
    // A wrong but known extension still works, since decoding falls back to the content. An
    // unknown one fails at once.
    return codec && DecodeImageByCodec(task, *codec, file, image) == LResult::Done;
}

bool EncodeImageMemory(const LImageBuffer& image, std::string& file, std::string_view extension,
                       const LImageSaveSettings& settings) {
    // Encoders expect an empty string.
    file.clear();
    const LImageCodec* codec = FileTypeFromExtension(extension);
    LPlainTaskContext task;
    return codec && codec->encode && EncodeImageByCodec(task, *codec, image, settings, file) == LResult::Done;
}

bool LoadResourceImage(LImageBuffer& image, int number, std::string_view extension) {
    // Number 12 with "png" is png/12.png in the resources folder. The extension has to come
    // without a dot here.
    const std::string folder = JoinPath(GetResourcesFolder(), extension);
    return LoadImageFile(image, JoinPath(folder, FormatString("%d.%s", number, extension)));
}

const LImageCodec* FileTypeFromExtension(std::string_view extension) {
    if (extension.starts_with('.')) extension.remove_prefix(1);
    for (const LImageCodec& codec : codecs) {
        // TakeUntil cuts one extension off the front, and the loop step drops the blank behind it:
        // "jpg jpeg" gives "jpg", then "jpeg". The count is 0 at the end of the list, where
        // nothing is left to remove. If several codecs list an extension, the first one wins.
        for (std::string_view rest = codec.extensions; !rest.empty(); rest.remove_prefix(!rest.empty())) {
            if (EqualNoCase(TakeUntil(rest, " "), extension)) return &codec;
        }
    }
    return nullptr;
}

const LImageCodec* FindImageCodec(const std::string& path) {
    // A known extension is accepted without opening the file.
    if (const LImageCodec* const codec = FileTypeFromExtension(PathExtension(path))) return codec;
    LFile file;
    std::string start(kSignatureBytes, 0);
    if (!file.Open(path, LFile::Read)) return nullptr;
    // Shorter files leave part of the buffer unused; it is cut off so that only real bytes are
    // compared.
    start.resize(file.ReadBytes(start.data(), start.size()));
    return FindCodecByContent(start);
}

void SetImageCodecs(std::span<const LImageCodec> all) { codecs = all; }
