/*
 * Opens WAVE files as sound sources and reads their format. A file is walked forwards chunk by
 * chunk: FindWave stops after the "WAVE" mark, ReadFormatChunk fills an LWaveFormat, FindChunk
 * moves to the "data" contents, and OpenData picks a reader for the encoding. These steps share
 * the position of one LFile, so their order matters. FindData lists the pieces of sound, also for
 * files that continue in several "data" chunks or are still being written. For temporary files, a
 * filter around the same reader removes the file in its destructor.
 */
#include "audio/files/wave.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "audio/files/raw_reader.h"
#include "audio/files/readers.h"
#include "audio/files/wave_layout.h"
#include "corelib/files/bytes.h"

namespace {

constexpr int kMaxChunks = 10'000;  // the most chunks to search, so that damaged files don't take long
// Checked before memory for the chunk is allocated, since the size comes from the file.
constexpr uint32_t kMaxFormatBytes = 8192;
constexpr int32_t kMaxSampleRate = 196000;

struct Chunk {
    std::string name;
    uint32_t bytes = 0;

    // A chunk of odd size is followed by one byte of padding: 5 gives 6. The sum has 64 bits
    // because 0xFFFFFFFF + 1 wouldn't fit into 32.
    int64_t PaddedBytes() const { return int64_t{bytes} + bytes % 2; }
};

std::optional<Chunk> ReadChunkHeader(LFile& file) {
    char header[8];
    if (file.ReadBytes(header, sizeof header) < sizeof header) return {};
    return Chunk{std::string(header, 4), LByteReader(std::string_view(header + 4, 4)).Little(4)};
}

// Moves to the contents of the chunk.
std::optional<Chunk> FindChunk(LFile& file, std::string_view name) {
    for (int i = 0; i < kMaxChunks; i++) {
        const auto chunk = ReadChunkHeader(file);
        // A missing header and a match both leave here; in the first case the result is empty.
        if (!chunk || chunk->name == name) return chunk;
        if (!file.Skip(chunk->PaddedBytes())) return {};
    }
    return {};
}

// Skips other chunks before the one that contains the sound.
bool FindWave(LFile& file) {
    for (int i = 0; i < kMaxChunks; i++) {
        const auto chunk = ReadChunkHeader(file);
        char kind[4];
        if (!chunk || file.ReadBytes(kind, sizeof kind) < sizeof kind) return false;
        if (chunk->name == "RIFF" && std::string_view(kind, 4) == "WAVE") return true;
        // The 4 bytes of `kind` are already read, so a chunk of 10 bytes has 6 left to skip. Sizes
        // up to 4 end the search, which keeps the difference positive.
        if (chunk->bytes <= 4 || !file.Skip(chunk->PaddedBytes() - 4)) return false;
    }
    return false;
}

// An extensible format contains an identifier. Its first bytes are the encoding, and its rest always has this value.
uint16_t HiddenTag(std::string_view extra) {
    constexpr std::string_view rest("\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 14);
    // The tag is at offset 6 and the rest at 8, so 8 + 14 = 22 bytes are needed. A result of 0
    // means that no tag was found.
    if (extra.size() < 22 || extra.substr(8, 14) != rest) return 0;
    return uint16_t(LByteReader(extra.substr(6, 2)).Little(2));
}

std::optional<LWaveFormat> ReadFormatChunk(LFile& file) {
    const auto chunk = FindChunk(file, "fmt ");
    if (!chunk || chunk->bytes < 16 || chunk->bytes > kMaxFormatBytes) return {};
    std::string bytes(size_t(chunk->PaddedBytes()), 0);
    // The padding is read too, so that the next search starts at a chunk header. But it may be
    // missing at the end of the file, hence the comparison with the unpadded size.
    if (file.ReadBytes(bytes.data(), bytes.size()) < chunk->bytes) return {};

    LByteReader reader(bytes);
    LWaveFormat format;
    format.tag = uint16_t(reader.Little(2));
    format.channels = uint16_t(reader.Little(2));
    format.sampleRate = reader.Little(4);
    format.byteRate = reader.Little(4);
    format.blockBytes = uint16_t(reader.Little(2));
    format.bits = uint16_t(reader.Little(2));
    // The length of the extension is at offset 16 and its contents at 18. substr shortens a length
    // that exceeds the chunk, and can't throw because at least 18 bytes exist.
    if (chunk->bytes >= 18) format.extra = bytes.substr(18, reader.Little(2));
    if (format.tag == LWaveFormat::Extensible) {
        const uint16_t hidden = HiddenTag(format.extra);
        if (hidden) format.tag = hidden;
    }
    return format;
}

// "data" chunks directly after the first one continue the sound.
LSoundData FindData(LFile& file, uint64_t start) {
    const uint64_t end = file.Size();
    // Clips a piece to the file: if the file ends at 1000, 500 bytes at 900 become 100. The inner
    // min gives 0 bytes, not a wrapped difference, for a piece that starts beyond the end.
    const auto present = [end](uint64_t at, uint64_t bytes) {
        return LSoundData::Piece{at, std::min(bytes, end - std::min(at, end))};
    };

    // Goes back to the header of the first "data" chunk, so that each call uses the size that is
    // in the file at that time.
    file.Seek(start - 8);
    const auto first = ReadChunkHeader(file);
    if (!first) return {};
    // These sizes are impossible for a real chunk. kOpenWaveChunk means that our program is still writing the file.
    // Other programs use greater values if they write into a pipe.
    if (first->bytes >= kOpenWaveChunk) return {WavePieces(start, end), first->bytes == kOpenWaveChunk};

    LSoundData data;
    uint64_t at = start;
    for (auto chunk = first; chunk && chunk->name == "data" && data.pieces.size() < kMaxChunks;) {
        // A size of 0 means that writing was interrupted. The sound then continues to the end of the file.
        data.pieces.push_back(present(at, chunk->bytes ? chunk->bytes : UINT64_MAX));
        // Full chunks of our writer have even sizes, so no padding is counted before the next
        // header.
        at += chunk->bytes;
        if (!chunk->bytes || !file.Seek(at)) break;
        chunk = ReadChunkHeader(file);
        at += 8;
    }
    return data;
}

// One row for each encoding that this file decodes.
constexpr struct {
    uint16_t tag;
    // Both limits are inclusive: 12-bit Pcm is read as Int16, while 24 bits match no row and end
    // as UnknownEncoding.
    int minBits, maxBits;
    LPcmFormat format;
} kEncodings[] = {
    {LWaveFormat::Pcm, 0, 8, LPcmFormat::UInt8},
    {LWaveFormat::Pcm, 9, 16, LPcmFormat::Int16},
    // FFmpeg reads such files as floating-point numbers if they use only 24 bits.
    {LWaveFormat::Pcm, 32, 32, LPcmFormat::Int32},
    {LWaveFormat::ALaw, 0, 0xFFFF, LPcmFormat::ALaw},
    {LWaveFormat::MuLaw, 0, 0xFFFF, LPcmFormat::MuLaw},
};

// The file must be at the first byte of the "data" contents. Raw encodings get a reader with a
// function that lists all pieces; the other decoders get just the size of the first piece.
LSoundSource OpenData(LFile file, const LWaveFormat& format) {
    if (format.channels < 1 || format.channels > 255 || format.sampleRate < 1 || format.sampleRate > kMaxSampleRate)
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    for (const auto& encoding : kEncodings) {
        if (format.tag != encoding.tag || format.bits < encoding.minBits || format.bits > encoding.maxBits) continue;
        const LPcmLayout layout{encoding.format, int32_t(format.sampleRate), format.channels};
        // Taken before the file is moved into the reader. The function therefore captures the
        // position alone and receives the file as its argument.
        const uint64_t start = file.Tell();
        return MakeCounted<LRawSoundReader>(std::move(file), layout,
                                            [start](LFile& opened) { return FindData(opened, start); });
    }
    const uint64_t start = file.Tell();
    const LSoundData data = FindData(file, start);
    const uint64_t bytes = data.pieces.empty() ? 0 : data.pieces[0].bytes;
    // FindData has moved the position, so it is set back to the first byte of sound.
    file.Seek(start);
    const auto sampleRate = int32_t(format.sampleRate);
    switch (format.tag) {
        case LWaveFormat::ImaAdpcm:
            return OpenImaAdpcmReader(std::move(file), bytes, sampleRate, format.channels, format.blockBytes);
        case LWaveFormat::Gsm: return OpenGsmWaveReader(std::move(file), bytes, sampleRate);
        case LWaveFormat::Mp3: return OpenMp3Data(std::move(file), bytes);
        default: break;
    }
    const bool isLost = format.tag == 0x22 || format.tag == 0x45;  // no current decoder supports these encodings
    return MakeFailedSoundSource(isLost ? LSoundStatus::UnknownCompression : LSoundStatus::UnknownEncoding);
}

class LTempWaveSource : public LSoundSourceFilter {
public:
    explicit LTempWaveSource(const std::string& path) : LSoundSourceFilter(OpenWaveReader(path)), path_(path) {
        // A failed input passes its status on. The destructor removes the path in that case too.
        SetStatus(input_->GetStatus());
        SetPeak(kUnknownPeak);
        if (lock_.Open(path, LFile::Read)) lock_.Lock(false, 0);
    }
    ~LTempWaveSource() override { std::remove(path_.c_str()); }

    void Read(int32_t* samples, int64_t frames) override { input_->Read(samples, frames); }

private:
    const std::string path_;
    LFile lock_;
};

}  // namespace

LSoundSource OpenWaveReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    if (!FindWave(file)) return MakeFailedSoundSource(LSoundStatus::Malformed);
    const auto format = ReadFormatChunk(file);
    // The search continues after the format chunk, so a file whose only "data" chunk comes before
    // "fmt " counts as malformed.
    if (!format || !FindChunk(file, "data")) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return OpenData(std::move(file), *format);
}

LSoundSource OpenTempWaveSource(const std::string& path) { return MakeCounted<LTempWaveSource>(path); }

std::optional<LWaveFormat> ReadWaveFormat(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read) || !FindWave(file)) return {};
    const auto format = ReadFormatChunk(file);
    // Neither a "data" chunk nor a supported encoding is required here, so this also describes
    // files that OpenWaveReader can't decode.
    if (!format || !format->tag || !format->channels || !format->sampleRate) return {};
    return format;
}
