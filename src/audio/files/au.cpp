// AU files, including those in which a multitrack editor stores its blocks of sound.
#include <utility>

#include "audio/files/raw_reader.h"
#include "audio/files/readers.h"
#include "corelib/files/bytes.h"

namespace {

// Six fields of four bytes: the magic, the start of the samples, their size, the encoding, the
// sample rate and the number of channels.
constexpr size_t kHeaderBytes = 24;
constexpr std::string_view kBlockFile = "AudacityBlockFile112";

struct Encoding {
    uint32_t number;
    LPcmFormat format;
};
constexpr Encoding kEncodings[] = {
    {1, LPcmFormat::MuLaw}, {2, LPcmFormat::Int8}, {3, LPcmFormat::Int16Big}, {27, LPcmFormat::ALaw}};
// Block files have their own table because the same number can mean another format: 3 is
// big-endian in ordinary files and little-endian here.
constexpr Encoding kBlockEncodings[] = {{3, LPcmFormat::Int16}, {4, LPcmFormat::Int24}, {6, LPcmFormat::Float32}};

}  // namespace

LSoundSource OpenAuReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    // The buffer is zeroed so that the marker comparison below fails cleanly for files that end
    // before the marker. Such files are still accepted if the 24 bytes of the header are there.
    char header[kHeaderBytes + kBlockFile.size()] = {};
    const size_t present = file.ReadBytes(header, sizeof header);
    const std::string_view magic(header, 4);
    if (present < kHeaderBytes || (magic != ".snd" && magic != "dns."))
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    const bool isBlock = std::string_view(header + kHeaderBytes, kBlockFile.size()) == kBlockFile;
    LByteReader reader({header + 4, kHeaderBytes - 4});
    // Each call takes the next field, so the calls below must stay in the order of the header.
    // Block files store these numbers in little-endian order.
    const auto number = [&] { return isBlock ? reader.Little(4) : reader.Big(4); };
    const uint32_t start = number(), bytes = number(), encoding = number();
    const uint32_t sampleRate = number(), channels = number();
    // A start equal to the file size is allowed and gives an empty sound. The upper limit for the
    // rate keeps the conversion to a signed number below exact.
    if (start < kHeaderBytes || start > file.Size() || sampleRate == 0 || sampleRate > INT32_MAX || channels == 0 ||
        channels > 255 || !file.Seek(start))
        return MakeFailedSoundSource(LSoundStatus::Malformed);

    const std::span<const Encoding> encodings = isBlock ? std::span<const Encoding>(kBlockEncodings) : kEncodings;
    for (const auto& [known, format] : encodings) {
        if (known != encoding) continue;
        const LPcmLayout layout{format, int32_t(sampleRate), int(channels)};
        // A size of 0 or of all one bits counts as unknown. The reader then gets the largest
        // possible limit instead of a size.
        const bool hasSize = bytes != 0 && bytes != UINT32_MAX;
        return MakeCounted<LRawSoundReader>(std::move(file), layout, hasSize ? bytes : UINT64_MAX);
    }
    return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);
}
