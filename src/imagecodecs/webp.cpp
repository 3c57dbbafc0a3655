// WebP images. The programs dwebp and cwebp convert them to TIFF files and from PNG files.
#include <algorithm>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/os/components.h"
#include "corelib/os/process.h"
#include "corelib/text/format.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/webp_frames.h"
#include "imaging/ops/copy_rect.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/mirror.h"

namespace {

// Decodes and encodes WebP by running external programs on files in a temporary folder; Convert is
// the one place that does so. For decoding, VisitChunks walks the chunks of the file and
// ListWebpFrames collects the animation frames. An animation is represented by its first frame,
// which MakeStill wraps as a file of its own and PlaceFirstFrame puts on a canvas of the
// animation's size. The EXIF orientation is applied last, because it concerns the whole canvas.
// Encoding makes a PNG first and hands that to cwebp.
constexpr uint32_t kLongestSide = 16383;  // that the format allows
constexpr int kLongestRunMs = 3'600'000;
constexpr size_t kLargeImage = 30'000'000;  // bytes as PNG, from which the encoder is told to use less memory

// Owns the temporary folder, so that it is deleted on each way out of Convert, also after a
// failure or cancellation. An empty name means that no folder was made.
struct Workplace {
    const std::string folder = MakeTemporaryFolder();
    ~Workplace() {
        if (!folder.empty()) DeleteFolderTree(folder);
    }
};

// Converts a file with one of the programs.
LResult Convert(LTaskContext& task, std::string_view program, const LCommand& options, std::string_view from,
                std::string& to) {
    const std::string found = FindComponent("webp");
    if (found.empty()) return LResult::Failed;
    const Workplace place;
    const std::string input = JoinPath(place.folder, "in"), output = JoinPath(place.folder, "out");
    // The folder is tested before the write, so nothing is written without one. Mode 0600 keeps
    // the input readable for its owner alone.
    if (place.folder.empty() || !WriteWholeFile(input, from, 0600, false)) return LResult::Failed;

    LCommand command = {JoinPath(GetParentFolder(found), program), "-quiet", input, "-o", output};
    command.insert(command.end(), options.begin(), options.end());
    task.SetProgress(0.2);
    const LRunResult run = RunProgram(task, command, kLongestRunMs);
    task.SetProgress(0.8);
    // Cancellation is passed on as such, while other unsuccessful runs and empty output become
    // Failed. The caller's string is replaced only on success.
    if (run.result == LResult::Cancelled) return run.result;
    std::optional<std::string> made = run.Succeeded() ? ReadWholeFile(output) : std::nullopt;
    if (!made || made->empty()) return LResult::Failed;
    to = std::move(*made);
    return LResult::Done;
}

// Gives the number that Little(4) reads for a chunk name, so the first letter ends up in the
// lowest byte: "VP8X" becomes 0x58385056. The array of 5 counts the closing zero, so a literal
// must have exactly four letters.
constexpr uint32_t ChunkName(const char (&name)[5]) {
    uint32_t number = 0;
    for (int i = 3; i >= 0; --i) number = number << 8 | static_cast<uint8_t>(name[i]);
    return number;
}

// Calls `visit` with the content of each chunk that has this name, until it returns true.
template <class Visit>
void VisitChunks(std::string_view file, uint32_t name, Visit visit) {
    LByteReader chunks(file);
    // The first 12 bytes are "RIFF", the size and "WEBP". A chunk header takes 8 bytes, so the
    // walk ends when no content can follow one.
    for (chunks.Skip(12); chunks.Left() > 8;) {
        const uint32_t found = chunks.Little(4), length = chunks.Little(4);
        // The content starts where the reader stands. The second substr cuts a length that reaches
        // beyond the end of the file.
        if (found == name && visit(file.substr(file.size() - chunks.Left()).substr(0, length))) return;
        // Chunks are padded to an even length: after 5 bytes of content, 6 are skipped. The sum
        // has 64 bits, since the largest length plus 1 would wrap to 0 in 32.
        chunks.Skip(uint64_t{length} + length % 2);
    }
}

// The content of the first chunk with that name; empty if there is none.
std::string_view FindChunk(std::string_view file, uint32_t name) {
    std::string_view content;
    VisitChunks(file, name, [&](std::string_view found) {
        content = found;
        return true;
    });
    return content;
}

// Makes a file of a single frame, since dwebp refuses animations.
std::string MakeStill(const LWebpFrame& frame) {
    std::string chunks = "WEBPVP8X";
    // The VP8X content has 10 bytes: 4 of flags and 6 of size. The frame stores its size in the
    // same form, so those bytes are copied as they are.
    AppendLittle(chunks, 10, 4);
    // 0x10 is the flag for transparency. A frame with a separate alpha plane starts with its ALPH
    // chunk.
    AppendLittle(chunks, frame.image.starts_with("ALPH") ? 0x10 : 0, 4);
    chunks += frame.size;
    chunks += frame.image;
    std::string still = "RIFF";
    // The RIFF size counts what follows it, including "WEBP", with which chunks begins.
    AppendLittle(still, static_cast<uint32_t>(chunks.size()), 4);
    return still + chunks;
}

// The profile is a parameter of its own because a file from MakeStill contains no ICCP chunk.
LResult Decode(LTaskContext& task, std::string_view file, std::string_view profile, LImageBuffer& image) {
    std::string tiff;  // not compressed, since that would take most of the time
    LResult result = Convert(task, "dwebp", {"-mt", "-tiff"}, file, tiff);
    if (result == LResult::Done) result = DecodeImageData(task, tiff, image);
    if (result == LResult::Done) ApplyColorProfile(image, profile);
    return result;
}

// The first frame may cover only a part of the animation. The rest is transparent.
LResult PlaceFirstFrame(std::string_view file, const LWebpFrame& frame, LImageBuffer& image) {
    constexpr uint64_t kMostPixelsPerByte = 1 << 14;
    LByteReader animation(FindChunk(file, ChunkName("VP8X")));
    animation.Skip(4);
    // Sizes are stored less 1 in 24 bits, so 799 means 800 pixels. That allows far more than
    // kLongestSide, hence the check before memory is requested.
    const uint32_t width = animation.Little(3) + 1, height = animation.Little(3) + 1;
    LImageBuffer whole;
    if (std::max(width, height) > kLongestSide ||
        !CreateDecodedImage(whole, width, height, file.size(), kMostPixelsPerByte))
        return LResult::Failed;
    whole.Erase();
    const LPoint place = {static_cast<int>(frame.x), static_cast<int>(frame.y)};
    if (!BlitImageRect(image, {0, 0, image.GetWidth(), image.GetHeight()}, whole, place)) return LResult::Failed;
    // The frame is replaced only now, since it is the source of the copy.
    image = std::move(whole);
    return LResult::Done;
}

// The orientation in a file's EXIF data, 1 to 8; 1 is upright.
uint32_t ReadOrientation(std::string_view file) {
    constexpr uint32_t orientation = 0x112;
    std::string_view facts = FindChunk(file, ChunkName("EXIF"));
    // The offsets inside count from the byte order mark, so the optional prefix has to go first.
    // Its length is given because it contains zeros.
    if (facts.starts_with(std::string_view("Exif\0\0", 6))) facts.remove_prefix(6);
    const bool isBig = facts.starts_with("MM");
    LByteReader in(facts);
    const auto number = [&](int bytes) { return isBig ? in.Big(bytes) : in.Little(bytes); };
    in.Skip(4);
    // The offset of the first directory counts from the start, of which 8 bytes are already read.
    // An offset of 8 therefore skips nothing.
    in.Skip(uint64_t{number(4)} - 8);
    for (uint32_t left = number(2); left > 0 && !in.HasFailed(); --left) {
        const uint32_t tag = number(2);
        in.Skip(6);
        // An entry has 12 bytes: tag 2, type 2, count 4 and value 4. A 16-bit value fills the
        // first half of its field in both byte orders, so the other half is skipped.
        const uint32_t value = number(2);
        in.Skip(2);
        if (tag == orientation) return value;
    }
    return 1;
}

LResult TurnUpright(LImageBuffer& image, uint32_t orientation) {
    constexpr struct {
        LMirror mirror;  // applied before the rotation
        int angle;
    } kTurns[] = {{LMirror::None, 0},        {LMirror::Horizontal, 0},   {LMirror::None, 180},
                  {LMirror::Vertical, 0},    {LMirror::Horizontal, 270}, {LMirror::None, 90},
                  {LMirror::Horizontal, 90}, {LMirror::None, 270}};
    // Orientation 1 needs no work, and values outside 1 to 8 leave the image as it is. Others
    // select an entry by number less 1: 6 takes the sixth, a turn by 90 without mirroring.
    if (orientation < 2 || orientation > std::size(kTurns)) return LResult::Done;
    const auto [mirror, angle] = kTurns[orientation - 1];
    if (MirrorInPlaceByMode(mirror, image) != LResult::Done) return LResult::Failed;
    if (!angle) return LResult::Done;
    // A quarter turn swaps the sides, so 800 x 600 becomes 600 x 800. The rectangle below is given
    // in these turned dimensions.
    const bool swaps = angle != 180;
    const int width = swaps ? image.GetHeight() : image.GetWidth(),
              height = swaps ? image.GetWidth() : image.GetHeight();
    LImageBuffer turned;
    const LResult result = CropTurnImage(turned, image, {0, 0, width, height}, angle);
    if (result == LResult::Done) image = std::move(turned);
    return result;
}

}  // namespace

