/*
 * Chooses the reader of a sound file from its first bytes and its extension, and calls it.
 * FindReader reads the head into a Candidate, asks the probes of kFormats in turn, and returns the
 * function of the first match. If the file can't be opened or nothing matches, it returns a
 * function that makes a failed source, so callers don't have to test for null. FindRawAudioKind
 * calls no reader; it only compares the function found with the two for files without a header.
 */
#include "audio/files/open.h"

#include <algorithm>
#include <string_view>

#include "audio/cache/audio_cache.h"
#include "audio/files/headerless.h"
#include "audio/files/readers.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace {

using namespace std::string_view_literals;

constexpr size_t kHeadBytes = 64;  // enough to recognise all formats

// The photos of many cameras have the extension ".raw", too, and some photos got it by mistake. They begin like this.
constexpr std::string_view kPhotoStarts[] = {"II*\0"sv,    "MM\0*"sv, "II\x1A\0"sv,     "IIU\0"sv,   "IIRO"sv, "IIRS"sv,
                                             "FUJIFILM"sv, "\0MRM"sv, "\xFF\xD8\xFF"sv, "\x89PNG"sv, "GIF8"sv};

struct Candidate {
    std::string_view head;
    std::string extension;

    // Without the size test, substr would throw for a head shorter than `at`.
    bool Has(std::string_view text, size_t at = 0) const {
        return head.size() > at && head.substr(at).starts_with(text);
    }
    bool IsNamed(std::string_view name) const { return EqualNoCase(extension, name); }
    // The starts contain zero bytes and need their sv suffix: as plain C strings, they would end
    // at the first zero.
    bool IsPhoto() const {
        return std::ranges::any_of(kPhotoStarts, [&](std::string_view start) { return Has(start); });
    }
};

LSoundSource OpenVoxSound(const std::string& path) {
    return OpenRawSoundReader(path, ReadRawAudioSettings(LRawAudioKind::Vox, path));
}
LSoundSource OpenRawSound(const std::string& path) {
    return OpenRawSoundReader(path, ReadRawAudioSettings(LRawAudioKind::Raw, path));
}

// Some formats are recognised by the extension, because they have no header or may begin with other data.
constexpr struct {
    // The first match wins, so the order matters. A ".snd" file that begins with the bytes ".snd"
    // goes to OpenAuReader, and only the others reach OpenRawSound. Likewise, the row for ".wav"
    // gets only files whose header no earlier probe has recognised.
    bool (*probe)(const Candidate& file);
    LSoundSource (*open)(const std::string& path);
} kFormats[] = {
    {[](const Candidate& file) { return file.Has("RIFF") && file.Has("WAVE", 8); }, OpenWaveReader},
    {[](const Candidate& file) { return file.Has("RIFX") && file.Has("WAVE", 8); }, OpenBigWaveReader},
    {[](const Candidate& file) { return file.Has("fLaC") || file.IsNamed(".flac"); }, OpenFlacReader},
    {[](const Candidate& file) { return file.Has("FORM") && (file.Has("AIFF", 8) || file.Has("AIFC", 8)); },
     OpenAiffReader},
    {[](const Candidate& file) { return file.Has(".snd") || file.Has("dns."); }, OpenAuReader},
    {[](const Candidate& file) { return file.Has("Creative Voice File"); }, OpenVocReader},
    {[](const Candidate& file) { return file.Has("MThd") || file.Has("RMID", 8); }, OpenMidiSound},
    {[](const Candidate& file) { return file.Has("ds2", 1); }, OpenDssReader},
    {[](const Candidate& file) { return file.IsNamed(".mp3"); }, OpenMp3Reader},
    {[](const Candidate& file) {
         // The cast matters where char is signed: 0xD3 >> 4 is 13 only for an unsigned byte. An
         // empty file passes, too.
         return file.IsNamed(".gsm") && (file.head.empty() || uint8_t(file.head[0]) >> 4 == 13);
     },
     OpenGsmReader},
    {[](const Candidate& file) { return file.IsNamed(".moh"); }, OpenMohFile},
    {[](const Candidate& file) { return file.IsNamed(".aud"); }, OpenAudioCacheFile},
    {[](const Candidate& file) { return file.IsNamed(".vox"); }, OpenVoxSound},
    {[](const Candidate& file) { return file.IsNamed(".snd") || (file.IsNamed(".raw") && !file.IsPhoto()); },
     OpenRawSound},
    {[](const Candidate& file) { return file.IsNamed(".wav"); },
     OpenWaveReader},  // returns the right error status: the file is damaged, or has an unknown encoding
};

LSoundSource OpenNothing(const std::string&) { return MakeFailedSoundSource(LSoundStatus::CannotOpen); }
LSoundSource OpenUnknown(const std::string&) { return MakeFailedSoundSource(LSoundStatus::UnknownEncoding); }

using OpenReader = LSoundSource (*)(const std::string& path);

OpenReader FindReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return OpenNothing;
    std::string head(kHeadBytes, 0);
    // A short file must not keep the zeros at the end, or the probes would compare bytes that it
    // doesn't contain.
    head.resize(file.ReadBytes(head.data(), head.size()));
    const Candidate candidate{head, PathExtension(path)};
    for (const auto& format : kFormats)
        if (format.probe(candidate)) return format.open;
    return OpenUnknown;
}

}  // namespace

LSoundSource OpenSoundFile(const std::string& path) { return FindReader(path)(path); }

// This needs the two functions themselves in the table: wrapped in a lambda there, they would no
// longer compare equal.
std::optional<LRawAudioKind> FindRawAudioKind(const std::string& path) {
    const auto open = FindReader(path);
    if (open == OpenVoxSound) return LRawAudioKind::Vox;
    return open == OpenRawSound ? std::optional(LRawAudioKind::Raw) : std::nullopt;
}
