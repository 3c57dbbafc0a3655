// Chunk files with big-endian numbers: AIFF, AIFF-C and big-endian WAVE files.
#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "audio/files/raw_reader.h"
#include "audio/files/readers.h"
#include "audio/files/wave.h"
#include "corelib/files/bytes.h"

namespace {

// Bounds the search in files that consist of a great many tiny chunks.
constexpr int kMaxChunks = 10'000;
// The format chunk of AIFF has 18 bytes; AIFF-C adds the four letters of the compression, which
// makes 22.
constexpr size_t kHeaderBytes = 12, kFormatBytes = 22;

// A row is chosen by compression and, unless its `bits` is 0, by sample size. "sowt" with 16 bits,
// for example, selects little-endian samples, while "twos" with 16 bits selects big-endian ones.
constexpr struct {
    std::string_view compression;
    int bits;  // 0 if the file tells it
    LPcmFormat format;
} kEncodings[] = {
    {"NONE", 8, LPcmFormat::Int8},       {"NONE", 16, LPcmFormat::Int16Big},  {"NONE", 24, LPcmFormat::Int24Big},
    {"NONE", 32, LPcmFormat::Int32Big},  {"twos", 8, LPcmFormat::Int8},       {"twos", 16, LPcmFormat::Int16Big},
    {"twos", 24, LPcmFormat::Int24Big},  {"twos", 32, LPcmFormat::Int32Big},  {"sowt", 8, LPcmFormat::Int8},
    {"sowt", 16, LPcmFormat::Int16},     {"sowt", 24, LPcmFormat::Int24},     {"sowt", 32, LPcmFormat::Int32},
    {"in24", 0, LPcmFormat::Int24Big},   {"42ni", 0, LPcmFormat::Int24},      {"in32", 0, LPcmFormat::Int32Big},
    {"23ni", 0, LPcmFormat::Int32},      {"fl32", 0, LPcmFormat::Float32Big}, {"FL32", 0, LPcmFormat::Float32Big},
    {"fl64", 0, LPcmFormat::Float64Big}, {"FL64", 0, LPcmFormat::Float64Big}, {"alaw", 0, LPcmFormat::ALaw},
    {"ALAW", 0, LPcmFormat::ALaw},       {"ulaw", 0, LPcmFormat::MuLaw},      {"ULAW", 0, LPcmFormat::MuLaw},
};

// Here both the tag and the sample size must match. Samples of 8 bits are unsigned in WAVE files
// but signed in AIFF files, so the tables can't be shared.
constexpr struct {
    uint16_t tag;
    int bits;
    LPcmFormat format;
} kWaveEncodings[] = {
    {LWaveFormat::Pcm, 8, LPcmFormat::UInt8},         {LWaveFormat::Pcm, 16, LPcmFormat::Int16Big},
    {LWaveFormat::Pcm, 24, LPcmFormat::Int24Big},     {LWaveFormat::Pcm, 32, LPcmFormat::Int32Big},
    {LWaveFormat::Float, 32, LPcmFormat::Float32Big}, {LWaveFormat::Float, 64, LPcmFormat::Float64Big},
    {LWaveFormat::ALaw, 8, LPcmFormat::ALaw},         {LWaveFormat::MuLaw, 8, LPcmFormat::MuLaw},
};

// Moves to the contents of the chunk, and returns their size. Chunks may have any order.
std::optional<uint32_t> FindChunk(LFile& file, std::string_view name) {
    // Each search starts over behind the file header, so it doesn't matter which chunk was found
    // before. It also moves the file, so the contents of one chunk must be read before the next is
    // looked for.
    file.Seek(kHeaderBytes);
    for (int i = 0; i < kMaxChunks; i++) {
        char header[8];
        if (file.ReadBytes(header, sizeof header) < sizeof header) return {};
        const uint32_t bytes = LByteReader({header + 4, 4}).Big(4);
        if (std::string_view(header, 4) == name) return bytes;
        // Chunks are padded to an even size: one of 5 bytes takes 6. The sum has 64 bits because a
        // size near the 32-bit limit would wrap around with its padding.
        if (!file.Skip(int64_t{bytes} + bytes % 2)) return {};
    }
    return {};
}

// Reads an 80-bit number. It has 15 bits of exponent; the upper 32 bits of the mantissa are enough here.
int32_t ReadSampleRate(LByteReader& reader) {
    // 16383 is the bias of the exponent, and 31 more is subtracted because the mantissa is read as
    // a whole number whose top bit stands for 1. For 44100 Hz the exponent is 16398 and the
    // mantissa 44100 * 65536; 16398 - 16383 - 31 = -16 brings it back to 44100.
    const int exponent = int(reader.Big(2)) - 16383 - 31;
    const double rate = std::ldexp(reader.Big(4), exponent);
    reader.Skip(4);
    // A rate that doesn't fit becomes 0, which OpenAiffReader rejects as malformed. Negative
    // numbers end here too, since their sign bit is read as part of the exponent and makes it
    // huge.
    return rate < std::numeric_limits<int32_t>::max() ? int32_t(std::lround(rate)) : 0;
}

}  // namespace