// The frames hold views into the file, not copies, so the file must stay in memory as long as they
// are used.
std::vector<LWebpFrame> ListWebpFrames(std::string_view file) {
    constexpr size_t header = 16, sizeAt = 6, sizeBytes = 6;
    const std::string_view profile = FindChunk(file, ChunkName("ICCP"));
    std::vector<LWebpFrame> frames;
    VisitChunks(file, ChunkName("ANMF"), [&](std::string_view frame) {
        // A chunk without data after its header has no image and is left out; returning false
        // continues with the next one.
        if (frame.size() <= header) return false;
        LByteReader in(frame);
        // Positions are stored halved, so 5 means 10 pixels.
        const uint32_t x = 2 * in.Little(3), y = 2 * in.Little(3);
        in.Skip(sizeBytes);
        const uint32_t milliseconds = in.Little(3), flags = in.Byte();
        frames.push_back({.x = x,
                          .y = y,
                          .milliseconds = milliseconds,
                          .isMixed = (flags & 2) == 0,
                          .isCleared = (flags & 1) != 0,
                          .image = frame.substr(header),
                          .size = frame.substr(sizeAt, sizeBytes),
                          .profile = profile});
        return false;
    });
    return frames;
}

// Gives the frame in its own size. Its position, blending and the orientation of the file are left
// to the caller.
LResult DecodeWebpFrame(LTaskContext& task, const LWebpFrame& frame, LImageBuffer& image) {
    return Decode(task, MakeStill(frame), frame.profile, image);
}

LResult DecodeWebpImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    task.SetStatusLine("Декодирование изображения WebP");
    const std::vector<LWebpFrame> frames = ListWebpFrames(file);
    LResult result = frames.empty() ? Decode(task, file, FindChunk(file, ChunkName("ICCP")), image)
                                    : DecodeWebpFrame(task, frames[0], image);
    if (result != LResult::Done) return result;
    image.SetResolution(0, 0);  // dwebp invents a resolution
    if (!frames.empty()) result = PlaceFirstFrame(file, frames[0], image);
    if (result != LResult::Done) return result;
    return TurnUpright(image, ReadOrientation(file));
}

LResult EncodeWebp(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                   std::string& file) {
    task.SetStatusLine("Кодирование изображения WebP");
    std::string png;
    const LResult result = EncodePng(task, image, settings, png);
    if (result != LResult::Done) return result;
    // The encoder gets a quality from 1 to 100, whatever the settings contain.
    LCommand options = {"-q", FormatString("%d", std::clamp(settings.webpQuality, 1, 100))};
    if (png.size() > kLargeImage) options.insert(options.end(), {"-segments", "1"});
    return Convert(task, "cwebp", options, png, file);
}