LSoundSource OpenAiffReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    char header[kHeaderBytes] = {}, format[kFormatBytes] = {};
    file.ReadBytes(header, sizeof header);
    const std::string_view kind(header + 8, 4);
    const auto formatBytes = FindChunk(file, "COMM");
    const size_t wanted = kind == "AIFC" ? 22 : 18;
    // On success `format` holds 18 or 22 bytes, and the rest remains zero.
    if (!formatBytes || *formatBytes < wanted || file.ReadBytes(format, wanted) < wanted)
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    LByteReader reader({format, sizeof format});
    LPcmLayout layout;
    layout.channels = int(reader.Big(2));
    reader.Skip(4);  // skips the number of frames, which is computed from the size of the data
    const int bits = int(reader.Big(2));
    layout.sampleRate = ReadSampleRate(reader);
    // Plain AIFF has no compression field and is handled like "NONE", so the sample size alone
    // selects the row.
    const std::string_view compression = kind == "AIFC" ? std::string_view(format + 18, 4) : "NONE";

    const auto dataBytes = FindChunk(file, "SSND");
    // The sound chunk starts with two numbers of four bytes. The first is the offset of the
    // samples from the end of these 8 bytes; the second isn't needed.
    char place[8];
    if (layout.sampleRate <= 0 || layout.channels < 1 || layout.channels > 255 || !dataBytes || *dataBytes < 8 ||
        file.ReadBytes(place, sizeof place) < sizeof place)
        return MakeFailedSoundSource(LSoundStatus::Malformed);
    const uint32_t offset = LByteReader({place, 4}).Big(4);
    // The chunk has at least 8 bytes at this point, so the subtraction can't wrap. The comparison
    // also keeps the size passed to the reader below from going under zero.
    if (offset > *dataBytes - 8 || !file.Skip(offset)) return MakeFailedSoundSource(LSoundStatus::Malformed);

    for (const auto& encoding : kEncodings) {
        if (encoding.compression != compression || (encoding.bits && encoding.bits != bits)) continue;
        layout.format = encoding.format;
        return MakeCounted<LRawSoundReader>(std::move(file), layout, *dataBytes - 8 - offset);
    }
    return MakeFailedSoundSource(LSoundStatus::UnknownCompression);
}

LSoundSource OpenBigWaveReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    constexpr size_t plainBytes = 16, extendedBytes = 28;
    char format[extendedBytes] = {};
    const auto formatBytes = FindChunk(file, "fmt ");
    // A format chunk may have 16 bytes or more, of which at most 28 are read. A missing chunk
    // counts as 0 bytes and fails the next check.
    const size_t wanted = formatBytes ? std::min<size_t>(*formatBytes, extendedBytes) : 0;
    if (wanted < plainBytes || file.ReadBytes(format, wanted) < wanted)
        return MakeFailedSoundSource(LSoundStatus::Malformed);
    LByteReader reader({format, sizeof format});
    uint32_t tag = reader.Big(2);
    const uint32_t channels = reader.Big(2), sampleRate = reader.Big(4);
    // Skips the bytes per second (4) and the bytes per frame (2), which follow from the other
    // fields.
    reader.Skip(6);
    const int bits = int(reader.Big(2));
    if (tag == LWaveFormat::Extensible) {  // the encoding has two or four bytes, depending on the program
        // These are bytes 24 to 27 of the chunk, the start of the longer identifier. The bytes 00
        // 01 give tag 1 at once; 00 00 00 01 give 0 first and 1 on the second read. If the chunk
        // is too short to have them, they are zero and no encoding matches.
        LByteReader hidden({format + extendedBytes - 4, 4});
        tag = hidden.Big(2);
        if (tag == 0) tag = hidden.Big(2);
    }
    const auto dataBytes = FindChunk(file, "data");
    if (!dataBytes || channels == 0 || channels > 255 || sampleRate == 0 || sampleRate > INT32_MAX)
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    for (const auto& encoding : kWaveEncodings) {
        if (encoding.tag != tag || encoding.bits != bits) continue;
        const LPcmLayout layout{encoding.format, int32_t(sampleRate), int(channels)};
        return MakeCounted<LRawSoundReader>(std::move(file), layout, *dataBytes);
    }
    return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);
}
